import { signal } from "@preact/signals";
import { render } from "preact";
import { expect, test } from "vitest";
import { dropStraySecondClick } from "../src/shell/double-click";
import { isShortcut } from "../src/shell/shortcut";
import { Boundary } from "../src/widgets/boundary";
import { lazy } from "../src/widgets/lazy";
import { walkWithArrows } from "../src/widgets/menu";
import { Tabs, distanceTo } from "../src/widgets/tabs";
import { settled } from "./interface";

function draw(content: preact.ComponentChild): HTMLElement {
  const page = document.body.appendChild(document.createElement("div"));
  render(content, page);
  return page;
}

test("arrow keys go round the tabs, and the keyboard stays on the chosen one", async () => {
  const active = signal("a");
  const tabs = ["a", "b", "c"].map((id) => ({ id, label: id }));
  const Page = () => (
    <Tabs
      key={active.value}
      look="tab"
      label="Letters"
      tabs={tabs}
      active={active.value}
      onChoose={(id) => (active.value = id)}
    />
  );
  draw(<Page />);
  const chosen: string[] = [];
  document.querySelector<HTMLElement>("[aria-selected=true]")!.focus();
  for (const key of ["ArrowLeft", "ArrowRight", "ArrowRight", "End", "Home", "x"]) {
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    await settled();
    chosen.push(document.activeElement!.textContent!);
  }
  expect(chosen).toEqual(["c", "a", "b", "c", "a", "a"]);
});

test("a shortcut is the letter, or its key where the keyboard has no Latin letters", () => {
  const cases: [key: string, code: string, isMeant: boolean][] = [
    ["k", "KeyK", true],
    ["K", "KeyK", true],
    ["л", "KeyK", true], // Russian
    ["κ", "KeyK", true], // Greek
    ["k", "KeyV", true], // on a Dvorak keyboard, the letter is on another key
    ["t", "KeyK", false],
    ["л", "KeyG", false],
  ];
  for (const [key, code, isMeant] of cases) {
    expect(isShortcut(new KeyboardEvent("keydown", { key, code, ctrlKey: true }), "k")).toBe(isMeant);
    expect(isShortcut(new KeyboardEvent("keydown", { key, code }), "k")).toBe(false);
  }
});

test("a page scrolls to what was opened below its tabs, unless enough of it is in sight", () => {
  const room = { top: 100, bottom: 700 };
  const cases = [
    { opened: { top: 650, bottom: 2000 }, way: 550 },
    { opened: { top: 650, bottom: 690 }, way: 0 }, // the opened part fits, so all of it is shown
    { opened: { top: 400, bottom: 2000 }, way: 0 }, // the opened part is long, so it fills half of the window
    { opened: { top: -300, bottom: 600 }, way: -400 }, // the end of the part that was open before
  ];
  for (const { opened, way } of cases) expect(distanceTo(opened, room)).toBe(way);
});

test("what cannot be drawn leaves the rest alone, and is tried again with the next answer", async () => {
  const answer = signal<{ score: number | null }>({ score: null });
  const Score = () => <b>{answer.value.score!.toFixed(1)}</b>;
  const Page = () => (
    <main>
      <Boundary of={answer.value}>
        <Score />
      </Boundary>
      <i>and more</i>
    </main>
  );
  const page = draw(<Page />);
  await settled();
  expect(page.textContent).toBe("The server's answer makes no sense.and more");
  answer.value = { score: 97 };
  await settled();
  await settled();
  expect(page.textContent).toBe("97.0and more");
  render(null, page);
  expect(page.textContent).toBe("");
});

test("arrow keys go from entry to entry of a menu, past what stands beside one", () => {
  const page = draw(
    <div onKeyDown={walkWithArrows}>
      <button>Open</button>
      <button class="dropdown-item">Era</button>
      <button class="dropdown-item">Retail</button>
      <button aria-pressed={false}>Favorite</button>
      <button disabled>Gone</button>
      <button class="dropdown-item">Classic</button>
      <button>Remove</button>
    </div>,
  );
  const reached = (start: number, ...keys: string[]) => {
    page.querySelectorAll("button")[start]!.focus();
    return keys.map((key) => {
      document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
      return document.activeElement!.textContent;
    });
  };
  expect(reached(0, "ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown", "ArrowUp")).toEqual([
    "Era",
    "Retail",
    "Classic",
    "Open",
    "Classic",
  ]);
  expect(reached(3, "ArrowDown", "ArrowUp")).toEqual(["Classic", "Retail"]);
});

test("a view in a chunk is fetched once, and after a failure again when it is shown again", async () => {
  let fetched = 0;
  const Codex = lazy("Codex", async () => {
    if (++fetched === 1) throw "The disk is gone.";
    return () => <b>Here</b>;
  });
  const texts: string[] = [];
  for (const _ of [1, 2, 3]) {
    const page = draw(<Codex />);
    texts.push(page.textContent!);
    await settled();
    texts.push(page.textContent!);
    render(null, page);
  }
  expect(texts).toEqual(["Loading Codex…", "The disk is gone.", "The disk is gone.", "Here", "Here", "Here"]);
  expect(fetched).toBe(2);
});

test("the second half of a double click presses what the first half pressed, even where it counts", () => {
  const button = document.body.appendChild(document.createElement("button"));
  const isPressed = (label: string, type: string, detail: number) => {
    button.setAttribute("aria-label", label);
    const event = new MouseEvent(type, { detail, bubbles: true, cancelable: true });
    button.addEventListener(type, dropStraySecondClick as (event: Event) => void, { once: true });
    return button.dispatchEvent(event);
  };
  expect(isPressed("Cruelty, rank 0 of 5", "mousedown", 1)).toBe(true);
  expect(isPressed("Cruelty, rank 1 of 5", "click", 2)).toBe(true);
  expect(isPressed("Delete everything", "click", 3)).toBe(false);
  button.remove();
});
