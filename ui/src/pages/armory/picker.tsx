import { useSignal, type Signal } from "@preact/signals";
import { useEffect, useMemo } from "preact/hooks";
import type { EquippedItem } from "../../bridge/armory";
import { isFirstGame } from "../../bridge/flavors";
import { afterPause, answer } from "../../state/answer";
import { draft } from "../../state/armory/draft";
import { suggestionsFor } from "../../state/armory/enchants";
import { gearSlot, type GearSlot } from "../../state/armory/gear";
import { findGear, itemFor, rankGear, type Candidate, type Ranked } from "../../state/armory/picking";
import * as planner from "../../state/armory/planner";
import { keptHere } from "../../state/armory/route";
import { toldTo } from "../../state/armory/worth";
import { tenths, type StatSet } from "../../state/item-stats";
import {
  firstPresetFor,
  loadStatWeights,
  saveStatWeights,
  weighedIn,
  weightPresetsFor,
} from "../../state/armory/weights";
import * as overlays from "../../state/overlays";
import { kindOf } from "../../state/wearing";
import { CheckRow, NumberInput, SearchInput, typedInto } from "../../widgets/field";
import { equipSlotLabel, qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink } from "../../widgets/game/item";
import { Modal } from "../../widgets/modal";
import { useAnswer } from "../../widgets/use-answer";
import "./armory.css";

const typingPauseMs = 160;
const close = () => overlays.close("gearPicker");

/** The dialog for choosing an item for one slot of the planner. */
export function GearPicker() {
  const meta = gearSlot(planner.pickedSlot.value);
  const worn = planner.wornIn(meta.slot);
  const enchant = planner.typedEnchant(meta.slot);
  const weighing = useWeights(draft.value.className);
  return (
    <Modal overlay="gearPicker" class="gear-picker" title={`Select ${meta.label}`}>
      <header>
        <h2>Select {meta.label}</h2>
        <p class="armory-muted">
          Search Codex items by name or stat (e.g. <i>stamina, crit</i>)
        </p>
      </header>
      <Enchant meta={meta} worn={worn} typed={enchant} weighing={weighing} />
      <Search meta={meta} enchant={enchant} weighing={weighing} />
    </Modal>
  );
}

type TypedEnchant = ReturnType<typeof planner.typedEnchant>;

interface EnchantProps {
  meta: GearSlot;
  worn: EquippedItem | undefined;
  typed: TypedEnchant;
  weighing: Weights;
}

function Enchant({ meta, worn, typed, weighing }: EnchantProps) {
  const { enchantText } = typed.fields;
  const suggestions = suggestionsFor(draft.value, weighing.weights, meta.slot, worn);
  const example = isFirstGame(draft.value.flavor)
    ? "Crusader, +4 All Stats"
    : (suggestions[0]?.text ?? "+30 Stamina");
  const save = () => {
    planner.enchant(meta.slot, enchantText);
    close();
  };
  const suggest = (suggestion: string) => {
    if (worn) planner.enchant(meta.slot, suggestion);
    else typed.write({ enchantText: suggestion });
  };
  return (
    <section class="picker-enchant">
      {worn && (
        <p class="picker-worn">
          <span class="pill">Currently Equipped</span>
          <b style={{ color: qualityColor(worn.quality) }}>{worn.name}</b>
          <button
            onClick={() => {
              planner.unequip(meta.slot);
              close();
            }}
          >
            Unequip Slot
          </button>
        </p>
      )}
      <div class="picker-line">
        <input
          type="text"
          aria-label="Enchant"
          placeholder={
            worn
              ? `Optional ${meta.shortLabel} Enchant or Gem (e.g. +30 Spell Power)`
              : `Optional ${meta.shortLabel} Enchant to apply on equip (e.g. ${example})`
          }
          {...typedInto(typed, "enchantText")}
        />
        {worn && <button onClick={save}>Save Enchant</button>}
      </div>
      <div class="armory-actions">
        {suggestions.map((suggestion) => (
          <button
            key={suggestion.text}
            class={`picker-chip ${suggestion.text === enchantText ? "active" : ""}`}
            title={suggestion.told}
            onClick={() => suggest(suggestion.text)}
          >
            ✦ {suggestion.text}
          </button>
        ))}
      </div>
    </section>
  );
}

// --- Weights ---

/**
 * The weights of the chosen specialization, including the player's changes. The same choice is used for the next slot.
 */
function useWeights(className: string) {
  const presets = weightPresetsFor(className);
  const { specName } = planner.talents.value;
  const preset = keptHere(`weights ${className} ${specName}`, firstPresetFor(className, specName));
  const weights = useSignal<StatSet>(loadStatWeights(preset.value.id) ?? preset.value.weights);
  return {
    presets,
    preset: preset.value,
    weights: weights.value,
    choose(id: string): void {
      preset.value = presets.find((known) => known.id === id) ?? presets[0]!;
      weights.value = loadStatWeights(id) ?? preset.value.weights;
    },
    change(news: Partial<StatSet>): void {
      weights.value = { ...weights.value, ...news };
      saveStatWeights(preset.value.id, weights.value);
    },
  };
}
type Weights = ReturnType<typeof useWeights>;

