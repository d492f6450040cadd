import type { ComponentChildren, CSSProperties } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

interface Tab<Id extends string> {
  id: Id;
  label: string;
  /** Drawn after the label, such as the number of entries. */
  count?: ComponentChildren;
}

export interface TabsProps<Id extends string> {
  label: string;
  tabs: readonly Tab<Id>[];
  active: Id;
  onChoose: (id: Id) => void;
}

const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };
const ends: Record<string, number> = { Home: 0, End: -1 };

/** The tabs that have the keyboard focus. They keep it, even if each tab opens another page. */
let walked = "";

/**
 * A row of tabs. `look` is the class of a tab, and the row has its plural. The arrow keys, Home and End choose a tab.
 */
export function Tabs<Id extends string>({
  look,
  label,
  tabs,
  active,
  onChoose,
}: TabsProps<Id> & { look: string }) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (walked === label) list.current!.querySelector<HTMLElement>("[aria-selected=true]")?.focus();
    walked = "";
  }, [active]);
  const choose = (id: Id, isByKey: boolean) => {
    if (isByKey) walked = label;
    onChoose(id);
  };
  const walk = (event: KeyboardEvent) => {
    const index = tabs.findIndex(({ id }) => id === active);
    const next = steps[event.key] ? (index + steps[event.key]!) % tabs.length : ends[event.key];
    if (next === undefined) return;
    event.preventDefault();
    choose(tabs.at(next)!.id, true);
  };
  return (
    <div ref={list} class={`${look}s`} role="tablist" aria-label={label} onKeyDown={walk}>
      {tabs.map(({ id, label: name, count }) => (
        <button
          key={id}
          class={`${look} ${id === active ? "active" : ""}`}
          role="tab"
          aria-selected={id === active}
          tabIndex={id === active ? 0 : -1}
          onClick={({ detail }) => choose(id, detail === 0)}
        >
          {name}
          {count}
        </button>
      ))}
    </div>
  );
}

interface Extent {
  top: number;
  bottom: number;
}

/** How far the page must scroll to show what a tab opened: all of it, or at least enough to fill half of the window. */
export function distanceTo(opened: Extent, room: Extent): number {
  const isInSight =
    opened.top >= room.top && (opened.bottom <= room.bottom || opened.top <= (room.top + room.bottom) / 2);
  return isInSight ? 0 : opened.top - room.top;
}

function showBelow(tabs: HTMLElement) {
  const page = tabs.closest(".stage-content")!;
  const { top, bottom } = page.getBoundingClientRect();
  const opened = tabs.nextElementSibling!.getBoundingClientRect();
  page.scrollTop += distanceTo(opened, { top: top + tabs.offsetHeight, bottom });
}

/**
 * Tells the page how high its tabs are and how much room is left below them, for whatever else stays in sight while the
 * player scrolls.
 */
function measureRoom(tabs: HTMLElement): () => void {
  const page = tabs.closest<HTMLElement>(".stage-content")!;
  const watcher = new ResizeObserver(() => {
    page.style.setProperty("--tabs-height", `${tabs.offsetHeight}px`);
    page.style.setProperty("--room-below-tabs", `${page.clientHeight - tabs.offsetHeight}px`);
  });
  for (const one of [page, tabs]) watcher.observe(one);
  return () => watcher.disconnect();
}

/**
 * Tabs in the middle of a page. They stay in sight while the player scrolls, with what stands beside them. After a click,
 * the page scrolls so that the opened part below them is visible.
 */
export function PageTabs<Id extends string>({
  style,
  children,
  ...props
}: TabsProps<Id> & { look: string; style?: CSSProperties; children?: ComponentChildren }) {
  const { active, onChoose } = props;
  const tabs = useRef<HTMLDivElement>(null);
  const shown = useRef(active);
  useLayoutEffect(() => {
    if (shown.current !== active) showBelow(tabs.current!);
    shown.current = active;
  }, [active]);
  useLayoutEffect(() => measureRoom(tabs.current!), []);
  const choose = (id: Id) => (id === active ? showBelow(tabs.current!) : onChoose(id));
  return (
    <div ref={tabs} class="page-tabs" style={style}>
      <Tabs {...props} onChoose={choose} />
      {children}
    </div>
  );
}
