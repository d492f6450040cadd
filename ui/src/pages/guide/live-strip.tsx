import { gameOf } from "../../bridge/flavors";
import { games } from "../../bridge/records";
import { relativeTime } from "../../format";
import { now } from "../../state/clock";
import { selected } from "../../state/clients";
import { live, state } from "../../state/guide/guide";

/** The companion's last data about the character. */
export function LiveStrip() {
  const seen = live.value;
  if (!seen) return <span />;
  const game = gameOf(selected.value?.flavor);
  const { level, xp, xpMax, zone, subZone, x, y } = seen;
  const percent = typeof xp === "number" && xpMax ? ` (${Math.round((xp / xpMax) * 100)}% XP)` : "";
  const hasPlace = typeof x === "number" && typeof y === "number";
  return (
    <p class="guide-live">
      <span class="guide-online">● Companion Synced</span>
      <span>
        Last seen <b>{relativeTime(seen.lastSeen, now.value)}</b>
      </span>
      {level > 0 && (
        <span>
          Level <b>{level}</b>
          {percent}
        </span>
      )}
      {zone && (
        <span>
          Zone: <b>{subZone ? `${zone} — ${subZone}` : zone}</b>
          {hasPlace && ` (${x.toFixed(1)}, ${y.toFixed(1)})`}
        </span>
      )}
      <span>
        Quests: <b>{seen.completedQuestIds.length} turned in</b> •{" "}
        <b>
          {seen.activeQuests.length}
          {game && ` / ${games[game].questLog}`} in log
        </b>
      </span>
      <Abandonable />
    </p>
  );
}

/** Quests that the player took and no longer wants still fill the quest log. */
function Abandonable() {
  const quests = state.value?.leftOut.questsInLog ?? [];
  if (quests.length === 0) return null;
  return (
    <span>
      Left out, and can be abandoned: <b>{quests.join(", ")}</b>
    </span>
  );
}
