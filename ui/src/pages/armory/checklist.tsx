import { useSignal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import type { ArmoryBuild, BuildSummary } from "../../bridge/armory";
import { countLabel, formatNumber } from "../../format";
import type { Answer } from "../../state/answer";
import * as checklist from "../../state/armory/checklist";
import type { ChecklistRow } from "../../state/armory/checklist";
import { keptHere, openBuild, openItem } from "../../state/armory/route";
import { readBuild, type Sheet, type Shown } from "../../state/armory/sheet";
import { classColor, qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { ItemLink } from "../../widgets/game/item";
import { useAnswer } from "../../widgets/use-answer";
import { Section } from "../../widgets/views";

interface UpgradeChecklistProps {
  /** The name of the character. */
  name: string;
  sheet: Sheet;
}

/** Compares a character with a build, slot by slot. */
export function UpgradeChecklist({ name, sheet }: UpgradeChecklistProps) {
  const { flavor, className } = sheet;
  const chosen = useMemo(() => keptHere("target", ""), []);
  const builds = useAnswer<BuildSummary[]>([], () => checklist.readBuilds(flavor, className), [
    flavor,
    className,
  ]);
  const code = chosen.value || (builds.value[0]?.code ?? "");
  const target = useAnswer<Shown<ArmoryBuild> | null>(null, async () => (code ? readBuild(code) : null), [
    code,
  ]);
  const problem = target.problem.value || builds.problem.value;
  const wanted = target.loading.value || target.problem.value ? null : target.value;
  return (
    <Section
      title="Upgrade Checklist vs. Target Build"
      aside={
        <button disabled={!code} onClick={() => openBuild(code)}>
          Open Target Build →
        </button>
      }
    >
      <div class="armory-versus">
        <p class="armory-muted">
          Compare <b>{name}</b> against any Gear Planner / BiS build to see missing slots, enchants, stat
          deltas & Codex drop sources.
        </p>
        <div class="picker-line">
          <BuildChoice
            builds={builds}
            className={className}
            code={code}
            onChoose={(next) => (chosen.value = next)}
          />
          <PasteField onLoad={(next) => (chosen.value = next)} />
        </div>
        {problem && <p class="armory-problem">{problem}</p>}
        {code && target.loading.value && <p class="armory-waiting">Comparing gear against target build...</p>}
        {!code && builds.isKnown.value && (
          <p class="armory-waiting">
            Select a saved or community Gear & Talent Planner build above (or paste a shareable build code) to
            generate an upgrade checklist with Codex drop sources.
          </p>
        )}
        {wanted && !builds.value.some((build) => build.code === code) && (
          <Pasted build={wanted} name={name} className={className} />
        )}
        {wanted && <Comparison key={code} worn={sheet} wanted={wanted.sheet} />}
      </div>
    </Section>
  );
}

/** A build that the player pasted. It shows the data that the list of builds does not have. */
function Pasted({ build, name, className }: { build: Shown<ArmoryBuild>; name: string; className: string }) {
  const { record, sheet } = build;
  return (
    <p class="armory-muted">
      <b style={{ color: classColor(sheet.className) }}>{record.title}</b> ({sheet.className})
      {sheet.className !== className && (
        <span class="pill warn">
          {name} is of another class: {className}
        </span>
      )}
    </p>
  );
}

interface BuildChoiceProps {
  builds: Answer<BuildSummary[]>;
  className: string;
  code: string;
  onChoose: (code: string) => void;
}

function BuildChoice({ builds, className, code, onChoose }: BuildChoiceProps) {
  const { value: listed, isKnown, loading } = builds;
  const invitation = loading.value
    ? "Loading builds..."
    : isKnown.value && listed.length === 0
      ? `No ${className} builds yet`
      : "Select a target BiS / Planner build...";
  const isListed = listed.some((build) => build.code === code);
  return (
    <select
      aria-label="Target build"
      value={isListed ? code : ""}
      onChange={(event) => event.currentTarget.value && onChoose(event.currentTarget.value)}
    >
      <option value="">{invitation}</option>
      {listed.map((build) => (
        <option key={build.code} value={build.code}>
          {build.title} ({build.specName || build.className} · iLvl {build.avgItemLevel})
        </option>
      ))}
    </select>
  );
}

function PasteField({ onLoad }: { onLoad: (code: string) => void }) {
  const text = useSignal("");
  const load = (event: Event) => {
    event.preventDefault();
    const code = checklist.codeIn(text.value);
    if (!code) return;
    onLoad(code);
    text.value = "";
  };
  return (
    <form class="picker-line" onSubmit={load}>
      <input
        type="text"
        aria-label="Paste build code / URL"
        placeholder="Paste build code / URL"
        value={text}
        onInput={(event) => (text.value = event.currentTarget.value)}
      />
      <button disabled={!text.value.trim()}>Load</button>
    </form>
  );
}

const statusPills = {
  matched: ["✓ BiS", "ok"],
  enchant: ["✦ Enchant", "warn"],
  upgrade: ["⬆ Upgrade", "gold"],
} as const;

const deltasAtMost = 12;

function Comparison({ worn, wanted }: { worn: Sheet; wanted: Sheet }) {
  const rows = checklist.checklist(worn.equipment, wanted.equipment, worn.flavor);
  const sources = useAnswer<Map<number, string>>(
    new Map(),
    () => checklist.readSources(rows, wanted.flavor),
    [],
  );
  const count = (status: ChecklistRow["status"]) => rows.filter((row) => row.status === status).length;
  const [upgrades, enchants] = [count("upgrade"), count("enchant")];
  return (
    <>
      <p class="armory-actions">
        <span class="pill ok">✓ {count("matched")} Matched</span>
        {upgrades > 0 && <span class="pill gold">⬆ {countLabel(upgrades, "Gear Upgrade")}</span>}
        {enchants > 0 && <span class="pill warn">✦ {countLabel(enchants, "Missing Enchant")}</span>}
      </p>
      <p class="armory-deltas">
        {checklist
          .gearDeltas(worn, wanted)
          .slice(0, deltasAtMost)
          .map(({ label, delta, suffix }) => (
            <span key={label} style={{ color: delta > 0 ? "#4ade80" : "#f87171" }}>
              {delta > 0 ? "+" : ""}
              {formatNumber(delta)}
              {suffix} {label}
            </span>
          ))}
      </p>
      <div>
        {rows.map((row) => (
          <Row
            key={row.meta.slot}
            row={row}
            flavor={wanted.flavor}
            source={row.status === "upgrade" ? (sources.value.get(row.target.itemId) ?? "") : ""}
          />
        ))}
      </div>
    </>
  );
}

function statusText({ status, current, target }: ChecklistRow): string {
  if (status === "matched") return "Equipped & matched";
  if (status === "enchant") return `Item matched — needs enchant: ${target.enchantText}`;
  const enchant = target.enchantText && ` · Target enchant: ${target.enchantText}`;
  return `Current: ${current?.name || "Empty"}${enchant}`;
}

function Row({ row, flavor, source }: { row: ChecklistRow; flavor: string; source: string }) {
  const { meta, target, status } = row;
  const { itemId, name, quality, icon, itemLevel } = target;
  const [label, look] = statusPills[status];
  return (
    <div class="armory-item-row">
      <GameIcon icon={icon || meta.emptyIcon} quality={quality} size={34} />
      <div class="gear-text">
        <span>
          <small>{meta.shortLabel}</small>{" "}
          <ItemLink itemId={itemId} flavor={flavor} seed={target}>
            <button
              class="tw-text-link"
              style={{ color: qualityColor(quality) }}
              onClick={() => openItem(itemId)}
            >
              <b>{name || `Item #${itemId}`}</b>
            </button>
          </ItemLink>{" "}
          {itemLevel > 0 && <small>iLvl {itemLevel}</small>}
        </span>
        <small>{statusText(row)}</small>
        {source && <small class="armory-source">{source}</small>}
      </div>
      <span class={`pill ${look}`}>{label}</span>
    </div>
  );
}
