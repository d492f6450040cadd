export default {
  "GET /api": () => ({ token: " stand-in-key\n", expires: null }),
};
