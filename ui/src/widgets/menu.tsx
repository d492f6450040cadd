import type { ComponentChildren } from "preact";
import * as overlays from "../state/overlays";
import { CheckIcon } from "./icons";

/** The direction of an arrow key in a list: 1 is down, -1 is up, 0 is any other key. */
export const stepOf = ({ key }: KeyboardEvent): number =>
  key === "ArrowDown" ? 1 : key === "ArrowUp" ? -1 : 0;

/** Up and Down move through the entries of a list. Switches and buttons beside an entry are reached with Tab. */
export function walkWithArrows(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
  const step = stepOf(event);
  if (!step) return;
  event.preventDefault();
  const buttons = [
    ...event.currentTarget.querySelectorAll<HTMLButtonElement>(
      "button:not(:disabled, [aria-pressed], .dropdown-item + :not(.dropdown-item)), button:focus",
    ),
  ];
  const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
  buttons.at((current + step) % buttons.length)?.focus();
}

interface MenuProps {
  name: string;
  title: string;
  /** Whether the button looks pressed, because the menu is open or something in it is switched on. */
  active?: boolean;
  class?: string;
  button: ComponentChildren;
  children: ComponentChildren;
}

/** A button that opens a menu. Escape or a press elsewhere closes it. */
export function Menu({ name, title, active, button, children, ...props }: MenuProps) {
  const isOpen = overlays.menu.value === name;
  return (
    <div class="dropdown-anchor" data-menu={name} onKeyDown={walkWithArrows}>
      <button
        class={`${props.class ?? ""} ${active || isOpen ? "active" : ""}`}
        title={title}
        aria-label={title}
        aria-expanded={isOpen}
        onClick={() => overlays.toggleMenu(name)}
      >
        {button}
      </button>
      {isOpen && <div class="dropdown-menu">{children}</div>}
    </div>
  );
}

interface IconMenuProps {
  name: string;
  title: string;
  icon: ComponentChildren;
  /** How many things in the menu are switched on. */
  count: number;
  children: ComponentChildren;
}

export function IconMenu({ icon, count, ...props }: IconMenuProps) {
  const button = (
    <>
      {icon}
      {count > 0 && <span class="icon-count">({count})</span>}
    </>
  );
  return <Menu class="icon-btn" active={count > 0} button={button} {...props} />;
}

export function MenuHeader({
  title,
  clear,
  onClear,
}: {
  title: string;
  clear?: string | false;
  onClear: () => void;
}) {
  return (
    <div class="dropdown-header">
      <span>{title}</span>
      {clear && (
        <button class="dropdown-clear" onClick={onClear}>
          {clear}
        </button>
      )}
    </div>
  );
}

interface ChoiceProps {
  chosen: boolean;
  radio?: boolean;
  onClick: () => void;
  children: ComponentChildren;
}

export function MenuChoice({ chosen, radio, onClick, children }: ChoiceProps) {
  return (
    <button
      class={`dropdown-item ${chosen ? "selected" : ""}`}
      role={radio ? "radio" : "checkbox"}
      aria-checked={chosen}
      onClick={onClick}
    >
      <span class={`dropdown-check ${radio ? "radio" : ""}`}>{chosen && <CheckIcon />}</span>
      {children}
    </button>
  );
}

/** A menu entry that does one thing and closes the menu. */
export function MenuAction({ onClick, children }: { onClick: () => void; children: ComponentChildren }) {
  const run = () => {
    overlays.closeMenu();
    onClick();
  };
  return (
    <button class="dropdown-item" onClick={run}>
      {children}
    </button>
  );
}
