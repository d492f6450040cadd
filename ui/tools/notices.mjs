// Writes the licences of all packages in the interface into one file, because their authors require that for every
// copy.
import { readdirSync, readFileSync } from "node:fs";

export const notices = {
  name: "notices",
  generateBundle(_, chunks) {
    const modules = Object.values(chunks).flatMap((chunk) => chunk.moduleIds ?? []);
    const folders = modules.map((id) => /.*\/node_modules\/(?:@[^/]+\/)?[^/]+/.exec(id)?.[0]);
    const texts = [...new Set(folders)].filter(Boolean).flatMap((folder) => {
      const licences = readdirSync(folder).filter((name) => /^licen[cs]e/i.test(name));
      if (licences.length === 0) throw new Error(`${folder} has no licence text`);
      const name = folder.replace(/.*node_modules\//, "");
      return [`==== ${name}`, ...licences.map((file) => readFileSync(`${folder}/${file}`, "utf8").trim())];
    });
    this.emitFile({ type: "asset", fileName: "notices.txt", source: `${texts.join("\n\n")}\n` });
  },
};
