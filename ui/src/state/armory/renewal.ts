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
const decisionsIn = ({ equipment, talents, ...build }: ArmoryBuild): string =>
  JSON.stringify([
    [build.flavor, build.title, build.notes ?? "", build.className, build.race, build.level],
    equipment?.map(({ slot, itemId, enchantText = "" }) => [slot, itemId, enchantText]),
    [pointsIn(talents?.trees), pointsIn(talents?.legacyTrees)],
    [talents?.pointOrder, talents?.legacyOrder].map((order) =>
      order?.map(({ treeIdx, key }) => [treeIdx, key]),
    ),
  ]);

export const noteSeen = (build: ArmoryBuild): void => void store(keyOf(build.code), decisionsIn(build));

/** Notes a build that this computer has published. The server may store it in another form than it was sent. */
export async function noteSaved(sent: ArmoryBuild): Promise<void> {
  noteSeen(sent);
  await readBuild(sent.code).then(
    ({ record }) => noteSeen({ ...record, code: sent.code }),
    () => {},
  );
}

/**
 * Returns the published build if it was changed since this computer last saw it. The player already knows of the
 * version `told`.
 */
export async function changedElsewhere(
  code: string,
  told: Shown<ArmoryBuild> | null,
): Promise<Shown<ArmoryBuild> | null> {
  const seen = readStored(keyOf(code));
  if (seen === null) return null; // older programs did not store it
  const published = await readBuild(code).catch((failure) => {
    if (kindOf(failure) === "missing") return null;
    throw failure;
  });
  const known = [seen, told && decisionsIn(told.record)];
  return published && !known.includes(decisionsIn(published.record)) ? published : null;
}
