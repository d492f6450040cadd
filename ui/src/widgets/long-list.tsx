import { useSignal } from "@preact/signals";
import type { JSX } from "preact";
import { useEffect, useRef } from "preact/hooks";

const firstScreen = 16;
/** Rows so many pixels below the window are removed when scrolling stops. */
const farBelow = 2400;

interface LongListProps<Row> {
  rows: readonly Row[];
  /** Says what the rows are, such as the search text. If it changes, the list starts at its top again. */
  wanted: string;
  /** The approximate height of a row, including the space after it. */
  rowHeight: number;
  class: string;
  /** At least so many rows are drawn, for example because the page wants to scroll to one of them. */
  reach?: number;
  children: (row: Row) => JSX.Element;
}

/**
 * Draws the visible rows and some more. Other rows are added when the player scrolls towards them, and removed when
 * they are far below. The web view needs several frames to show or hide hundreds of rows, and each letter typed into a
 * filter may cause that.
 */
export function LongList<Row>({
  rows,
  wanted,
  rowHeight,
  reach = 0,
  children,
  ...props
}: LongListProps<Row>) {
  const reached = useSignal({ wanted, count: firstScreen });
  const count = Math.max(reach, reached.value.wanted === wanted ? reached.value.count : firstScreen);
  const waiting = Math.max(0, rows.length - count);
  const list = useRef<HTMLUListElement>(null);
  const page = () => list.current!.closest(".stage-content")!;
  useEffect(() => void (page().scrollTop = 0), [wanted]);
  useEffect(() => {
    if (waiting === 0) return;
    const follow = ([end]: IntersectionObserverEntry[]) => {
      if (end?.isIntersecting) reached.value = { wanted, count: count + firstScreen };
    };
    const observer = new IntersectionObserver(follow, { root: page(), rootMargin: "600px" });
    observer.observe(list.current!.lastElementChild!);
    return () => observer.disconnect();
  }, [wanted, count, waiting > 0]);
  useEffect(() => {
    let resting: ReturnType<typeof setTimeout>;
    const letGo = () => {
      const end = page().getBoundingClientRect().bottom + farBelow;
      const needed = [...list.current!.children].findIndex((row) => row.getBoundingClientRect().top > end);
      if (needed >= firstScreen && needed < count) reached.value = { wanted, count: needed };
    };
    const wait = () => {
      clearTimeout(resting);
      resting = setTimeout(letGo, 150);
    };
    const scrolled = page();
    scrolled.addEventListener("scroll", wait, { passive: true });
    return () => {
      clearTimeout(resting);
      scrolled.removeEventListener("scroll", wait);
    };
  }, [wanted, count]);
  return (
    <ul ref={list} class={props.class}>
      {rows.slice(0, count).map(children)}
      {waiting > 0 && <li aria-hidden="true" style={{ height: `${waiting * rowHeight}px` }} />}
    </ul>
  );
}
