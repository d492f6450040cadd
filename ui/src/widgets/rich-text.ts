import DOMPurify from "dompurify";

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
    if (isHttpUrl(element.getAttribute("src") ?? "")) element.setAttribute("loading", "lazy");
    else element.remove();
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

const fence = /^\s*```/;
const rule = /^\s*(-{3,}|\*{3,}|_{3,})\s*$/;
const heading = /^\s*(#{1,6})\s+(.*)$/;
const quote = /^\s*>\s?/;
const bullet = /^\s*[-*+]\s+/;
const numbered = /^\s*\d+\.\s+/;
const notParagraph = [fence, rule, heading, quote, bullet, numbered, /^\s*$/];

/** Blocks whose lines each begin with the same mark. */
const runs: [mark: RegExp, wrap: (lines: string[]) => string][] = [
  [quote, (lines) => `<blockquote>${lines.join("<br />")}</blockquote>`],
  [bullet, (lines) => `<ul>${lines.map((line) => `<li>${line}</li>`).join("")}</ul>`],
  [numbered, (lines) => `<ol>${lines.map((line) => `<li>${line}</li>`).join("")}</ol>`],
];

export function markdownToHtml(text: string): string {
  const lines = text.replace(/\r\n/g, "\n").split("\n");
  const blocks: string[] = [];
  let at = 0;
  const takeWhile = (belongs: (line: string) => boolean): string[] => {
    const first = at;
    while (at < lines.length && belongs(lines[at]!)) at++;
    return lines.slice(first, at);
  };

  while (at < lines.length) {
    const line = lines[at]!;
    const title = heading.exec(line);
    const run = runs.find(([mark]) => mark.test(line));
    if (fence.test(line)) {
      at++;
      blocks.push(`<pre><code>${escapeHtml(takeWhile((next) => !fence.test(next)).join("\n"))}</code></pre>`);
      at++;
    } else if (!line.trim()) {
      at++;
    } else if (rule.test(line)) {
      blocks.push("<hr />");
      at++;
    } else if (title) {
      const level = title[1]!.length;
      blocks.push(`<h${level}>${renderInlineMarkdown(title[2]!.trim())}</h${level}>`);
      at++;
    } else if (run) {
      const [mark, wrap] = run;
      const items = takeWhile((next) => mark.test(next) && !rule.test(next));
      blocks.push(wrap(items.map((item) => renderInlineMarkdown(item.replace(mark, "")))));
    } else {
      const words = takeWhile((next) => !notParagraph.some((other) => other.test(next)));
      blocks.push(`<p>${words.map(renderInlineMarkdown).join("<br />")}</p>`);
    }
  }
  return blocks.join("\n");
}

function renderInlineMarkdown(line: string): string {
  // Finished tags are put aside, so that the later steps find only the text between them.
  const aside: string[] = [];
  const keep = (html: string): string => `\0${aside.push(html) - 1}\0`;
  const link = (address: string) => keep(`<a href="${address}">`);

  const marked = escapeHtml(
    line
      .replace(/\0/g, "")
      .replace(/`([^`]+)`/g, (_, code: string) => keep(`<code>${escapeHtml(code)}</code>`)),
  )
    .replace(/!\[([^[\]]*)\]\((https?:\/\/[^\s)[]+)\)/g, (_, alt, src) =>
      keep(`<img src="${src}" alt="${alt}" />`),
    )
    .replace(
      /\[([^[\]]+)\]\((https?:\/\/[^\s)[]+)\)/g,
      (_, text, href) => `${link(href)}${text}${keep("</a>")}`,
    )
    .replace(/\*\*([^*]+)\*\*/g, "<strong>$1</strong>")
    .replace(/__([^_]+)__/g, "<strong>$1</strong>")
    .replace(/~~([^~]+)~~/g, "<del>$1</del>")
    .replace(/(^|[\s(])\*([^*\n]+)\*(?=$|[\s).,!?:;])/g, "$1<em>$2</em>")
    .replace(
      /(^|[\s(>])(https?:\/\/[^\s<)"'\0]+)/g,
      (_, before, href) => `${before}${link(href)}${href}${keep("</a>")}`,
    );
  return marked.replace(/\0(\d+)\0/g, (_, index) => aside[Number(index)] ?? "");
}
