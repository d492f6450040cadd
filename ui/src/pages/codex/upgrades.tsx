import { Fragment } from "preact";
import { useEffect } from "preact/hooks";
import type { CodexItemDetail } from "../../bridge/codex";
import { loggedIn } from "../../state/account";
import {
  loadOwnCharacters,
  ownCharacters,
  upgradeFor,
  upgradePlaces,
  type OwnCharacter,
  type Upgrade,
} from "../../state/codex/upgrades";
import { canWear } from "../../state/wearing";
import { classColor, qualityColor } from "../../widgets/game/colors";
import { Section } from "../../widgets/views";
import { CopyButton } from "./parts";

export function UpgradeForMyCharacters({ item }: { item: CodexItemDetail }) {
  const canBeWorn = upgradePlaces(item).length > 0;
  return canBeWorn && loggedIn.value ? <Upgrades item={item} /> : null;
}

function Upgrades({ item }: { item: CodexItemDetail }) {
  useEffect(loadOwnCharacters, []); // the characters may wear other gear by now
  const wearers = ownCharacters.value.filter((character) =>
    canWear({ ...character, flavor: item.flavor }, item),
  );
  if (wearers.length === 0) return null;
  return (
    <Section
      title="Upgrade for My Characters"
      aside={
        <CopyButton
          text={`${item.name} (Item #${item.id})`}
          told={`Copied ${item.name} for soft-reserve / wishlist`}
        >
          Copy for Soft-Reserve
        </CopyButton>
      }
    >
      <ul class="codex-upgrades">
        {wearers.map((character) => (
          <UpgradeRow
            key={`${character.realm}/${character.name}`}
            character={character}
            upgrade={upgradeFor(item, character)}
          />
        ))}
      </ul>
    </Section>
  );
}

function UpgradeRow({ character, upgrade }: { character: OwnCharacter; upgrade: Upgrade }) {
  const { name, level, specName, className } = character;
  const { takenOff, verdict, look, changes } = upgrade;
  return (
    <li>
      <span>
        <b style={{ color: classColor(className) }}>{name}</b>{" "}
        <small>
          Lv {level} {specName || className}
        </small>
      </span>
      <span>
        {takenOff.length === 0 && "No item currently equipped in this slot"}
        {takenOff.map(({ slot, name, quality, itemLevel }, index) => (
          <Fragment key={slot}>
            {index === 0 ? "vs. " : " and "}
            <b style={{ color: qualityColor(quality) }}>{name}</b> (iLvl {itemLevel || "?"})
          </Fragment>
        ))}
      </span>
      <b class={`codex-verdict ${look}`}>{verdict}</b>
      {changes.map(({ label, delta, suffix }) => (
        <small key={label} class={delta > 0 ? "codex-good" : "codex-bad"}>
          {delta > 0 && "+"}
          {delta}
          {suffix} {label}
        </small>
      ))}
    </li>
  );
}
