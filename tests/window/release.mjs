// Signs files like the minisign program does. Only tests trust this key (see release_key.cpp).

import { createHash, createPrivateKey, sign } from "node:crypto";

const keyId = Buffer.from("of tests");
const seed = createHash("sha256").update("the release key of Tallowick's tests").digest();
const key = createPrivateKey({
  key: Buffer.concat([Buffer.from("302e020100300506032b657004220420", "hex"), seed]),
  format: "der",
  type: "pkcs8",
});

/** The text of a signature file for these bytes. The comment is signed as well. */
export function signatureOf(bytes, comment = "a release of the tests") {
  const signature = sign(null, createHash("blake2b512").update(bytes).digest(), key);
  return [
    "untrusted comment: made by the tests",
    Buffer.concat([Buffer.from("ED"), keyId, signature]).toString("base64"),
    `trusted comment: ${comment}`,
    sign(null, Buffer.concat([signature, Buffer.from(comment)]), key).toString("base64"),
    "",
  ].join("\n");
}
