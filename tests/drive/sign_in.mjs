import assert from "node:assert/strict";

/** What a player does in the browser: reads the page and allows the sign-in. */
async function allow(authorizeUrl) {
  const page = await (await fetch(authorizeUrl)).text();
  const [, link] = /href="(\?[^"]+)">Allow/.exec(page);
  return await fetch(new URL(link.replaceAll("&amp;", "&"), authorizeUrl), { redirect: "follow" });
}

export async function signIn(program) {
  const start = await program.call("start_bnet_oauth_login");
  assert.equal(
    (await program.call("poll_bnet_oauth_login", { pollToken: start.pollToken })).status,
    "pending",
  );
  assert.match(await (await allow(start.authorizeUrl)).text(), /Signed in as Tallow#1234/);
}
