import { useSignal, type Signal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import type { MapFloor } from "../../bridge/codex";
import { gameOf } from "../../bridge/flavors";
import { pictureFrame, zoneMapImageUrls } from "../../bridge/pictures";
import { countLabel } from "../../format";
import { serviceFlavor } from "../../state/clients";
import { copyText } from "../../state/clipboard";
import { loadMapFloors } from "../../state/codex/zone-maps";
import { showError } from "../../state/toast";
import { CopyIcon, MapIcon } from "../icons";
import { walkWithArrows } from "../menu";
import { Segmented } from "../segmented";
import { useAnswer } from "../use-answer";
import { useFirstOf } from "./pictures";
import * as pinning from "./pins";
import "./zone-map.css";

interface ZoneMinimapProps extends pinning.MapContent {
  showFilterBar?: boolean;
  onSelectEntity?: (entity: { kind: string; id: number }) => void;
  /** Called with a message for the player after something was copied. */
  onCopyWay?: (report: string) => void;
}

/** A zone's map with pins. The player can copy any place on it as a waypoint for the game. */
export function ZoneMinimap({ showFilterBar, onSelectEntity, onCopyWay, ...content }: ZoneMinimapProps) {
  const chosenZone = useSignal("");
  const filter = useSignal<pinning.PinFilter>("all");
  const zones = pinning.zonesOf(content);
  const zone = zones.find((name) => name === chosenZone.value) ?? zones[0];
  if (!zone) return null;

  const { all, inZone, areEntries } = pinning.pinsOf(content, zone);
  const shown = pinning.shownPins(inZone, filter.value);
  const copy = async (text: string, report = text) => {
    if (await copyText(text)) onCopyWay?.(report);
    else showError("Could not access clipboard.");
  };
  const { text, report } = pinning.waysTo(zone, shown);
  return (
    <section class="tw-minimap-card">
      <header class="tw-minimap-head">
        <div class="tw-minimap-title-row">
          <MapIcon />
          <b>{zone}</b>
          <span class="tw-minimap-pin-count">{countLabel(shown.length, "pin")}</span>
          {content.singleLabel && shown[0] && (
            <span class="tw-zone-coords">({pinning.coordinates(shown[0])})</span>
          )}
          {shown.length > 0 && (
            <button
              class="icon-btn ghost"
              title={shown.length === 1 ? "Copy /way" : "Copy /way Pins"}
              onClick={() => copy(text, report)}
            >
              <CopyIcon />
            </button>
          )}
        </div>
        {showFilterBar && all.length > 0 && (
          <Segmented
            label="Pins"
            options={pinning.pinFilters(all)}
            chosen={filter.value}
            onChoose={(id) => (filter.value = id)}
          />
        )}
        {zones.length > 1 && (
          <Segmented
            label="Zones"
            options={zones.map((name) => [name, name])}
            chosen={zone}
            onChoose={(name) => (chosenZone.value = name)}
          />
        )}
      </header>
      <ZoneMap
        key={zone}
        zone={zone}
        pins={shown}
        copy={copy}
        select={areEntries ? onSelectEntity : undefined}
      />
    </section>
  );
}

interface ZoneMapProps {
  zone: string;
  pins: readonly pinning.MapPin[];
  copy: (text: string) => void;
  select?: ZoneMinimapProps["onSelectEntity"];
}

function placeOf(event: MouseEvent & { currentTarget: Element }): pinning.Point {
  const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
  return pinning.onMap((event.clientX - left) / width, (event.clientY - top) / height);
}

/**
 * The map of one zone: its floors, the picture and the pins. A new component is made for each zone, so the chosen floor
 * is not kept.
 */
function ZoneMap({ zone, pins, copy, select }: ZoneMapProps) {
  const floors = useAnswer<MapFloor[]>([], () => loadMapFloors(zone), []);
  const chosenFloor = useSignal<number | null>(null);
  const pointer = useSignal<pinning.Point | null>(null);
  const pointed = useSignal<pinning.MapPin | null>(null);

  const hasFloors = floors.value.length > 1;
  const floor = chosenFloor.value ?? pins[0]?.floor ?? 0;
  const pinsHere = hasFloors ? pins.filter((pin) => (pin.floor ?? floor) === floor) : pins;
  const isClickable = ({ id }: pinning.MapPin) => select !== undefined && id > 0;
  const press = (pin: pinning.MapPin) =>
    isClickable(pin) ? select!({ kind: pin.kind, id: pin.id }) : copy(pinning.wayTo(zone, pin, pin.name));
  const drawn = { pins: pinsHere, pointed, isClickable, press };
  const leave = () => (pointer.value = pointed.value = null);
  return (
    <>
      {hasFloors && (
        <Segmented
          label="Dungeon floors"
          options={floors.value.map((one) => [`${one.floor}`, one.label])}
          chosen={`${floor}`}
          onChoose={(number) => (chosenFloor.value = Number(number))}
        />
      )}
      <div
        class="tw-minimap-viewport"
        onKeyDown={walkWithArrows}
        onMouseMove={(event) => (pointer.value = placeOf(event))}
        onMouseLeave={leave}
        onClick={(event) => copy(pinning.wayTo(zone, placeOf(event)))}
      >
        <Art zone={zone} floor={hasFloors ? floor : undefined} />
        {pinsHere.length > pinning.crowd ? <Crowd {...drawn} /> : <Pins {...drawn} />}
        {pointed.value && <Callout pin={pointed.value} />}
        <Coordinates pointer={pointer} otherwise={pinsHere[0]} />
      </div>
    </>
  );
}

/** A component of its own, because it is drawn again with each move of the pointer. */
const Coordinates = ({
  pointer,
  otherwise = { x: 0, y: 0 },
}: {
  pointer: Signal<pinning.Point | null>;
  otherwise?: pinning.Point;
}) => (
  <span class="tw-minimap-coord-hud">
    {pinning.coordinates(pointer.value ?? otherwise)}
    {pointer.value && " · click to copy /way"}
  </span>
);

function Art({ zone, floor }: { zone: string; floor?: number }) {
  const [address, next] = useFirstOf(zoneMapImageUrls(zone, floor));
  const loaded = useSignal("");
  if (!address) return <Placeholder zone={zone} />;
  const isLoaded = loaded.value === address;
  return (
    <>
      <img
        key={address}
        class={`tw-minimap-art ${isLoaded ? "is-loaded" : ""}`}
        style={pictureFrame(address, zone, gameOf(serviceFlavor.value))}
        src={address}
        alt=""
        onLoad={() => (loaded.value = address)}
        onError={next}
      />
      {!isLoaded && (
        <div class="tw-minimap-loading" aria-live="polite">
          <span class="tw-minimap-spinner" />
          Loading {zone} map…
        </div>
      )}
    </>
  );
}

/** Drawn if no picture of the zone could be loaded. The pins are still in the right places. */
function Placeholder({ zone }: { zone: string }) {
  const id = "tw-minimap-grid";
  return (
    <>
      <svg class="tw-minimap-topo-bg" viewBox="0 0 600 400" preserveAspectRatio="none" aria-hidden="true">
        <pattern id={id} width="60" height="40" patternUnits="userSpaceOnUse">
          <path d="M60 0H0V40" />
        </pattern>
        <rect width="600" height="400" fill={`url(#${id})`} />
        <ellipse cx="300" cy="200" rx="220" ry="135" stroke-dasharray="6 6" />
        <ellipse cx="300" cy="200" rx="130" ry="80" />
      </svg>
      <span class="tw-minimap-zone-watermark">{zone}</span>
    </>
  );
}

interface PinsProps {
  pins: readonly pinning.MapPin[];
  pointed: Signal<pinning.MapPin | null>;
  isClickable: (pin: pinning.MapPin) => boolean;
  press: (pin: pinning.MapPin) => void;
}

/** The Tab key stops once for all pins. The arrow keys go from pin to pin. */
function Pins({ pins, pointed, isClickable, press }: PinsProps) {
  const stop = pointed.value && pins.includes(pointed.value) ? pointed.value : pins[0];
  return (
    <>
      {pins.map((pin, index) => {
        const { glyph, class: look } = pinning.mapPinKind(pin.category);
        const point = () => (pointed.value = pin);
        return (
          <button
            key={index}
            class={`tw-minimap-pin ${look} ${isClickable(pin) ? "is-clickable" : ""}`}
            style={pinning.pinPlace(pin)}
            aria-label={`${pin.name} (${pinning.coordinates(pin)})`}
            tabIndex={pin === stop ? 0 : -1}
            onMouseEnter={point}
            onFocus={point}
            onClick={(event) => {
              event.stopPropagation(); // otherwise the map below would also copy the clicked place
              press(pin);
            }}
          >
            {glyph}
          </button>
        );
      })}
    </>
  );
}

/**
 * Draws many pins as dots, with one path for each kind. With a button for each pin, the web view would need half a
 * second.
 */
function Crowd({ pins, pointed, press }: PinsProps) {
  const lines = useMemo(() => pinning.dotsByKind(pins), [pins]);
  const pinAt = (event: MouseEvent & { currentTarget: Element }) => pinning.pinAt(pins, placeOf(event));
  return (
    <svg
      class="tw-minimap-crowd"
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      role="img"
      aria-label={countLabel(pins.length, "pin")}
      onMouseMove={(event) => (pointed.value = pinAt(event))}
      onClick={(event) => {
        const pin = pinAt(event);
        if (!pin) return;
        event.stopPropagation();
        press(pin);
      }}
    >
      {lines.map(([look, dots]) => (
        <path key={look} class={look} d={dots} />
      ))}
    </svg>
  );
}

function Callout({ pin }: { pin: pinning.MapPin }) {
  return (
    <div class="tw-minimap-callout" style={pinning.calloutPlace(pin)}>
      <div class="tw-minimap-callout-title">{pin.name}</div>
      {pin.subName && <div class="tw-minimap-callout-sub">&lt;{pin.subName}&gt;</div>}
      <div class="tw-minimap-callout-meta">{pinning.aboutPin(pin)}</div>
    </div>
  );
}

interface SingleZoneMapProps {
  zoneName: string;
  label: string;
  spawns?: readonly pinning.SpawnPoint[];
  x?: number;
  y?: number;
  onCopyWay?: (report: string) => void;
}

/** A map that shows the place of a single thing. */
export const SingleZoneMap = ({ zoneName, label, x, y, ...props }: SingleZoneMapProps) =>
  zoneName ? (
    <ZoneMinimap {...props} zoneName={zoneName} pins={[]} singleLabel={label} fallbackX={x} fallbackY={y} />
  ) : null;
