// Draws the icon files in public/ from the logo. Run this after a change of the drawing. It needs Chromium.
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const drawing = readFileSync(new URL("../src/widgets/brand-mark.svg", import.meta.url), "utf8");
const folder = mkdtempSync(join(tmpdir(), "icons-"));

function png(size) {
  const page = join(folder, "page.html");
  const picture = join(folder, `${size}.png`);
  const style = `html,body{margin:0;overflow:hidden}svg{display:block;width:${size}px;height:${size}px}`;
  writeFileSync(page, `<!doctype html><style>${style}</style>${drawing}`);
  execFileSync(
    "chromium",
    [
      "--headless",
      "--no-sandbox",
      "--hide-scrollbars",
      "--default-background-color=00000000",
      `--window-size=${size},${size}`,
      `--screenshot=${picture}`,
      page,
    ],
    { stdio: "ignore" },
  );
  return readFileSync(picture);
}

/** Makes an .ico file from PNG images: first a table with 16 bytes for each image, then the images. */
function ico(sizes) {
  const images = sizes.map(png);
  const header = Buffer.alloc(6 + 16 * sizes.length);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(sizes.length, 4);
  let offset = header.length;
  images.forEach((image, index) => {
    const entry = 6 + 16 * index;
    header[entry] = header[entry + 1] = sizes[index] % 256;
    header.writeUInt16LE(1, entry + 4);
    header.writeUInt16LE(32, entry + 6);
    header.writeUInt32LE(image.length, entry + 8);
    header.writeUInt32LE(offset, entry + 12);
    offset += image.length;
  });
  return Buffer.concat([header, ...images]);
}

const save = (name, bytes) => writeFileSync(new URL(`../public/${name}`, import.meta.url), bytes);
save("favicon.ico", ico([16, 24, 32, 48, 64, 256]));
save("favicon-32x32.png", png(32));
save("favicon-64x64.png", png(64));
save("apple-touch-icon.png", png(256));
save("icon.png", png(512));
rmSync(folder, { recursive: true });
