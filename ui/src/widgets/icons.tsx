import type { JSX, SVGAttributes } from "preact";
import brandMark from "./brand-mark.svg?raw";

type Icon = () => JSX.Element;

/**
 * A line icon. It has the colour of the text around it. Without its role, some versions of the web view crash when a
 * screen reader asks how a button looks that has only an icon.
 */
function icon(size: number, path: string, look: SVGAttributes<SVGSVGElement> = {}): Icon {
  return () => (
    <svg class="icon" width={size} height={size} viewBox="0 0 24 24" role="img" aria-hidden="true" {...look}>
      <path d={path} />
    </svg>
  );
}

const circle = (x: number, y: number, r: number): string =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;
const square = (x: number, y: number): string =>
  `M${x + 1} ${y}h5a1 1 0 0 1 1 1v5a1 1 0 0 1-1 1h-5a1 1 0 0 1-1-1v-5a1 1 0 0 1 1-1z`;
const tray = "M4 15v4a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-4";
const folder = "M3 7a2 2 0 0 1 2-2h4l2.5 3H19a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z";
const star = "M12 3l2.8 5.7 6.2.9-4.5 4.4 1.1 6.2L12 17.3l-5.6 2.9 1.1-6.2L3 9.6l6.2-.9z";

/** Eight teeth around the cog's hole. */
const cog = Array.from({ length: 8 }, (_, tooth) => {
  const at = (radius: number, turn: number) => {
    const angle = ((tooth + turn) * Math.PI) / 4;
    return `${(12 + radius * Math.sin(angle)).toFixed(1)} ${(12 - radius * Math.cos(angle)).toFixed(1)}`;
  };
  return `${at(9.5, -0.2)}L${at(9.5, 0.2)}L${at(7, 0.34)}L${at(7, 0.66)}`;
}).join("L");

export const PackageIcon = icon(15, "M12 3l8 4.5v9L12 21l-8-4.5v-9zM4 7.5l8 4.5 8-4.5M12 12v9M8 5.3l8 4.5");
export const SettingsIcon = icon(15, `M${cog}z${circle(12, 12, 3)}`);
export const SearchIcon = icon(14, `${circle(11, 11, 7)}M21 21l-5-5`);
export const RefreshIcon = icon(14, "M20 5v5h-5M20 10a8.5 8.5 0 1 0 .4 4.5");
export const FolderPlusIcon = icon(14, `${folder}M12 11v6M9 14h6`);
export const GridIcon = icon(14, `${square(3, 3)}${square(14, 3)}${square(3, 14)}${square(14, 14)}`);
export const ListIcon = icon(14, "M9 6h12M9 12h12M9 18h12M4 6h.01M4 12h.01M4 18h.01");
export const TrashIcon = icon(13, "M4 7h16M9 7V4h6v3M6 7l1 14h10l1-14M10 11v6M14 11v6");
export const DownloadIcon = icon(14, `${tray}M12 3v12M7 10l5 5 5-5`);
export const UploadIcon = icon(14, `${tray}M12 15V3M7 8l5-5 5 5`);
export const ShieldIcon = icon(15, "M12 3l8 3v6c0 4.5-3.3 7.7-8 9-4.7-1.3-8-4.5-8-9V6z");
export const ShareIcon = icon(
  14,
  `${circle(18, 5, 3)}${circle(6, 12, 3)}${circle(18, 19, 3)}M8.7 10.5l6.6-4M8.7 13.5l6.6 4`,
);
export const PinIcon = icon(13, "M8 3h8M9 3v7l-3 4h12l-3-4V3M12 14v7");
export const UndoIcon = icon(13, "M9 5L4 10l5 5M4 10h10a6 6 0 0 1 0 12h-3");
export const FilterIcon = icon(14, "M3 4h18l-7 9v7l-4-2.5V13z");
export const SortIcon = icon(14, "M7 20V4M3 8l4-4 4 4M17 4v16M13 16l4 4 4-4");
export const CheckIcon = icon(11, "M4 12l6 6L20 6", { style: "stroke-width: 3" });
export const PlayIcon = icon(13, "M6 4l14 8-14 8z", { style: "fill: currentColor; stroke-width: 1.5" });
export const CopyIcon = icon(
  14,
  "M10 8h9a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2h-9a2 2 0 0 1-2-2v-9a2 2 0 0 1 2-2zM4 16a1.5 1.5 0 0 1-1-1.5V5a2 2 0 0 1 2-2h9.5A1.5 1.5 0 0 1 16 4",
);
export const FlameIcon = icon(
  15,
  "M12 3c.5 4 5.5 6 5.5 11.5a5.5 5.5 0 0 1-11 0c0-2.5 1.2-4 2.5-5.5.5 1.5 1 2.2 2 2.5C11 8.5 10.5 5.5 12 3z",
);
export const FolderIcon = icon(14, folder);
export const TrendIcon = icon(15, "M3 17l6-6 4 4 8-9M15 6h6v6");
export const BarChartIcon = icon(15, "M6 20v-6M12 20V4M18 20V10");
export const HelpIcon = icon(
  14,
  `${circle(12, 12, 9)}M9.3 9.2a2.8 2.8 0 0 1 5.4 1c0 1.8-2.7 2.3-2.7 4M12 17.5h.01`,
);
export const MapIcon = icon(15, "M3 6l6-3 6 3 6-3v15l-6 3-6-3-6 3zM9 3v15M15 6v15");
export const UserIcon = icon(15, `${circle(12, 8, 4)}M4 21c.5-4.5 3.5-7 8-7s7.5 2.5 8 7`);
export const GlobeIcon = icon(14, `${circle(12, 12, 9)}M3 12h18M12 3c5 5 5 13 0 18M12 3c-5 5-5 13 0 18`);
export const SwordIcon = icon(15, "M21 3h-5L7.5 11.5l5 5L21 8zM4.5 12.5l7 7M8 16l-5 5");
export const CloudIcon = icon(14, "M7 19a4.5 4.5 0 0 1-.6-9 6 6 0 0 1 11.5 1.2A4 4 0 0 1 17.5 19z");
export const MonitorIcon = icon(
  13,
  "M5 4h14a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2zM8 21h8M12 16v5",
);

const EmptyStar = icon(13, star);
const FilledStar = icon(13, star, { style: "fill: currentColor" });
export const StarIcon = ({ filled = false }: { filled?: boolean }) =>
  filled ? <FilledStar /> : <EmptyStar />;

export const BrandMark = () => <span class="brand-mark" dangerouslySetInnerHTML={{ __html: brandMark }} />;
