import { useSignal } from "@preact/signals";
import { useEffect, useMemo, useRef } from "preact/hooks";
import type { CodexSearchResult } from "../../bridge/codex";
import { afterPause } from "../../state/answer";
import { findItems } from "../../state/codex/search";
import { qualityColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import { walkWithArrows } from "../../widgets/menu";
import { useAnswer } from "../../widgets/use-answer";

interface ItemPickerProps {
  label?: string;
  placeholder?: string;
  onPick: (item: CodexSearchResult) => void;
}

const typingPauseMs = 180;
const leastLetters = 2;

/** A field that finds items by name. */
export function CodexItemPicker({
  label = "Search Codex item",
  placeholder = "Search Codex item…",
  onPick,
}: ItemPickerProps) {
  const text = useSignal("");
  const isOpen = useSignal(false);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const wanted = text.value.trim();
  const isSearched = isOpen.value && wanted.length >= leastLetters;
  const whenTyped = useMemo(afterPause, []);
  useEffect(() => whenTyped.stop, []);
  const found = useAnswer<CodexSearchResult[]>(
    [],
    async () => {
      whenTyped.stop();
      if (!isSearched) return [];
      return whenTyped.ask(typingPauseMs, () => findItems(wanted).catch(() => []));
    },
    [isSearched, wanted],
  );
  useEffect(() => {
    const closeOutside = (event: Event) => {
      if (!box.current?.contains(event.target as Node)) isOpen.value = false;
    };
    addEventListener("pointerdown", closeOutside);
    return () => removeEventListener("pointerdown", closeOutside);
  }, []);
  const press = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
    if (event.key !== "Escape") return walkWithArrows(event);
    event.stopPropagation();
    isOpen.value = false;
  };
  const pick = (item: CodexSearchResult) => {
    text.value = "";
    isOpen.value = false;
    found.forget();
    onPick(item);
    field.current!.focus(); // ready for the next item
  };
  return (
    <div ref={box} class="codex-picker" onKeyDown={press}>
      <input
        ref={field}
        type="text"
        role="combobox"
        aria-expanded={found.value.length > 0}
        aria-label={label}
        placeholder={placeholder}
        value={text}
        onFocus={() => (isOpen.value = true)}
        onInput={(event) => {
          isOpen.value = true;
          text.value = event.currentTarget.value;
        }}
      />
      {isSearched && found.value.length > 0 && (
        <div class="codex-picked" role="listbox" aria-label="Codex item matches">
          {found.value.map((item) => (
            <button key={item.id} class="codex-row-link" role="option" onClick={() => pick(item)}>
              <GameIcon icon={item.icon} quality={item.quality} size={26} />
              <b style={{ color: qualityColor(item.quality) }}>{item.name}</b>
              <small>
                {[item.level > 0 && `ilvl ${item.level}`, item.subtitle].filter(Boolean).join(" · ")}
              </small>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
