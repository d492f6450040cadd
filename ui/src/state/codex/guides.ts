import { flavorSlug } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { serviceFlavor as flavor } from "../clients";
import { bisGuides, instanceGuides, levelingBuilds, type InstanceGuide } from "./guide-tables";

// Which of the web site's guides are about an entry.

export interface GuideLink {
  id: string;
  title: string;
  subtitle: string;
  category: string;
  /** A path of the web site. */
  href: string;
  /** Why it is here. */
  reason: string;
}

export interface GuideQuery {
  kind: string;
  id: number;
  name: string;
  zoneNames?: readonly string[];
  npcNames?: readonly string[];
  /** Names a class, perhaps among other words. */
  classHint?: string;
}

const linksAtMost = 6;
const shortestAbility = 4;

/** The guides that name an item among the best, with the rest of their address. */
const bisOf = new Map<number, GuideLink[]>();
for (const { id, classId, className, specName, phase1Bis, preRaidBis } of bisGuides) {
  const link = (itemId: number, slot: string, phase: "Phase 1" | "Pre-Raid", isAlternative: boolean) => {
    const known = bisOf.get(itemId) ?? [];
    bisOf.set(itemId, known);
    const key = `bis:${classId}:${id}`;
    if (known.some((one) => one.id === key)) return;
    known.push({
      id: key,
      title: `${className} · ${specName} BiS`,
      subtitle: `${phase} ${isAlternative ? "Alt" : "BiS"} (${slot})`,
      category: "class",
      href: `?class=${classId}&spec=${id}${phase === "Pre-Raid" ? "&phase=preraid" : ""}`,
      reason: `${phase} ${isAlternative ? "Alternative" : "Best-in-Slot"} ${slot} for ${className} ${specName}`,
    });
  };
  for (const [phase, slots] of [
    ["Phase 1", phase1Bis],
    ["Pre-Raid", preRaidBis],
  ] as const) {
    for (const { itemId, slotLabel, alt } of slots) {
      link(itemId, slotLabel, phase, false);
      if (alt) link(alt.itemId, slotLabel, phase, true);
    }
  }
}

const plain = (text: string): string => text.trim().toLowerCase();
const overlap = (one: string, other: string): boolean => one.includes(other) || other.includes(one);

/** All texts are compared in small letters. An entry without a name matches none. */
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
      ...{
        id: `inst:${id}`,
        title: `${guide.name} Guide`,
        subtitle: `${levelRange} · ${about}`,
        category: type,
      },
      ...{ href: `?tab=encounters&instance=${id}`, reason },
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

const bisLinks = ({ classHint }: Wanted): GuideLink[] =>
  bisGuides
    .filter(({ className }) => classHint.includes(plain(className)))
    .map(({ id, classId, className, specName, role }) => ({
      ...{
        id: `bis:${classId}:${id}`,
        title: `${className} · ${specName} BiS`,
        subtitle: role,
        category: "class",
      },
      ...{ href: `?class=${classId}&spec=${id}`, reason: `BiS guide for ${className}` },
    }));

const buildLinks = ({ kind, name, classHint }: Wanted): GuideLink[] =>
  levelingBuilds.flatMap(({ id, classId, className, specName, role, trainAlways, skipToSaveGold }) => {
    const link = (subtitle: string, reason: string): GuideLink[] => [
      {
        ...{ id: `lvl:${classId}:${id}`, title: `${className} · ${specName}`, subtitle, category: "class" },
        ...{ href: `?tab=leveling&class=${classId}&spec=${id}`, reason },
      },
    ];
    if (classHint.includes(plain(className))) return link(role, `1–60 Leveling build for ${className}`);
    if (kind !== "spell" || name.length < shortestAbility) return [];
    const names = (entry: string) => plain(entry).includes(name);
    if (trainAlways.some(names)) return link("Core ability — Train", "Listed in Train Always");
    if (skipToSaveGold.some(names))
      return link("Situational — Skip to save gold", "Listed in Skip to Save Gold");
    return [];
  });

/** The guides that came with the program. */
export function matchGuides(query: GuideQuery, ofFlavor = flavor.value): GuideLink[] {
  const { kind, id, name, zoneNames = [], npcNames = [], classHint = "" } = query;
  const wanted: Wanted = {
    ...{ kind, name: plain(name), zones: zoneNames.map(plain), npcs: npcNames.map(plain) },
    classHint: plain(classHint),
  };
  const links = [
    ...(kind === "item" && id > 0 ? (bisOf.get(id) ?? []) : []),
    ...instanceGuides.flatMap((guide) => instanceLink(guide, wanted)),
    ...bisLinks(wanted),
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

/** Those that players wrote. */
export async function readCommunityGuides({ kind, id }: GuideQuery): Promise<GuideLink[]> {
  if (!(id > 0)) return [];
  const { guides } = await webApi.listGuidesForEntity<CommunityGuide>({ flavor: flavor.value, kind, id });
  return (guides ?? []).map(({ slug, title, summary, authorName, visibility, category }) => ({
    ...{ id: `comm:${slug}`, title, subtitle: summary || `by ${authorName}` },
    category: closedTo[visibility] ?? category,
    href: `/${flavor.value}/guides?tab=community&guide=${encodeURIComponent(slug)}`,
    reason: `Linked from community guide by ${authorName}`,
  }));
}
