import { render } from "preact";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PointOrderEntry, TreeAllocation } from "../src/bridge/armory";
import { TalentWindow } from "../src/pages/armory/talents/window";
import { normalizeTalents } from "../src/state/armory/talents";
import { presetsOf, treesOf } from "../src/state/armory/trees";

const place = document.body.appendChild(document.createElement("div"));
let trees: TreeAllocation[];
let order: PointOrderEntry[];

function draw(maxPoints = 51): void {
  const onChange = (nextTrees: TreeAllocation[], nextOrder: PointOrderEntry[]) => {
    [trees, order] = [nextTrees, nextOrder];
    draw(maxPoints);
  };
  render(
    <TalentWindow
      system="class"
      frameTitle="Warrior Talents"
      frameSubtitle=""
      accentColor="#fff"
      treeDefs={treesOf("classic_era", "Warrior")}
      presets={presetsOf("classic_era", "Warrior")}
      firstPointLevel={10}
      maxPoints={maxPoints}
      allocations={trees}
      order={order}
      onChange={onChange}
    />,
    place,
  );
}

const icon = (name: string) => place.querySelector<HTMLElement>(`[aria-label^="${name}"]`)!;
const press = (element: HTMLElement, pointerType: string) =>
  act(() => {
    element.dispatchEvent(Object.assign(new Event("pointerdown", { bubbles: true }), { pointerType }));
    element.click();
  });
const button = (text: string) =>
  [...place.querySelectorAll("button")].find(({ textContent }) => textContent === text);

beforeEach(() => {
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
  trees = normalizeTalents("era", "Warrior").trees;
  order = [];
  act(() => draw());
});
afterEach(() => render(null, place));

test("a finger looks at a talent first, a mouse learns it at once", async () => {
  await press(icon("Deflection"), "touch");
  expect(place.querySelector(".talent-tooltip")!.textContent).toContain("Increases your Parry chance by 1%.");
  expect(order).toEqual([]);
  await press(icon("Deflection"), "touch");
  await press(icon("Improved Rend"), "mouse");
  expect(order.map(({ key }) => key)).toEqual(["0:1", "0:2"]);
  await press(icon("Mortal Strike"), "mouse");
  expect(order, "the last row is closed").toHaveLength(2);
  await press(button("↶ Undo")!, "mouse");
  expect(order.map(({ key }) => key)).toEqual(["0:1"]);
});

test("an earlier level is only looked at, until a talent is pressed", async () => {
  for (let points = 0; points < 3; points++) await press(icon("Deflection"), "mouse");
  const range = place.querySelector<HTMLInputElement>("input[type=range]")!;
  range.value = "1";
  await act(() => void range.dispatchEvent(new Event("input", { bubbles: true })));
  expect(icon("Deflection").getAttribute("aria-label")).toBe("Deflection, rank 1 of 5");
  await press(icon("Deflection"), "mouse");
  expect(icon("Deflection").getAttribute("aria-label")).toBe("Deflection, rank 4 of 5");
});

test("the pointer changes two talents and what explains them, not the tree", async () => {
  const enter = (name: string) =>
    act(
      () => void icon(name).dispatchEvent(Object.assign(new Event("pointerenter"), { pointerType: "mouse" })),
    );
  await enter("Deflection");
  const changed = new Set<Element>();
  const watcher = new MutationObserver((changes) =>
    changes.forEach(({ target }) => changed.add(target as Element)),
  );
  watcher.observe(place.querySelector(".talent-grid")!, { subtree: true, attributes: true, childList: true });
  await enter("Improved Rend");
  await Promise.resolve();
  watcher.disconnect();
  expect([...changed].map((talent) => talent.textContent)).toEqual(["0/5", "0/3"]);
});
