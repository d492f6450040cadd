import type { Signal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import type { Draft } from "../state/drafts";
import { SearchIcon } from "./icons";

/** A label above its control. */
export function Field({ label, children }: { label: ComponentChildren; children: ComponentChildren }) {
  return (
    <label class="field">
      <span>{label}</span>
      {children}
    </label>
  );
}

/** Connects an input or a textarea with a field of a draft. */
export const typedInto = <Key extends string>(draft: Draft<Record<Key, string>>, key: Key) => ({
  value: draft.fields[key],
  readOnly: draft.isSending,
  onInput: (event: { currentTarget: HTMLInputElement | HTMLTextAreaElement }) =>
    draft.write({ [key]: event.currentTarget.value } as Record<Key, string>),
});

interface CheckRowProps {
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
  children: ComponentChildren;
}

export function CheckRow({ checked, disabled, onChange, children }: CheckRowProps) {
  return (
    <label class="checkbox-row">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.currentTarget.checked)}
      />
      <span>{children}</span>
    </label>
  );
}

interface ChoiceProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly (readonly [value: Value, label: string])[];
  onChange: (value: Value) => void;
}

export function Choice<Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) {
  return (
    <Field label={label}>
      <select value={value} onChange={(event) => onChange(event.currentTarget.value as Value)}>
        {options.map(([option, name]) => (
          <option key={option} value={option}>
            {name}
          </option>
        ))}
      </select>
    </Field>
  );
}

interface NumberInputProps {
  /** The value at the start. Later changes of it are ignored, so that they do not disturb the player's typing. */
  value: number;
  step: number;
  onChange: (value: number) => void;
}

/** Calls `onChange` for complete numbers only. The player can type on after "2." or "-". */
export const NumberInput = ({ value, step, onChange }: NumberInputProps) => (
  <input
    type="number"
    step={step}
    defaultValue={`${value}`}
    onInput={({ currentTarget: { value: text, validity } }) => {
      if (!validity.badInput) onChange(Number(text));
    }}
  />
);

/** Whether the player last used the keyboard, not the mouse. */
let usesKeys = false;
addEventListener("keydown", () => (usesKeys = true), true);
addEventListener("pointerdown", () => (usesKeys = false), true);

interface SearchInputProps {
  text: Signal<string>;
  label: string;
  placeholder: string;
  clearTitle: string;
  /** A filter that belongs to the search. The clear button clears it together with the text. */
  filter?: Signal<string>;
  /** What is shown in place of the button that clears the field. */
  status?: string | false;
  /** Takes the keyboard focus when the field appears, except if the player is moving through tabs with the keyboard. */
  isFocused?: boolean;
  /** Called when the player presses Enter. */
  onSubmit?: () => void;
}

export function SearchInput(props: SearchInputProps) {
  const { text, label, placeholder, clearTitle, filter, status, isFocused, onSubmit } = props;
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const isOnTabs = usesKeys && document.activeElement?.closest("[role=tablist]");
    if (isFocused && !isOnTabs) input.current!.focus();
  }, []);
  const clear = () => {
    text.value = "";
    if (filter) filter.value = "";
    input.current?.focus();
  };
  const submit = (event: Event) => {
    event.preventDefault();
    onSubmit?.();
  };
  return (
    <form class="search-input-box" role="search" onSubmit={submit}>
      <SearchIcon />
      <input
        ref={input}
        type="text"
        aria-label={label}
        placeholder={placeholder}
        value={text}
        onInput={(event) => (text.value = event.currentTarget.value)}
      />
      {status && <span class="search-status">{status}</span>}
      {!status && (text.value || filter?.value) && (
        <button type="button" class="search-clear" title={clearTitle} aria-label={clearTitle} onClick={clear}>
          ✕
        </button>
      )}
    </form>
  );
}
