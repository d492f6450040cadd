import DOMPurify from "dompurify";
import MarkdownIt from "markdown-it";

const allowedRichTags = [
  ..."p br div span h1 h2 h3 h4 h5 h6 strong b em i u s del code pre blockquote".split(" "),
  ..."ul ol li a img hr table thead tbody tr th td".split(" "),
];
/** These tags are removed with their content. All other unknown tags are removed, but their content stays. */
const droppedRichTags =
  "script style iframe object embed form input button textarea select svg noscript".split(" ");

// The patterns for tags and links do not allow another opening bracket inside. Otherwise, in a text with a hundred
// thousand brackets, each of them would be followed to the text's end.
const looksLikeHtml = /<\/?(p|div|br|h[1-6]|ul|ol|li|a|img|strong|b|em|i|blockquote|pre|table)\b[^<>]*>/i;

export const isHttpUrl = (text: string): boolean => /^https?:\/\//i.test(text.trim());

function escapeHtml(text: string): string {
  const names: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
  return text.replace(/[&<>"]/g, (character) => names[character]!);
}

/** CurseForge sends links to other sites through a page of its own. Returns the real address. */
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
    // The page cannot show pictures over plain http.
    element.setAttribute("src", address.replace(/^\s*http:/i, "https:"));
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

/** Much longer than what people write. A longer text would freeze the window. */
const longestText = 100_000;

/**
 * Turns a catalogue's description or changelog, which is HTML or markdown, into HTML that is safe to show. If the text
 * is too long, the rest is replaced by a link to the add-on's page.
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

// Changelogs do not follow the markdown standard exactly: every line break counts, and addresses and commands appear
// without marks.
const markdown = new MarkdownIt({ breaks: true, linkify: true }).disable(["code", "lheading", "reference"]);
markdown.linkify.set({ fuzzyLink: false, fuzzyEmail: false });
const { rules } = markdown.renderer;
rules.softbreak = rules.hardbreak = () => "<br>";
rules.s_open = () => "<del>";
rules.s_close = () => "</del>";
rules.fence = (tokens, at) =>
  `<pre><code>${escapeHtml(tokens[at]!.content.replace(/\n$/, ""))}</code></pre>\n`;

// Lists get no additional line breaks.
markdown.core.ruler.push("lists", ({ tokens }) => {
  for (const token of tokens) {
    if (/list/.test(token.type)) token.block = token.level === 0 && token.nesting < 0;
  }
});

// A single mark inside a word is a part of the word, as in "snake*case*d".
const inline = markdown.inline.State.prototype;
const { scanDelims } = inline;
inline.scanDelims = function (start, canSplitWord) {
  const isDouble = this.src[start] === this.src[start + 1];
  return scanDelims.call(this, start, canSplitWord && isDouble);
};

// In a path such as "World of Warcraft\_retail_\Interface", the marks are normal characters.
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

/**
 * Authors indent whole lists below a plain line, or write a paragraph right after a list without an empty line. Changes
 * such texts so that markdown reads them as they look.
 */
function straighten(text: string): string {
  let edge: number | null = null; // the indentation of the list that the line is in; null outside lists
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
