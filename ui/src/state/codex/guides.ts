import { flavorSlug, isFirstGame } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { serviceFlavor as flavor } from "../clients";
import { bisGuides, instanceGuides, levelingBuilds, type InstanceGuide, type Spec } from "./guide-tables";

// Finds the web site's guides for an entry.

export interface GuideLink {
  id: string;
  title: string;
  subtitle: string;
  category: string;
  /** The path of the guide on the web site. */
  href: string;
  /** Why the guide belongs to the entry. */
  reason: string;
}

export interface GuideQuery {
  kind: string;
  id: number;
  name: string;
  zoneNames?: readonly string[];
  npcNames?: readonly string[];
  /** Whether a text contains the name of a class. */
  classHint?: string;
}

const linksAtMost = 6;
const shortestAbility = 4;

const plain = (text = ""): string => text.trim().toLowerCase();
const overlap = (one: string, other: string): boolean => one.includes(other) || other.includes(one);

/** All texts are compared in lower case. An entry without a name matches none. */
interface Wanted {
  kind: string;
  name: string;
  zones: string[];
  npcs: string[];
  classHint: string;
}

function instanceLink(guide: InstanceGuide, { kind, name, zones, npcs }: Wanted): GuideLink[] {
  const { id, type, levelRange, zone, bosses } = guide;
  const link = (about: string, reason: string): GuideLink[] => [
    {
      id: `inst:${id}`,
      title: `${guide.name} Guide`,
      subtitle: `${levelRange} · ${about}`,
      category: type,
      href: `?tab=encounters&instance=${id}`,
      reason,
    },
  ];
  const boss = bosses.find((one) => (name && overlap(plain(one), name)) || npcs.includes(plain(one)));
  if (boss) return link(boss, `Boss encounter: ${boss}`);
  if (kind === "spell") return [];
  const isHere =
    (name && overlap(plain(guide.name), name)) ||
    zones.includes(plain(guide.name)) ||
    zones.includes(plain(zone));
  return isHere ? link(zone, `Zone/instance match: ${zone}`) : [];
}

const bisLink = (
  { id, className, specName }: Spec,
  subtitle: string,
  reason: string,
  phase = "",
): GuideLink => ({
  id: `bis:${plain(className)}:${id}`,
  title: `${className} · ${specName} BiS`,
  subtitle,
  category: "class",
  href: `?class=${plain(className)}&spec=${id}${phase}`,
  reason,
});

/**
 * The guides that list the item among the best. The lists for raids come before the lists for the time before raids.
 */
const itemLinks = (itemId: number): GuideLink[] =>
  bisGuides.flatMap((guide) => {
    const { className, specName, phase1Bis, preRaidBis } = guide;
    const place = [...phase1Bis, ...preRaidBis].find(({ items }) => items.includes(itemId));
    if (!place) return [];
    const [phase, query] = phase1Bis.includes(place) ? ["Phase 1"] : ["Pre-Raid", "&phase=preraid"];
    const [short, long] = place.items[0] === itemId ? ["BiS", "Best-in-Slot"] : ["Alt", "Alternative"];
    const reason = `${phase} ${long} ${place.slot} for ${className} ${specName}`;
    return [bisLink(guide, `${phase} ${short} (${place.slot})`, reason, query)];
  });

const classLinks = ({ classHint }: Wanted): GuideLink[] =>
  bisGuides
    .filter(({ className }) => classHint.includes(plain(className)))
    .map((guide) => bisLink(guide, guide.role, `BiS guide for ${guide.className}`));

const buildLinks = ({ kind, name, classHint }: Wanted): GuideLink[] =>
  levelingBuilds.flatMap(({ id, className, specName, role, trainAlways, skipToSaveGold }) => {
    const link = (subtitle: string, reason: string): GuideLink[] => [
      {
        id: `lvl:${plain(className)}:${id}`,
        title: `${className} · ${specName}`,
        subtitle,
        category: "class",
        href: `?tab=leveling&class=${plain(className)}&spec=${id}`,
        reason,
      },
    ];
    if (classHint.includes(plain(className))) return link(role, `1–60 Leveling build for ${className}`);
    if (kind !== "spell" || name.length < shortestAbility) return [];
    if (plain(trainAlways).includes(name)) return link("Core ability — Train", "Listed in Train Always");
    if (plain(skipToSaveGold).includes(name))
      return link("Situational — Skip to save gold", "Listed in Skip to Save Gold");
    return [];
  });

/** The guides that the program contains. They are for level 60 of the first game. */
export function matchGuides(query: GuideQuery, ofFlavor = flavor.value): GuideLink[] {
  if (!isFirstGame(ofFlavor)) return [];
  const { kind, id, name, zoneNames = [], npcNames = [], classHint = "" } = query;
  const wanted: Wanted = {
    kind,
    name: plain(name),
    zones: zoneNames.map(plain),
    npcs: npcNames.map(plain),
    classHint: plain(classHint),
  };
  const links = [
    ...(kind === "item" ? itemLinks(id) : []),
    ...instanceGuides.flatMap((guide) => instanceLink(guide, wanted)),
    ...classLinks(wanted),
    ...buildLinks(wanted),
  ];
  const once = new Map<string, GuideLink>();
  for (const link of links) if (!once.has(link.id)) once.set(link.id, link);
  const guides = `/${flavorSlug(ofFlavor)}/guides`;
  return [...once.values()].slice(0, linksAtMost).map((link) => ({ ...link, href: guides + link.href }));
}

interface CommunityGuide {
  slug: string;
  title: string;
  summary: string;
  authorName: string;
  visibility: string;
  category: string;
}

const closedTo: Record<string, string> = { guild: "Guild", private: "Private" };

/** Guides that players wrote. */
export async function readCommunityGuides({ kind, id }: GuideQuery): Promise<GuideLink[]> {
  if (!(id > 0)) return [];
  const { guides } = await webApi.listGuidesForEntity<CommunityGuide>({ flavor: flavor.value, kind, id });
  return (guides ?? []).map(({ slug, title, summary, authorName, visibility, category }) => ({
    id: `comm:${slug}`,
    title,
    subtitle: summary || `by ${authorName}`,
    category: closedTo[visibility] ?? category,
    href: `/${flavor.value}/guides?tab=community&guide=${encodeURIComponent(slug)}`,
    reason: `Linked from community guide by ${authorName}`,
  }));
}
