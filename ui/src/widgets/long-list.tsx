import { useSignal } from "@preact/signals";
import type { JSX } from "preact";
import { useEffect, useRef } from "preact/hooks";

const firstScreen = 16;
/** Rows so far below the window are let go when the scrolling rests, in pixels. */
const farBelow = 2400;

interface LongListProps<Row> {
  rows: readonly Row[];
  /** What the rows answer to. A list for something else begins at its top. */
  wanted: string;
  /** About how high a row is, with the space to the next one. */
  rowHeight: number;
  class: string;
  /** So many rows are drawn at least, as when the page scrolls to one of them. */
  reach?: number;
  children: (row: Row) => JSX.Element;
}

/**
 * Draws the rows that can be seen and some more; the others follow when the user scrolls towards them, and go when they
 * are far below. The web view needs several frames to show or hide hundreds of rows, and each letter typed into a filter
 * may do that.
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
    const follow = ([place]: IntersectionObserverEntry[]) => {
      if (place?.isIntersecting) reached.value = { wanted, count: count + firstScreen };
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
