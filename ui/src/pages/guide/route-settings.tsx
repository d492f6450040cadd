import { selected } from "../../state/clients";
import { character, classKey, classPlan, faction, settings, specPlan } from "../../state/guide/guide";
import {
  isPlayedIn,
  isRaceClassAllowed,
  playableClasses,
  racesOf,
  startsOf,
} from "../../state/guide/playable";
import { choose, hasRoute, isPanelOpen, routeNotes } from "../../state/guide/settings";
import { findFor } from "../../state/guide/packs";
import { raceLabel, startLabel } from "../../state/guide/steps";
import { KindPills } from "../../widgets/views";

const labeled = (ids: string[], label: (id: string) => string) => ids.map((id) => [id, label(id)] as const);

/**
 * The races from which the player can choose. If the game has told the class, these are only the races that have it.
 */
function offeredRaces(): string[] {
  const races = racesOf(faction.value).filter((race) => isPlayedIn(selected.value?.flavor, race));
  const fitting = races.filter((race) => isRaceClassAllowed(race, classKey.value, faction.value));
  return settings.value?.race || fitting.length === 0 ? races : fitting;
}

/** The form for the character's race, class and start, on which its route depends. */
export function RouteSettingsPanel() {
  const chosen = settings.value;
  if (!character.value || !(isPanelOpen.value || !hasRoute.value)) return null;
  const { race = "", class: playedClass = "", start = "" } = chosen ?? {};
  const side = faction.value;
  const classes = playableClasses.filter(
    (id) => isRaceClassAllowed(race, id, side) && isPlayedIn(selected.value?.flavor, race, id),
  );
  const compatible = !race && classKey.value ? ` — Compatible with ${raceLabel(classKey.value)}` : "";
  return (
    <section class="tw-section-card guide-settings">
      <Choices
        title={`1. Race (Levels 1–12)${compatible}`}
        options={labeled(offeredRaces(), raceLabel)}
        chosen={race}
        onChoose={(id) => choose("race", id)}
      />
      {side !== "all" && <OtherSide />}
      {race && (
        <Choices
          title="2. Class"
          options={labeled(classes, raceLabel)}
          chosen={playedClass}
          onChoose={(id) => choose("class", id)}
        />
      )}
      {classes.includes(playedClass) && (
        <Choices
          title="3. Continuation Route (Levels 6–30 Leg, then 30–60 Unified)"
          options={labeled(startsOf(race, side), (id) => `${startLabel(id)} Route`)}
          chosen={start}
          onChoose={(id) => choose("start", id)}
        />
      )}
      {race && playedClass && <SpecChoice />}
      {routeNotes(chosen).map((note) => (
        <p key={note} class="guide-warning">
          ⚠ {note}
        </p>
      ))}
    </section>
  );
}

/** A guide for one side has no route for characters of the other one. */
function OtherSide() {
  const sides = ["horde", "alliance"];
  if (faction.value === "alliance") sides.reverse();
  const [own, other] = sides as [string, string];
  return (
    <p class="guide-note">
      This guide is for the {raceLabel(own)}. For a character of the {raceLabel(other)}, choose one in{" "}
      <button class="tw-text-link" onClick={() => findFor(other)}>
        Leveling Packs
      </button>
      .
    </p>
  );
}

interface ChoicesProps {
  title: string;
  options: (readonly [string, string])[];
  chosen: string;
  onChoose: (id: string) => void;
}

const Choices = ({ title, ...props }: ChoicesProps) => (
  <div>
    <h3>{title}</h3>
    <KindPills label={title} {...props} />
  </div>
);

function SpecChoice() {
  const specs = classPlan.value?.specs ?? [];
  const plan = specPlan.value;
  if (!plan) return null;
  const names = specs.map(({ shortName }) => shortName).join(" & ");
  const hint = specs.length > 1 ? `Both ${names} are viable` : "Opinionated Meta Leveling Build";
  return (
    <div>
      <Choices
        title={`4. Leveling Spec & Gold-Saver Skill Plan — ${hint}`}
        options={specs.map(({ id, name }) => [id, name])}
        chosen={plan.id}
        onChoose={(id) => choose("spec", id)}
      />
      <p class="guide-note">
        <b>{plan.roleTag}:</b> {plan.whyThisSpec}
      </p>
    </div>
  );
}
