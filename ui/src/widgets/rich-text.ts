import DOMPurify from "dompurify";
import MarkdownIt from "markdown-it";

const allowedRichTags = [
  ..."p br div span h1 h2 h3 h4 h5 h6 strong b em i u s del code pre blockquote".split(" "),
  ..."ul ol li a img hr table thead tbody tr th td".split(" "),
];
/** These go with everything in them; any other tag goes alone and leaves its content. */
const droppedRichTags =
  "script style iframe object embed form input button textarea select svg noscript".split(" ");

// What opens a tag or a link cannot stand inside one, here and below: else each of a hundred thousand brackets
// would be followed to the end of the text.
const looksLikeHtml = /<\/?(p|div|br|h[1-6]|ul|ol|li|a|img|strong|b|em|i|blockquote|pre|table)\b[^<>]*>/i;

export const isHttpUrl = (text: string): boolean => /^https?:\/\//i.test(text.trim());

function escapeHtml(text: string): string {
  const names: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
  return text.replace(/[&<>"]/g, (character) => names[character]!);
}

/** CurseForge leads outside links over a page of its own; this gives the address behind it. */
export function unwrapLinkOut(address: string): string {
  try {
    const url = new URL(address);
    const isLinkOut = /(^|\.)curseforge\.com$/i.test(url.hostname) && url.pathname === "/linkout";
    const target = isLinkOut && decodeURIComponent(url.searchParams.get("remoteUrl") ?? "");
    return target && isHttpUrl(target) ? target : address;
  } catch {
    return address;
  }
}

const purifier = DOMPurify(window);

purifier.addHook("afterSanitizeAttributes", (element) => {
  if (element.nodeName === "A") {
    const target = unwrapLinkOut(element.getAttribute("href") ?? "");
    element.removeAttribute("href");
    if (!isHttpUrl(target)) return;
    element.setAttribute("href", target);
    element.setAttribute("rel", "noopener noreferrer");
  } else if (element.nodeName === "IMG") {
    const address = element.getAttribute("src") ?? "";
    if (!isHttpUrl(address)) return element.remove();
    element.setAttribute("src", address.replace(/^\s*http:/i, "https:")); // the page shows no others
    element.setAttribute("loading", "lazy");
  }
});

function sanitizeHtml(html: string): string {
  return purifier.sanitize(html, {
    ALLOWED_TAGS: allowedRichTags,
    ALLOWED_ATTR: ["href", "src", "alt"],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    FORBID_CONTENTS: droppedRichTags,
  });
}

/** Many times what people write. More would hold up the window. */
const longestText = 100_000;

/**
 * Turns a catalogue's description or changelog, which is HTML or markdown, into HTML that is safe to show. One that is
 * too long for that ends with a link to the add-on's page.
 */
export function renderDescriptionHtml(text: string, page?: string | null): string {
  const whole = text.trim();
  const shown = whole.slice(0, longestText);
  if (!shown) return "";
  const html = sanitizeHtml(looksLikeHtml.test(shown) ? shown : markdownToHtml(shown));
  if (shown.length === whole.length || !page) return html;
  return html + sanitizeHtml(`<p><a href="${escapeHtml(page)}">Read on at the addon's page</a></p>`);
}

// --- Markdown ---

// With hard-wrapped lines and one address or command beside another, changelogs are looser than the standard.
const markdown = new MarkdownIt({ breaks: true, linkify: true }).disable(["code", "lheading", "reference"]);
markdown.linkify.set({ fuzzyLink: false, fuzzyEmail: false });
const { rules } = markdown.renderer;
rules.softbreak = rules.hardbreak = () => "<br>";
rules.s_open = () => "<del>";
rules.s_close = () => "</del>";
rules.fence = (tokens, at) =>
  `<pre><code>${escapeHtml(tokens[at]!.content.replace(/\n$/, ""))}</code></pre>\n`;

// No line breaks within lists.
markdown.core.ruler.push("lists", ({ tokens }) => {
  for (const token of tokens) {
    if (/list/.test(token.type)) token.block = token.level === 0 && token.nesting < 0;
  }
});

// A single mark within a word is a part of it, as in "snake*case*d".
const inline = markdown.inline.State.prototype;
const { scanDelims } = inline;
inline.scanDelims = function (start, canSplitWord) {
  const isDouble = this.src[start] === this.src[start + 1];
  return scanDelims.call(this, start, canSplitWord && isDouble);
};

// In a path such as "World of Warcraft\_retail_\Interface" the marks are characters like all others.
const restOfWord = /[^\s*`()[\]<>]{1,300}/y;
const looksLikePath = /\\[a-z\d]|^_[a-z]+(_[a-z]+)*_[\\/]|^\\_[a-z]+(_[a-z]+)*_$/i;
markdown.inline.ruler.before("escape", "path", (state, isSilent) => {
  if (!"\\_".includes(state.src[state.pos]!)) return false;
  restOfWord.lastIndex = state.pos;
  const [word = ""] = restOfWord.exec(state.src.slice(0, state.posMax)) ?? [];
  if (!looksLikePath.test(word)) return false;
  if (!isSilent) state.pending += word;
  state.pos += word.length;
  return true;
});

/** Authors indent whole lists below a plain line, and go on after a list without an empty line. */
function straighten(text: string): string {
  let edge: number | null = null; // how far the list is indented, within one
  let isCode = false;
  const lines = text.split(/\r?\n/).map((line) => {
    const words = line.trimStart();
    if (words.startsWith("```")) isCode = !isCode;
    else if (isCode || !words) return line;
    const indent = line.slice(0, line.length - words.length).replaceAll("\t", "    ").length;
    const isItem = /^([-*+]|\d+\.)\s/.test(words);
    const endsList = edge !== null && indent === 0 && !isItem;
    if (indent === 0) edge = isItem ? 0 : null;
    else if (isItem) edge ??= indent;
    return (endsList ? "\n" : "") + " ".repeat(Math.max(0, indent - (edge ?? indent))) + words;
  });
  return lines.join("\n");
}

export const markdownToHtml = (text: string): string => markdown.render(straighten(text)).trim();
