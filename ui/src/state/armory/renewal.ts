import type { ArmoryBuild, ForeignTalents } from "../../bridge/armory";
import { kindOf } from "../../bridge/shell";
import { readStored, store } from "../../bridge/storage";
import { readBuild, type Shown } from "./sheet";

// A player may update the same published build from several computers. The server does not tell when a build was
// changed, so each computer remembers what it last saw there.

const keyOf = (code: string): string => `tw:seen build ${code}`;
/** The planner can have several versions of a published build. Each one was made from what was published then. */
const originOf = (id: string): string => `tw:origin of ${id}`;

const pointsIn = (trees: ForeignTalents["trees"]) =>
  trees?.map(({ ranks = {} }) => Object.entries(ranks).sort());

/** Everything that a player decides in a build. The server may change the rest, such as the tooltips of the gear. */
export const decisionsIn = ({ equipment, talents, ...build }: Omit<ArmoryBuild, "code">): string =>
  JSON.stringify([
    [build.flavor, build.title.trim(), build.notes?.trim() ?? "", build.className, build.level],
    [build.race, build.faction ?? ""], // a Skyborne chooses a faction
    equipment?.map(({ slot, itemId, enchantText = "" }) => [slot, itemId, enchantText]),
    [pointsIn(talents?.trees), pointsIn(talents?.legacyTrees)],
    [talents?.pointOrder, talents?.legacyOrder].map((order) =>
      order?.map(({ treeIdx, key }) => [treeIdx, key]),
    ),
  ]);

/** Notes what is published. The planner's build with this id was made from it, or was published itself. */
export function noteSeen(published: ArmoryBuild, id: string): void {
  for (const key of [keyOf(published.code), originOf(id)]) store(key, decisionsIn(published));
}
/** Whether the published build was like this when this computer last saw it. */
export const wasSeen = (code: string, decisions: string): boolean => readStored(keyOf(code)) === decisions;

/** Notes a build that this computer has published. The server may store it in another form than it was sent. */
export async function noteSaved(sent: ArmoryBuild, id: string): Promise<void> {
  noteSeen(sent, id);
  await readBuild(sent.code).then(
    ({ record }) => noteSeen({ ...record, code: sent.code }, id),
    () => {},
  );
}

/**
 * Returns the published build if it was changed since the build with this id was made from it: on another computer, or here
 * from another build. The player already knows of the version `told`.
 */
export async function changedElsewhere(
  code: string,
  told: Shown<ArmoryBuild> | null,
  id: string,
): Promise<Shown<ArmoryBuild> | null> {
  const published = await readBuild(code).catch((failure) => {
    if (kindOf(failure) === "missing") return null;
    throw failure;
  });
  if (!published) return null;
  const decisions = decisionsIn(published.record);
  const isTold = told !== null && decisionsIn(told.record) === decisions;
  return isTold || readStored(originOf(id)) === decisions ? null : published;
}
