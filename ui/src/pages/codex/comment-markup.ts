// Reads the simple markup of comments. These functions draw nothing.

export type CommentPart =
  | { type: "text" | "code" | "bold" | "place"; text: string }
  | { type: "entity"; kind: string; id: number; text: string; label: string };

interface CommentLine {
  type: "space" | "quote" | "paragraph";
  parts: CommentPart[];
}

const markup = new RegExp(
  [
    // The length of a label is limited. Otherwise, each of many labels without an end would be followed to the text's
    // end.
    String.raw`\[(?<kind>item|quest|spell|npc|object)=(?<id>\d+)(?::(?<label>[^\]]{0,200}))?\]`,
    String.raw`\`(?<code>[^\`\n]+)\``,
    String.raw`\*\*(?<bold>[^*\n]+)\*\*`,
    // A part of a longer number is no coordinate: "42.55, 68.12".
    String.raw`(?<![\w.])(?<x>\d{1,2}(?:\.\d)?)\s*,\s*(?<y>\d{1,2}(?:\.\d)?)(?!\w|\.\d)`,
  ].join("|"),
  "gi",
);

function partOf({ 0: text, groups = {} }: RegExpExecArray): CommentPart {
  const { kind, id, label = "", code, bold, x, y } = groups;
  if (kind) {
    const entity = { kind: kind.toLowerCase(), id: Number(id), label: label.trim() };
    return { type: "entity", ...entity, text: entity.label || `${entity.kind} #${entity.id}` };
  }
  if (code) return { type: "code", text: code };
  if (bold) return { type: "bold", text: bold };
  if (x && y) return { type: "place", text: `${Number(x).toFixed(1)}, ${Number(y).toFixed(1)}` };
  return { type: "text", text };
}

function partsOf(text: string): CommentPart[] {
  const parts: CommentPart[] = [];
  let end = 0;
  for (const match of text.matchAll(markup)) {
    if (match.index > end) parts.push({ type: "text", text: text.slice(end, match.index) });
    parts.push(partOf(match));
    end = match.index + match[0].length;
  }
  if (end < text.length) parts.push({ type: "text", text: text.slice(end) });
  return parts;
}

export const commentLines = (body = ""): CommentLine[] =>
  body.split("\n").map((line) => {
    const text = line.trim();
    if (!text) return { type: "space", parts: [] };
    if (text.startsWith(">")) return { type: "quote", parts: partsOf(text.replace(/^>\s?/, "")) };
    return { type: "paragraph", parts: partsOf(line) };
  });
