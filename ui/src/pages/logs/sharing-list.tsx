import type { Sharing, Visibility } from "../../bridge/reports";
import { guilds } from "../../state/logs/choice";

const textOf = ({ visibility, guildId }: Sharing): string =>
  visibility === "guild" ? `guild:${guildId ?? guilds.value[0]?.id}` : visibility;

function sharingOf(text: string): Sharing {
  const [visibility, id] = text.split(":");
  return { visibility: visibility as Visibility, guildId: id ? Number(id) : null };
}

interface Props {
  label: string;
  sharing: Sharing;
  /** Returns who can see the report then. If the change failed, the list goes back. */
  onChoose: (sharing: Sharing) => Promise<Sharing>;
}

/** The list with which players choose who can see a report that has begun. */
export const SharingList = ({ label, sharing, onChoose }: Props) => (
  <select
    class="tw-select"
    aria-label={label}
    title={label}
    value={textOf(sharing)}
    onChange={async ({ currentTarget: list }) => {
      list.value = textOf(await onChoose(sharingOf(list.value)));
    }}
  >
    <option value="public">Share: Public</option>
    {guilds.value.map(({ id, name }) => (
      <option key={id} value={`guild:${id}`}>{`Share: Guild <${name}>`}</option>
    ))}
    {sharing.visibility === "guild" && !guilds.value.some(({ id }) => textOf(sharing) === `guild:${id}`) && (
      <option value={textOf(sharing)}>Share: Guild</option>
    )}
    <option value="private">Share: Private</option>
  </select>
);
