// A clock for the program and its page. A test can set it.

import { renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const machine = { x64: "x86_64", arm64: "aarch64" }[process.arch];

/** The clock starts with the real time. After it was set, it goes on from the new time. */
export function playedClock({ folder }) {
  const file = join(folder, "clock");
  const settings = {
    LD_PRELOAD: `/usr/lib/${machine}-linux-gnu/faketime/libfaketimeMT.so.1`,
    FAKETIME_TIMESTAMP_FILE: file,
    FAKETIME_NO_CACHE: "1",
    FAKETIME_DONT_FAKE_MONOTONIC: "1",
  };
  let ahead = 0; // in seconds
  const moveOn = (seconds) => {
    ahead += Math.round(seconds);
    // The file is replaced at once: a program that reads half a number ends.
    writeFileSync(`${file}.new`, `+${ahead}`);
    renameSync(`${file}.new`, file);
  };
  moveOn(0);
  const now = () => Math.floor(Date.now() / 1000) + ahead;
  return {
    /** In seconds since 1970. */
    now,
    moveOn,
    set: (time) => moveOn(time - now()),
    /** Returns the same desktop, but programs that are started on it use this clock. */
    on: (desktop) => ({ ...desktop, environment: { ...desktop.environment, ...settings } }),
  };
}
