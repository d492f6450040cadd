// The pages that the program opens in the player's browser.
export default {
  "GET /:path*": ({ params }) =>
    `<!doctype html><title>Tallowick</title><p>The page ${params.path.replace(/[<&]/g, "")}</p>`,
};
