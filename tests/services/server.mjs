import curseforgeMirror from "./curseforge_mirror.mjs";

export default { ...curseforgeMirror };
