import type { ComponentChildren } from "preact";
import type { TalentBuild } from "../../bridge/armory";
import { classIcon } from "../../state/armory/gear";
import { openHub } from "../../state/armory/route";
import { classColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";

export const BackToHub = ({ label }: { label: string }) => (
  <nav>
    <button onClick={openHub}>← {label}</button>
  </nav>
);

interface HeroProps {
  kicker: string;
  title: string;
  text: string;
  /** The buttons. */
  children: ComponentChildren;
}

export const Hero = ({ kicker, title, text, children }: HeroProps) => (
  <header class="armory-hero">
    <div>
      <small class="armory-kicker">{kicker}</small>
      <h1>{title}</h1>
      <p>{text}</p>
    </div>
    <div class="armory-actions">{children}</div>
  </header>
);

/** The character's picture, or the icon of its class. */
export const Portrait = ({
  url,
  className,
  size,
}: {
  url?: string | null;
  className: string;
  size: number;
}) =>
  url ? (
    <img
      class="armory-avatar"
      src={url}
      alt=""
      width={size}
      height={size}
      style={{ borderColor: classColor(className) }}
    />
  ) : (
    <GameIcon icon={classIcon(className)} size={size} />
  );

interface ClassPillProps {
  /** Empty means all classes. */
  name: string;
  isChosen: boolean;
  onChoose: () => void;
}

export const ClassPill = ({ name, isChosen, onChoose }: ClassPillProps) => (
  <button
    class={`armory-class ${isChosen ? "active" : ""}`}
    aria-pressed={isChosen}
    style={{ "--accent": classColor(name) }}
    onClick={onChoose}
  >
    {name && <GameIcon icon={classIcon(name)} size={18} />}
    {name || "All Classes"}
  </button>
);

interface BannerProps {
  className: string;
  avatarUrl?: string | null;
  name: string;
  /** What is shown beside the character's name. */
  marks?: ComponentChildren;
  /** The known facts in one line. Empty facts are left out. */
  facts: ComponentChildren[];
  note?: ComponentChildren;
  children: ComponentChildren;
}

/** The top of the page for a character or a build. */
export const Banner = ({ className, avatarUrl, name, marks, facts, note, children }: BannerProps) => (
  <header class="armory-banner" style={{ "--accent": classColor(className) }}>
    <Portrait url={avatarUrl} className={className} size={64} />
    <div class="armory-who">
      <h1>
        <span class="armory-name">{name}</span> {marks}
      </h1>
      <p>
        {facts.filter(Boolean).map((fact, index) => (
          <span key={index}>
            {index > 0 && " · "}
            {fact}
          </span>
        ))}
      </p>
      {note && <p class="armory-notes">{note}</p>}
    </div>
    <div class="armory-actions">{children}</div>
  </header>
);

/** Writes "Arms (31 / 20 / 0)", or only the name if there are no points. */
export const specOf = ({ specName, summary }: TalentBuild): string =>
  specName && summary ? `${specName} (${summary})` : specName;

export const ItemLevel = ({ level, label = "iLvl" }: { level: number; label?: string }) =>
  level > 0 ? (
    <span class="pill gold">
      {label} {level}
    </span>
  ) : null;

/** A bar. `part` is the filled share, from 0 to 1. */
export const Bar = ({ part, color }: { part: number; color?: string }) => (
  <span class="armory-bar">
    <span style={{ width: `${Math.min(1, Math.max(0, part)) * 100}%`, background: color }} />
  </span>
);
