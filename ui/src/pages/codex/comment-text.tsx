import type { CodexComment } from "../../bridge/codex";
import { serviceFlavor as flavor } from "../../state/clients";
import { ItemLink } from "../../widgets/game/item";
import { SpellLink } from "../../widgets/game/spell";
import { commentLines, type CommentPart } from "./comment-markup";
import { EntityLink } from "./links";

export function CommentText({ comment: { body, isDeleted } }: { comment: CodexComment }) {
  if (isDeleted) return <p class="codex-note">[Comment deleted by author]</p>;
  return (
    <div class="codex-text">
      {commentLines(body).map(({ type, parts }, index) => {
        if (type === "space") return <div key={index} class="codex-space" />;
        const drawn = parts.map((part, i) => <Part key={i} part={part} />);
        return type === "quote" ? <blockquote key={index}>{drawn}</blockquote> : <p key={index}>{drawn}</p>;
      })}
    </div>
  );
}

function Part({ part }: { part: CommentPart }) {
  switch (part.type) {
    case "code":
      return <code class="tw-cmt-inline-code">{part.text}</code>;
    case "bold":
      return <strong>{part.text}</strong>;
    case "place":
      return (
        <span class="tw-codex-chip codex-place" title="Map coordinates">
          {part.text}
        </span>
      );
    case "entity":
      return <EntityChip part={part} />;
    default:
      return <>{part.text}</>;
  }
}

/** The link shows the label from the comment until the entry is loaded. */
function EntityChip({ part: { kind, id, text, label } }: { part: Extract<CommentPart, { type: "entity" }> }) {
  if (id <= 0) return <span class="tw-cmt-entity-chip">[{text}]</span>;
  const known = { flavor: flavor.value, showIcon: true, iconSize: 16 };
  return (
    <EntityLink class="tw-cmt-entity-chip" to={{ kind, id }}>
      {kind === "item" ? (
        <ItemLink itemId={id} seed={label ? { name: label } : {}} {...known} />
      ) : kind === "spell" ? (
        <SpellLink spellId={id} seedName={label} {...known} />
      ) : (
        `[${text}]`
      )}
    </EntityLink>
  );
}
