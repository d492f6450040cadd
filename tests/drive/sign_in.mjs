import assert from "node:assert/strict";

/** Does what a player does in the browser: opens the page and allows the sign-in. */
async function allow(authorizeUrl, who) {
  const page = await (await fetch(authorizeUrl)).text();
  const [, link] = /href="(\?[^"]+)">Allow/.exec(page);
  return await fetch(new URL(`${link.replaceAll("&amp;", "&")}&as=${who}`, authorizeUrl));
}

/** Signs in as the player or as "friend". */
export async function signIn(program, who = "player") {
  const start = await program.call("start_bnet_oauth_login");
  assert.equal(
    (await program.call("poll_bnet_oauth_login", { pollToken: start.pollToken })).status,
    "pending",
  );
  assert.match(await (await allow(start.authorizeUrl, who)).text(), /Signed in as (Tallow#1234|Wick#5678)/);
}
