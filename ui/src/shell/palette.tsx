import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import * as overlays from "../state/overlays";
import * as palette from "../state/palette";
import { SearchIcon } from "../widgets/icons";

const isMac = /Mac|iPhone|iPad/.test(`${navigator.platform} ${navigator.userAgent}`);

const keys: Record<string, () => void> = {
  ArrowDown: () => palette.moveSelection(1),
  ArrowUp: () => palette.moveSelection(-1),
  Enter: () => palette.run(),
};

function Entry({ command, index }: { command: palette.PaletteCommand; index: number }) {
  const isSelected = palette.selectedIndex.value === index;
  return (
    <button
      id={`palette-${index}`}
      class={`palette-item ${isSelected ? "active" : ""}`}
      role="option"
      aria-selected={isSelected && palette.isAtEntry.value}
      tabIndex={-1}
      // The web view also sends a move event if the list scrolls below a pointer that does not move.
      onMouseMove={({ movementX, movementY }) => (movementX || movementY) && palette.select(index)}
      onClick={() => palette.run(command)}
    >
      <span class="palette-item-left">
        {command.flavorDot && <span class={`flavor-dot ${command.flavorDot}`} />}
        <span class="palette-item-title">{command.label}</span>
      </span>
      <span class="palette-item-group">{command.group}</span>
    </button>
  );
}

export function CommandPalette() {
  const input = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const index = palette.selectedIndex.value;
  // The focus must be set before the first frame, or the first letters after Ctrl+K are lost.
  useLayoutEffect(() => input.current?.focus(), []);
  const first = palette.firstDrawn.value;
  useEffect(() => list.current?.children[index - first]?.scrollIntoView({ block: "nearest" }), [index]);

  const onKeyDown = (event: KeyboardEvent) => {
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
  const close = (event: MouseEvent) => event.target === event.currentTarget && overlays.close("palette");
  return (
    <div class="palette-backdrop" onMouseDown={close}>
      <div class="palette-modal" role="dialog" aria-modal aria-label="Command palette">
        <div class="palette-input-row">
          <SearchIcon />
          <input
            ref={input}
            role="combobox"
            aria-expanded
            aria-controls="palette-list"
            aria-activedescendant={palette.isAtEntry.value ? `palette-${index}` : undefined}
            aria-label="Command"
            placeholder="Type a command, WoW client, or addon name..."
            value={palette.query.value}
            onInput={(event) => palette.setQuery(event.currentTarget.value)}
            onKeyDown={onKeyDown}
          />
          <span class="kbd-hint">ESC</span>
        </div>
        <div ref={list} id="palette-list" class="palette-list" role="listbox" aria-label="Commands">
          {palette.drawn.value.map((command, place) => (
            <Entry key={command.id} command={command} index={first + place} />
          ))}
        </div>
        <footer class="palette-footer">
          <span>↑↓ Navigate • ↵ Run</span>
          <span>{isMac ? "⌘K" : "Ctrl+K"} to toggle</span>
        </footer>
      </div>
    </div>
  );
}