function WeightBar({ weighing, isSorted }: { weighing: Weights; isSorted: Signal<boolean> }) {
  const isEdited = useSignal(false);
  const { presets, preset, weights, choose, change } = weighing;
  return (
    <section class="picker-weights">
      <div class="picker-line">
        <label>
          Stat Weights:
          <select value={preset.id} onChange={(event) => choose(event.currentTarget.value)}>
            {presets.map(({ id, className, label }) => (
              <option key={id} value={id}>
                {className} — {label}
              </option>
            ))}
          </select>
        </label>
        <button aria-expanded={isEdited.value} onClick={() => (isEdited.value = !isEdited.value)}>
          {isEdited.value ? "Hide Weights" : "Edit Weights"}
        </button>
        <CheckRow checked={isSorted.value} onChange={(checked) => (isSorted.value = checked)}>
          Sort by Upgrade Score
        </CheckRow>
      </div>
      {isEdited.value && (
        <div class="picker-weight-fields">
          {weighedIn(draft.value.flavor).map(([key, label, short]) => (
            <label key={key} title={label}>
              {short}
              <NumberInput
                key={preset.id}
                step={0.1}
                value={weights[key]}
                onChange={(weight) => change({ [key]: weight })}
              />
            </label>
          ))}
        </div>
      )}
    </section>
  );
}

// --- Search ---

interface SearchProps {
  meta: GearSlot;
  enchant: TypedEnchant;
  weighing: Weights;
}

function Search({ meta, enchant, weighing }: SearchProps) {
  const { flavor, className } = draft.value;
  const text = useSignal("");
  const isEverywhere = useSignal(false);
  const isSorted = useSignal(true);
  const whenTyped = useMemo(afterPause, []);
  const chosen = useMemo(() => answer<EquippedItem | null>(null), []);
  const leave = () => {
    whenTyped.stop();
    chosen.forget();
  };
  useEffect(() => leave, []);
  const q = text.value.trim();
  const slot = isEverywhere.value ? undefined : meta.slot;
  const found = useAnswer<Candidate[]>(
    [],
    () => whenTyped.ask(q ? typingPauseMs : 0, () => findGear(flavor, slot, q)),
    [q, flavor, slot],
  );
  const { weights } = weighing;
  const { enchantText } = enchant.fields;
  const ranked = useMemo(() => {
    const search = {
      place: meta.slot,
      isEverywhere: isEverywhere.value,
      enchantText,
      isSorted: isSorted.value,
    };
    const all = rankGear(found.value, { ...draft.value, weights }, search);
    return q ? all : all.filter(({ isFitting }) => isFitting);
  }, [found.value, weights, enchantText, isSorted.value]);
  const equip = async (candidate: Ranked) => {
    const read = () => itemFor(candidate.place, flavor, candidate.result, enchantText);
    if (!(await chosen.ask(read))) return;
    planner.equip(toldTo(draft.value, weights, chosen.value!));
    enchant.discard();
    close();
  };
  return (
    <>
      <div class="picker-line">
        <SearchInput
          isFocused
          text={text}
          label={`Search ${meta.label} items`}
          placeholder={`Search ${meta.label} items in Codex...`}
          clearTitle="Clear search"
        />
        <CheckRow checked={isEverywhere.value} onChange={(checked) => (isEverywhere.value = checked)}>
          All item slots
        </CheckRow>
      </div>
      <WeightBar weighing={weighing} isSorted={isSorted} />
      <div class="picker-results">
        {found.problem.value ? (
          <p class="armory-waiting">{found.problem.value}</p>
        ) : ranked.length > 0 ? (
          ranked.map((candidate) => (
            <ResultRow
              key={candidate.result.id}
              candidate={candidate}
              className={className}
              flavor={flavor}
              onEquip={() => equip(candidate)}
            />
          ))
        ) : found.loading.value ? (
          <p class="armory-waiting">Searching Codex items...</p>
        ) : (
          <div class="armory-waiting">
            <p>
              {found.value.length > 0
                ? `Nothing that the Codex has for this place suits a ${className} with these weights.`
                : `No matching ${slot ? `${meta.label} ` : ""}items found in this flavor's Codex yet.`}
            </p>
            {slot && (
              <button onClick={() => (isEverywhere.value = true)}>Search across all item types</button>
            )}
          </div>
        )}
      </div>
    </>
  );
}

interface ResultRowProps {
  candidate: Ranked;
  className: string;
  flavor: string;
  onEquip: () => void;
}

function ResultRow({ candidate, className, flavor, onEquip }: ResultRowProps) {
  const { id, name, quality, icon, level, reqLevel, equipLoc, subtitle, matchedLine } = candidate.result;
  const kind = kindOf(candidate.result);
  const facts = [
    level > 0 && `iLvl ${level}`,
    reqLevel > 0 && `Req Lv ${reqLevel}`,
    equipSlotLabel(equipLoc ?? "") || (!kind && subtitle),
    kind,
    !candidate.isFitting && `not for this ${className}`,
  ];
  return (
    <div class="armory-item-row">
      <ItemLink
        itemId={id}
        flavor={flavor}
        seed={{ name, quality, icon, itemLevel: level, reqLevel }}
        className="gear-link"
      >
        <GameIcon icon={icon} quality={quality} size={34} />
        <span class="gear-text">
          <b style={{ color: qualityColor(quality) }}>{name}</b>
          <small>{facts.filter(Boolean).join(" · ")}</small>
          {matchedLine && <small class="gear-enchant">{matchedLine}</small>}
        </span>
      </ItemLink>
      <Score candidate={candidate} />
      <button class="primary" onClick={onEquip}>
        Equip
      </button>
    </div>
  );
}

function Score({ candidate: { score, delta, isFitting } }: { candidate: Ranked }) {
  const current = tenths(score - delta);
  if (!isFitting || (score <= 0 && current <= 0)) return null;
  const look = current <= 0 ? "" : delta > 0.1 ? "better" : delta < -0.1 ? "worse" : "";
  return (
    <span class={`picker-score ${look}`} title={`Score ${score} vs current slot ${current}`}>
      {current > 0 ? `${delta > 0 ? "+" : ""}${delta}` : `Score ${score}`}
    </span>
  );
}
