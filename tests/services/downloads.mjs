import { Reply } from "./reply.mjs";

// Nothing is published at first. A test adds a file under its address, and the program can then download it.
const published = new Map();

export default {
  "PUT /:path*": ({ params, body }) => {
    published.set(params.path, body);
    return new Reply(204);
  },
  "GET /:path*": ({ params }) => published.get(params.path),
  "DELETE /:path*": ({ params }) => new Reply(published.delete(params.path) ? 204 : 404),
};
