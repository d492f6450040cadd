// Every outside service, by its name in the program's table of addresses. A service is a table of routes. A route
// returns JSON, text, bytes or a Reply, or nothing for "not found".

import curseforge from "./curseforge.mjs";
import curseforge_files from "./curseforge_files.mjs";
import downloads from "./downloads.mjs";
import github from "./github.mjs";
import github_api from "./github_api.mjs";
import guide from "./guide.mjs";
import item_tooltips from "./item_tooltips.mjs";
import server from "./server.mjs";
import tukui from "./tukui.mjs";
import warcraft_logs from "./warcraft_logs.mjs";
import website from "./website.mjs";
import wowinterface from "./wowinterface.mjs";

export const services = {
  curseforge,
  curseforge_files,
  github_api,
  github,
  wowinterface,
  tukui,
  server,
  website,
  downloads,
  guide,
  warcraft_logs,
  item_tooltips,
};
