import { useSignal, type Signal } from "@preact/signals";
import { useEffect, useMemo } from "preact/hooks";
import type { MapFloor, ZonePin } from "../../bridge/codex";
import { zoneMapImageUrls } from "../../bridge/pictures";
import type { FightDetail, ReplayActorSample, ReplayFrame } from "../../bridge/records";
import type { SharedReport } from "../../bridge/reports";
import { loadMapFloors, loadMapPins } from "../../state/codex/zone-maps";
import { CheckRow } from "../../widgets/field";
import { useFirstOf } from "../../widgets/game/pictures";
import { Segmented } from "../../widgets/segmented";
import { useAnswer } from "../../widgets/use-answer";
import { Section } from "../../widgets/views";
import * as geometry from "./replay-frames";

const views = [
  ["room", "Boss Room"],
  ["dungeon", "Dungeon Run Line"],
] as const;
const titles = { room: "Boss Room Replay", dungeon: "Dungeon Run Line" };
const speeds = [
  ["1", "1×"],
  ["2", "2×"],
  ["4", "4×"],
] as const;

/** The current frame. While the replay is running, it moves on by itself. */
function usePlayback(last: number) {
  const frame = useSignal(0);
  const playing = useSignal(false);
  const speed = useSignal<"1" | "2" | "4">("1");
  const step = geometry.stepMs(Number(speed.value));
  useEffect(() => {
    if (!playing.value) return;
    const timer = setInterval(() => {
      if (frame.value < last) frame.value++;
      else playing.value = false;
    }, step);
    return () => clearInterval(timer);
  }, [playing.value, step]);
  const toggle = () => {
    if (frame.value === last) frame.value = 0;
    playing.value = !playing.value;
  };
  const scrub = (to: number) => {
    playing.value = false;
    frame.value = to;
  };
  return { frame, playing, speed, step, toggle, scrub };
}

/** The replay of a fight, as far as the log has the positions. */
export function EncounterReplay({ report, fight }: { report: SharedReport; fight: FightDetail }) {
  const { replayBounds: bounds, replayFrames: frames, summary } = fight;
  const zoneName = bounds?.zoneName || report.zoneName;
  const view = useSignal<geometry.View>("room");
  const trails = useSignal(true);
  const playback = usePlayback(frames.length - 1);
  const replay = useMemo(() => bounds && geometry.replayOf(frames, bounds, view.value), [fight, view.value]);
  if (!bounds || !replay || frames.length === 0) return <NoReplay />;
  return (
    <Section
      title={`${titles[view.value]} — ${summary.name}`}
      aside={
        <div class="logs-line">
          <Segmented label="View" options={views} chosen={view.value} onChoose={(id) => (view.value = id)} />
          <CheckRow checked={trails.value} onChange={(on) => (trails.value = on)}>
            Trails
          </CheckRow>
        </div>
      }
    >
      <p class="logs-note">
        {zoneName}
        {bounds.uiMapId > 0 && ` · Map #${bounds.uiMapId}`} · {frames.length} sampled frames (2s cadence)
      </p>
      <Stage
        replay={replay}
        frame={playback.frame.value}
        view={view.value}
        zoneName={zoneName}
        uiMapId={bounds.uiMapId || undefined}
        hasTrails={trails.value}
        glideMs={playback.playing.value ? playback.step : 0}
      />
      <Controls {...playback} frames={frames} />
    </Section>
  );
}

type ControlsProps = ReturnType<typeof usePlayback> & { frames: readonly ReplayFrame[] };

const Controls = ({ frame, playing, speed, toggle, scrub, frames }: ControlsProps) => (
  <div class="logs-replay-controls">
    <button class="primary" onClick={toggle}>
      {playing.value ? "Pause" : "Play"}
    </button>
    <Segmented label="Speed" options={speeds} chosen={speed.value} onChoose={(id) => (speed.value = id)} />
    <input
      type="range"
      aria-label="Replay timeline scrubber"
      min={0}
      max={frames.length - 1}
      value={frame.value}
      onInput={(event) => scrub(Number(event.currentTarget.value))}
    />
    <span class="logs-clock">
      {geometry.clock(frames[frame.value]!.offsetMs)} / {geometry.clock(frames.at(-1)!.offsetMs)}
    </span>
  </div>
);

const NoReplay = () => (
  <Section title="Encounter Replay & Dungeon Run Line">
    <p class="logs-note">
      No unit coordinates were recorded in this combat log. To enable boss room replays and dungeon run lines
      on future uploads, turn on <b>System → Network → Advanced Combat Logging</b> in WoW.
    </p>
  </Section>
);

interface StageProps {
  replay: geometry.Replay;
  frame: number;
  view: geometry.View;
  zoneName: string;
  uiMapId?: number;
  hasTrails: boolean;
  /** How long the units take to their next position; 0 while the replay is stopped. */
  glideMs: number;
}

