import { expect, test } from "vitest";
import { markdownToHtml, renderDescriptionHtml, unwrapLinkOut } from "../src/widgets/rich-text";
import { processorTime } from "./processor-time";

const link = (address: string, text = address) =>
  `<a href="${address}" rel="noopener noreferrer">${text}</a>`;

const cases: [what: string, text: string, html: string][] = [
  ["nothing", "  ", ""],
  ["emphasis", "a **b** *c* snake*case*d", "<p>a <strong>b</strong> <em>c</em> snake*case*d</p>"],
  ["code keeps its signs", "`<frame> **x**`", "<p><code>&lt;frame&gt; **x**</code></p>"],
  ["a fence without an end", "```lua\na < b\n# c", "<pre><code>a &lt; b\n# c</code></pre>"],
  [
    "lists end paragraphs",
    "a\n- b\n- c\n1. d",
    "<p>a</p>\n<ul><li>b</li><li>c</li></ul>\n<ol><li>d</li></ol>",
  ],
  ["an empty heading", "# \nnext", "<h1></h1>\n<p>next</p>"],
  [
    "links",
    "[the **guide**](https://x.y/a_b__c__d)",
    `<p>${link("https://x.y/a_b__c__d", "the <strong>guide</strong>")}</p>`,
  ],
  ["bare addresses", "(https://x.y/a) and.so on", `<p>(${link("https://x.y/a")}) and.so on</p>`],
  [
    "lists in lists, with wrapped lines",
    "1. a\n   b\n   - _c_\n2. d",
    "<ol><li>a<br>b<ul><li><em>c</em></li></ul></li><li>d</li></ol>",
  ],
  [
    "indented lists below plain lines",
    "v1.2\n    - a\n        - b\nv1.1\n\t- c",
    "<p>v1.2</p>\n<ul><li>a<ul><li>b</li></ul></li></ul>\n<p>v1.1</p>\n<ul><li>c</li></ul>",
  ],
  ["commands", "~~/x~~ /dbm <name>", "<p><del>/x</del> /dbm &lt;name&gt;</p>"],
  ["an address as link text", "[https://x.y](https://x.y)", `<p>${link("https://x.y")}</p>`],
  [
    "paths",
    "to **World of Warcraft\\_retail_\\Interface\\AddOns\\!Bugs**, _classic_era_/WTF, x\\_ptr_ but _b_ and c\\_d",
    "<p>to <strong>World of Warcraft\\_retail_\\Interface\\AddOns\\!Bugs</strong>, _classic_era_/WTF, x\\_ptr_ but <em>b</em> and c_d</p>",
  ],
  ["HTML keeps asterisks", "a<br>**b**", "a<br>**b**"],
  [
    "dangerous HTML",
    '<p onclick="x()" class="y">a<script>b</script><style>c</style><svg><g>d</g></svg></p>',
    "<p>a</p>",
  ],
  ["unknown tags leave their text", "<p><font color=red>a</font></p>", "<p>a</p>"],
  ["links elsewhere", '<a href="javascript:x()">a</a><a href="/b">b</a>', "<a>a</a><a>b</a>"],
  [
    "pictures from elsewhere",
    '<p><img src="data:x"><img src="http://x.y/z" alt="z" style="a"></p>',
    '<p><img src="https://x.y/z" alt="z" loading="lazy"></p>',
  ],
];

test.each(cases)("%s", (_, text, html) => expect(renderDescriptionHtml(text)).toBe(html));

test("a hostile text costs time that grows with its length alone, and a long one is cut", () => {
  for (const piece of [
    "[",
    "![",
    "[a](http://b",
    "<p ",
    "`",
    "**a",
    "*a_",
    "> ",
    "- ",
    "1. a\n\n",
    "|a\n|-\n",
    "\0",
  ]) {
    expect(
      processorTime(() => markdownToHtml(piece.repeat(30_000 / piece.length))),
      piece,
    ).toBeLessThan(2000);
  }
  const html = renderDescriptionHtml("<p ".repeat(100_000), "https://x.y/z");
  expect(html.endsWith(`<p>${link("https://x.y/z", "Read on at the addon's page")}</p>`)).toBe(true);
});

test("a link over CurseForge's own page leads straight to its target", () => {
  const over = (target: string) =>
    `https://www.curseforge.com/linkout?remoteUrl=${encodeURIComponent(target)}`;
  expect(unwrapLinkOut(over("https%3a%2f%2fgithub.com%2fa"))).toBe("https://github.com/a");
  for (const kept of [
    over("javascript:x"),
    "https://evil.example/linkout?remoteUrl=https://a.b",
    "not an address",
  ]) {
    expect(unwrapLinkOut(kept)).toBe(kept);
  }
});
