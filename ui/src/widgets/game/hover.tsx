import { signal } from "@preact/signals";
import { render, type ComponentChildren, type JSX } from "preact";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { tooltipPosition } from "./tooltip-lines";
import "./game.css";

/** In narrower windows there is no room beside the pointer. */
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
  // A card's height is only known after it was drawn. The text of a set may be longer than the space below the pointer.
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

/** Cards must cover every page and dialog, so they are drawn in a layer of their own. */
let layer: HTMLElement | undefined;
function prepareLayer(): void {
  if (layer) return;
  layer = document.body.appendChild(document.createElement("div"));
  render(<Floating />, layer);
}

interface HoverableProps {
  /** Drawn beside the pointer while it rests on the children. */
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
  // After a click that opens another page, the browser sends no leave event. So the card is hidden when this element
  // goes.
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
