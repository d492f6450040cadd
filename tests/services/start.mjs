// Runs the stand-in services until standard input ends or a signal comes. Prints one line of JSON with the port and the
// file for TALLOWICK_SERVICES.

import { startServices } from "./frame.mjs";

const outside = await startServices({ port: Number(process.argv[2] ?? 0) });
console.log(JSON.stringify({ port: outside.port, file: outside.file }));

const end = () => outside.end().then(() => process.exit());
process.on("SIGTERM", end).on("SIGINT", end);
process.stdin.on("end", end).resume();
