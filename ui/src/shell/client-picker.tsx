import { signal } from "@preact/signals";
import type { WowClient } from "../bridge/records";
import { openCloneSetup } from "../state/addons/cloning";
import * as clients from "../state/clients";
import { config } from "../state/config";
import * as overlays from "../state/overlays";
import { FolderPlusIcon, PlayIcon, RefreshIcon, ShareIcon, StarIcon } from "../widgets/icons";
import { MenuAction, stepOf, walkWithArrows } from "../widgets/menu";

const dragStartsAt = 5;
const clickIgnoredMs = 50;

/** A client that the player drags through the list, and the client whose place it would take. */
const drag = signal<{ id: string; target: string; startY: number; moving: boolean } | null>(null);
let dragEnded = 0;

function pressed(event: PointerEvent, client: WowClient): void {
  if (event.button !== 0 || (event.target as Element).closest("button.star-btn")) return;
  drag.value = { id: client.id, target: client.id, startY: event.clientY, moving: false };
  addEventListener("pointermove", moved);
  addEventListener("pointerup", released, { once: true });
}

function moved(event: PointerEvent): void {
  const current = drag.value;
  if (!current || (!current.moving && Math.abs(event.clientY - current.startY) < dragStartsAt)) return;
  const below = document
    .elementFromPoint(event.clientX, event.clientY)
    ?.closest<HTMLElement>("[data-client]");
  drag.value = { ...current, moving: true, target: below?.dataset.client ?? current.target };
}

function released(): void {
  removeEventListener("pointermove", moved);
  const current = drag.value;
  drag.value = null;
  if (!current?.moving) return;
  dragEnded = Date.now();
  if (current.target !== current.id) clients.move(current.id, current.target);
}

/** Moves a client with Alt and an arrow key, like dragging it. */
function moveWithKeys(event: KeyboardEvent, client: WowClient): void {
  const step = stepOf(event);
  if (!event.altKey || !step) return;
  event.stopPropagation();
  event.preventDefault();
  const list = clients.list.value;
  const neighbour = list[list.indexOf(client) + step];
  if (neighbour) clients.move(client.id, neighbour.id);
}

function choose(client: WowClient): void {
  if (Date.now() - dragEnded < clickIgnoredMs) return;
  overlays.closeMenu();
  clients.select(client.id);
}

function ClientRow({ client }: { client: WowClient }) {
  const isFavorite = config.value?.favoriteClientId === client.id;
  const state = [
    client.id === clients.selectedId.value && "active",
    drag.value?.moving && drag.value.id === client.id && "dragging",
    drag.value?.moving && drag.value.target === client.id && drag.value.id !== client.id && "drag-over",
  ];
  const starTitle = isFavorite
    ? "Default favorite client (click to clear)"
    : "Set as default favorite client";
  return (
    <div
      class={`client-item ${state.filter(Boolean).join(" ")}`}
      data-client={client.id}
      title={`${client.path} (drag to reorder)`}
      onPointerDown={(event) => pressed(event, client)}
      onKeyDown={(event) => moveWithKeys(event, client)}
    >
      <button
        class="client-name"
        aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
        onClick={() => choose(client)}
      >
        <span class={`flavor-dot ${client.flavor}`} />
        <span>{client.name}</span>
      </button>
      <button
        class={`star-btn ${isFavorite ? "starred" : ""}`}
        title={starTitle}
        aria-label={`${starTitle}: ${client.name}`}
        aria-pressed={isFavorite}
        onClick={() => clients.toggleFavorite(client)}
      >
        <StarIcon filled={isFavorite} />
      </button>
    </div>
  );
}

function ClientMenu() {
  const list = clients.list.value;
  return (
    <div class="dropdown-menu client-dropdown-menu">
      <div class="dropdown-header">
        <span>WoW Clients</span>
        <small>drag to reorder</small>
      </div>
      <div class="client-list">
        {list.length === 0 && <p class="client-none">No installs detected</p>}
        {list.map((client) => (
          <ClientRow key={client.id} client={client} />
        ))}
      </div>
      <div class="client-dropdown-footer">
        {list.length > 1 && (
          <MenuAction onClick={openCloneSetup}>
            <ShareIcon /> Clone Setup From...
          </MenuAction>
        )}
        <MenuAction onClick={clients.addFolder}>
          <FolderPlusIcon /> Add WoW Folder...
        </MenuAction>
        <MenuAction onClick={clients.rescan}>
          <RefreshIcon /> Rescan WoW Installs
        </MenuAction>
      </div>
    </div>
  );
}

export function ClientPicker() {
  const client = clients.selected.value;
  const isOpen = overlays.menu.value === "clients";
  return (
    <div class="client-picker-wrap">
      <div class="client-picker-menu" data-menu="clients" onKeyDown={walkWithArrows}>
        <button
          class={`client-picker-btn ${isOpen ? "open" : ""}`}
          title={client ? `${client.name} — ${client.path}` : "Select a WoW client"}
          aria-expanded={isOpen}
          onClick={() => overlays.toggleMenu("clients")}
        >
          {client && <span class={`flavor-dot ${client.flavor}`} />}
          <span class="client-name">{client?.name ?? (clients.isKnown.value && "No WoW Client")}</span>
          <span class="client-picker-chevron">▾</span>
        </button>
        {isOpen && <ClientMenu />}
      </div>
      {client && (
        <button
          class="client-launch-btn"
          title={`Launch ${client.name} via Battle.net`}
          aria-label={`Launch ${client.name} via Battle.net`}
          onClick={clients.launch}
        >
          <PlayIcon />
        </button>
      )}
    </div>
  );
}
