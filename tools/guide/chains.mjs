// What must be done before a quest is offered, as lists of which one quest each is enough. Whoever leaves a quest out is
// not sent to those behind it.
import { quests } from "./quests.mjs";

const before = ({ any, all }) => [...(any.length ? [any] : []), ...all.map((id) => [id])];

export const questChains = () =>
  Object.fromEntries(
    [...quests.values()].map((quest) => [quest.id, before(quest)]).filter(([, lists]) => lists.length),
  );
