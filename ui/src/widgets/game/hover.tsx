import { signal } from "@preact/signals";
import { render, type ComponentChildren, type JSX } from "preact";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { tooltipPosition } from "./tooltip-lines";
import "./game.css";

/** Narrower windows have no room beside the pointer. */
const enoughRoom = 768;

interface Hover {
  left: number;
  top: number;
  draw: () => JSX.Element;
}
const shown = signal<Hover | null>(null);

const margin = 12;

function Floating() {
  const card = useRef<HTMLDivElement>(null);
  const hover = shown.value;
  // How high a card is shows only when it is drawn: the text of a set is longer than most windows have room below.
  useLayoutEffect(() => {
    if (!hover) return;
    const lowest = innerHeight - margin - card.current!.offsetHeight;
    card.current!.style.top = `${Math.max(margin, Math.min(hover.top, lowest))}px`;
  });
  if (!hover) return null;
  return (
    <div ref={card} class="tw-wow-float-portal" style={{ left: `${hover.left}px` }}>
      {hover.draw()}
    </div>
  );
}

/** Lies over every page and dialog, so it is drawn beside them. */
let layer: HTMLElement | undefined;
function prepareLayer(): void {
  if (layer) return;
  layer = document.body.appendChild(document.createElement("div"));
  render(<Floating />, layer);
}

interface HoverableProps {
  /** What floats beside the pointer while it rests here. */
  card: () => JSX.Element;
  onEnter?: () => void;
  className?: string;
  children: ComponentChildren;
}

export function Hoverable({ card, onEnter, className = "", children }: HoverableProps) {
  const mine = useRef<Hover | null>(null);
  const isShown = () => mine.current !== null && shown.value === mine.current;
  const place = ({ clientX, clientY }: MouseEvent) =>
    (shown.value = mine.current = { ...tooltipPosition(clientX, clientY), draw: card });
  const hide = () => {
    if (isShown()) shown.value = null;
  };
  const enter = (event: MouseEvent) => {
    if (innerWidth <= enoughRoom) return;
    prepareLayer();
    place(event);
    onEnter?.();
  };
  // A click may lead to another page, which no pointer leaves, or open a dialog over this one.
  useEffect(() => hide, []);
  return (
    <span
      class={`tw-wow-trigger ${className}`}
      onMouseEnter={enter}
      onMouseMove={(event) => isShown() && place(event)}
      onMouseLeave={hide}
      onClick={hide}
    >
      {children}
    </span>
  );
}
