import type { ArmoryBuild, ForeignTalents } from "../../bridge/armory";
import { kindOf } from "../../bridge/shell";
import { readStored, store } from "../../bridge/storage";
import { readBuild, type Shown } from "./sheet";

// A player may update the same published build from several computers. The server does not tell when a build was
// changed, so each computer remembers what it last saw there.

const keyOf = (code: string): string => `tw:seen build ${code}`;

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

export const noteSeen = (build: ArmoryBuild): void => void store(keyOf(build.code), decisionsIn(build));
/** Whether the published build was like this when this computer last saw it. */
export const wasSeen = (code: string, decisions: string): boolean => readStored(keyOf(code)) === decisions;

/** Notes a build that this computer has published. The server may store it in another form than it was sent. */
export async function noteSaved(sent: ArmoryBuild): Promise<void> {
  noteSeen(sent);
  await readBuild(sent.code).then(
    ({ record }) => noteSeen({ ...record, code: sent.code }),
    () => {},
  );
}

type Texts = Pick<ArmoryBuild, "title" | "notes">;
const textsIn = ({ title, notes }: Texts): string => JSON.stringify([title.trim(), notes?.trim() ?? ""]);

/**
 * Whether this computer knows this version of a published build. Older programs did not note what they saw. Then a title or
 * notes that the build never had here must come from another computer.
 */
function isKnown(published: ArmoryBuild, steps: readonly Texts[]): boolean {
  const seen = readStored(keyOf(published.code));
  if (seen !== null) return seen === decisionsIn(published);
  return steps.some((step) => textsIn(step) === textsIn(published));
}

/**
 * Returns the published build if it was changed since this computer last saw it. The player already knows of the
 * version `told`. `steps` are the versions that the build had on this computer.
 */
export async function changedElsewhere(
  code: string,
  told: Shown<ArmoryBuild> | null,
  steps: readonly Texts[],
): Promise<Shown<ArmoryBuild> | null> {
  const published = await readBuild(code).catch((failure) => {
    if (kindOf(failure) === "missing") return null;
    throw failure;
  });
  if (!published) return null;
  const isTold = told !== null && decisionsIn(told.record) === decisionsIn(published.record);
  return isTold || isKnown({ ...published.record, code }, steps) ? null : published;
}
