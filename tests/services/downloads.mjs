import { Reply } from "./reply.mjs";

// Nothing is published at first. A test puts a file where it belongs, and finds it there from then on.
const published = new Map();

export default {
  "PUT /:path*": ({ params, body }) => {
    published.set(params.path, body);
    return new Reply(204);
  },
  "GET /:path*": ({ params }) => published.get(params.path),
  "DELETE /:path*": ({ params }) => new Reply(published.delete(params.path) ? 204 : 404),
};
