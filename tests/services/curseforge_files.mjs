// CurseForge's file servers. All of them require the key, and the first one redirects every download to another one.

import { archiveOf, findAddon } from "./addons.mjs";
import { isKey, versionOf } from "./curseforge.mjs";
import { Reply, redirect } from "./reply.mjs";

const withKey = (handle) => (request) =>
  isKey(request.headers["x-api-key"]) ? handle(request) : new Reply(401, "");

export default {
  "GET /files/:file/:name": withKey(({ path, address }) =>
    redirect(address("curseforge_files", `/stored${path}`, "mediafilez")),
  ),
  "GET /stored/files/:file/:name": withKey(({ params }) => {
    const addon = findAddon("curseforge", Math.floor(params.file / 100));
    return addon && archiveOf(addon, versionOf(addon, params.file));
  }),
};