function Stage({ replay, frame, view, zoneName, uiMapId, hasTrails, glideMs }: StageProps) {
  const pointed = useSignal<ReplayActorSample | null>(null);
  const { width, height } = geometry.canvas;
  const isDungeon = view === "dungeon";
  const { actors } = replay.frames[frame]!;
  return (
    <div class="logs-replay" style={{ "--glide": `${glideMs}ms` }}>
      {isDungeon && <DungeonMap zoneName={zoneName} uiMapId={uiMapId} />}
      <svg viewBox={`0 0 ${width} ${height}`}>
        {[0.2, 0.4, 0.6, 0.8].map((part) => (
          <path key={part} class="logs-grid" d={`M${part * width} 0V${height}M0 ${part * height}H${width}`} />
        ))}
        {isDungeon && (
          <polyline class="logs-run-line" points={geometry.pointsOf(replay.centres.slice(0, frame + 1))} />
        )}
        {hasTrails &&
          geometry
            .trailsTo(replay, frame, view)
            .map(({ key, color, isBoss, points }) => (
              <polyline
                key={key}
                class={`logs-trail ${isBoss ? "boss" : ""}`}
                points={points}
                stroke={color}
              />
            ))}
        {replay.deaths
          .filter((death) => death.frame <= frame)
          .map(({ name, x, y, offsetMs }) => (
            <path key={name} class="logs-death" d={`M${x - 6} ${y - 6}l12 12m0 -12l-12 12`}>
              <title>
                {name} died at {geometry.clock(offsetMs)}
              </title>
            </path>
          ))}
        {actors.map((actor) => (
          <Actor key={actor.key} actor={actor} pointed={pointed} />
        ))}
      </svg>
      {pointed.value && <PointedActor sample={pointed.value} />}
    </div>
  );
}

const outlines: Record<string, string> = { tank: "#f59e0b", healer: "#34d399" };

function Actor({ actor, pointed }: { actor: geometry.Actor; pointed: Signal<ReplayActorSample | null> }) {
  const { sample, x, y, isPast } = actor;
  const color = geometry.actorColor(sample);
  const radius = geometry.actorRadius(sample);
  const outline = sample.isBoss ? undefined : outlines[sample.role];
  return (
    <g
      class={`logs-actor ${isPast ? "past" : ""}`}
      style={{ transform: `translate(${x}px, ${y}px)` }}
      onMouseEnter={() => (pointed.value = sample)}
      onMouseLeave={() => (pointed.value = null)}
    >
      {sample.isBoss && <circle class="logs-boss-ring" r={radius + 5} />}
      <circle
        r={radius}
        fill={color}
        stroke={outline ?? color}
        stroke-width={sample.isBoss || outline ? 2.2 : 1.2}
      />
      {sample.isBoss && (
        <text class="logs-boss-name" y={radius + 16}>
          {sample.actorName}
        </text>
      )}
    </g>
  );
}

const PointedActor = ({ sample }: { sample: ReplayActorSample }) => (
  <p class="logs-pointed">
    <b style={{ color: geometry.actorColor(sample) }}>{sample.actorName}</b>{" "}
    {sample.isBoss ? "Boss" : sample.className || sample.role} · {sample.hpPct}% HP · ({Math.round(sample.x)},{" "}
    {Math.round(sample.y)})
  </p>
);

const pinColors: Record<string, string> = { boss: "#ef4444", rare: "#f59e0b" };

/** The zone's map, drawn below the fight, with its creatures. */
function DungeonMap({ zoneName, uiMapId }: Pick<StageProps, "zoneName" | "uiMapId">) {
  const floors = useAnswer<MapFloor[]>([], () => loadMapFloors(zoneName, uiMapId), [zoneName, uiMapId]);
  const pins = useAnswer<ZonePin[]>([], () => loadMapPins(zoneName), [zoneName]);
  const floor = useSignal(0);
  const hasMap = useSignal(true);
  const hasPins = useSignal(true);
  const hasFloors = floors.value.length > 1;
  const [picture, next] = useFirstOf(
    zoneMapImageUrls(zoneName, hasFloors ? floor.value : undefined, uiMapId),
  );
  const { width, height } = geometry.canvas;
  return (
    <>
      {hasMap.value && picture && <img class="logs-map" src={picture} alt="" onError={next} />}
      {hasPins.value && (
        <svg class="logs-pins" viewBox={`0 0 ${width} ${height}`}>
          {pins.value.map(({ npcId, name, kind, maxLevel, x, y }) => (
            <circle
              key={npcId}
              cx={(x / 100) * width}
              cy={(y / 100) * height}
              r={kind === "boss" ? 6 : 4.5}
              fill={pinColors[kind] ?? "#38bdf8"}
            >
              <title>{`${name} (${kind}${maxLevel > 0 ? ` · Lv ${maxLevel}` : ""})`}</title>
            </circle>
          ))}
        </svg>
      )}
      <div class="logs-map-controls">
        <CheckRow checked={hasMap.value} onChange={(on) => (hasMap.value = on)}>
          Minimap
        </CheckRow>
        {pins.value.length > 0 && (
          <CheckRow checked={hasPins.value} onChange={(on) => (hasPins.value = on)}>
            Pins ({pins.value.length})
          </CheckRow>
        )}
        {hasMap.value && hasFloors && (
          <Segmented
            label="Dungeon floors"
            options={floors.value.map((one) => [`${one.floor}`, one.label])}
            chosen={`${floor.value}`}
            onChoose={(number) => (floor.value = Number(number))}
          />
        )}
      </div>
    </>
  );
}
