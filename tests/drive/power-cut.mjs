// Simulates a power cut after installing an add-on and after restoring settings, and checks what is left on the disk.
// It needs root, to make a disk of its own:
//
//     cmake --build --preset release --target tallowick-drive && sudo node tests/drive/power-cut.mjs

import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";

import { startServices } from "../services/frame.mjs";
import { zip } from "../services/zip.mjs";
import { clientAt, startProgram } from "./program.mjs";

const run = (command, ...args) => execFileSync(command, args, { encoding: "utf8" });
const files = 400;
const folder = mkdtempSync(join(tmpdir(), "tallowick-power-cut-"));
const image = join(folder, "disk");
const disk = join(folder, "mounted");
const game = join(disk, "game/_retail_");
const client = clientAt(game);

/** Shuts the file system down without writing what is only in memory. ext4 has this function for tests. */
const cutPower = () =>
  run(
    "perl",
    "-e",
    "open my $disk, '<', $ARGV[0]; my $how = pack('I', 2); ioctl($disk, 0x8004587d, $how) or die $!",
    disk,
  );

function addon(version) {
  const contents = { "Big/Big.toc": `## Interface: 120105\n## Version: ${version}\n` };
  for (let i = 0; i < files; i++) contents[`Big/${i}.lua`] = `-- ${version} ${i}\n`.repeat(50);
  return zip(contents);
}

/** Counts the files below a folder, and those that contain this text. */
function count(place, text) {
  const entries = readdirSync(place, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const good = entries.filter((entry) =>
    readFileSync(join(entry.parentPath ?? entry.path, entry.name), "utf8").includes(text),
  );
  return [good.length, entries.length];
}

mkdirSync(disk);
run("truncate", "-s", "1G", image);
run("mkfs.ext4", "-q", image);
run("mount", "-o", "loop", image, disk);
const outside = await startServices();
try {
  process.env.TMPDIR = disk; // the program's home folder is made there
  const program = await startProgram({ outside });
  mkdirSync(client.addonsPath, { recursive: true });
  mkdirSync(join(game, "WTF"));
  for (let i = 0; i < 50; i++) writeFileSync(join(game, `WTF/${i}.lua`), "saved");
  const archive = join(disk, "big.zip");
  const install = (version) => {
    writeFileSync(archive, addon(version));
    return program.call("install_local_zip", { client, zipPath: archive });
  };
  await install("first");
  const backup = await program.call("create_wtf_backup", { client });
  for (let i = 0; i < 50; i++) writeFileSync(join(game, `WTF/${i}.lua`), "spoiled");
  run("sync");

  await install("second");
  await program.call("restore_wtf_backup", { client, backupId: backup.id });
  await setTimeout(8000);
  cutPower();
  await program.end().catch(() => {}); // the home folder is on the lost disk and cannot be removed
  run("umount", disk);
  run("mount", "-o", "loop", image, disk);
  const addonFiles = count(join(client.addonsPath, "Big"), "second");
  const settings = count(join(game, "WTF"), "saved");
  console.log(
    `After the cut ${addonFiles.join(" of ")} files of the add-on and ${settings.join(" of ")} settings files are whole.`,
  );
  assert.deepEqual(
    [addonFiles, settings],
    [
      [files + 1, files + 1],
      [50, 50],
    ],
  );
} finally {
  await outside.end();
  run("umount", disk);
  rmSync(folder, { recursive: true });
}
