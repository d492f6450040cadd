import { iconUrls } from "../../bridge/pictures";
import { qualityColor } from "./colors";
import { useFirstOf } from "./pictures";
import "./game.css";

export interface GameIconProps {
  /** The icon may be given by its name, its file in the game, its number or an address. */
  icon: string | null | undefined;
  quality?: number | null;
  isSpell?: boolean;
  size?: number;
  alt?: string;
  className?: string;
}

function frameColor({ quality, isSpell }: GameIconProps): string {
  if (isSpell) return "rgba(63, 199, 235, 0.55)";
  return typeof quality === "number" ? `${qualityColor(quality)}88` : "rgba(212, 168, 83, 0.4)";
}

export function GameIcon(props: GameIconProps) {
  const { icon, isSpell, size = 28, alt = "", className = "" } = props;
  const [address, next] = useFirstOf(iconUrls(icon));
  const radius = size <= 20 ? 3 : size <= 30 ? 4 : 5;
  const frame = { width: `${size}px`, height: `${size}px`, borderRadius: `${radius}px` };
  return (
    <span
      class={`tw-wow-icon-frame ${className}`}
      style={{ ...frame, borderColor: frameColor(props) }}
      aria-hidden={alt === ""}
    >
      {address ? (
        <img key={address} src={address} alt={alt} loading="lazy" decoding="async" onError={next} />
      ) : (
        <span class="tw-wow-icon-fallback" style={{ fontSize: `${size / 2}px` }}>
          {isSpell ? "✦" : "◆"}
        </span>
      )}
    </span>
  );
}
