/**
 * The control under the pointer and its meaning, by which another click on it is recognised. Numbers are left out,
 * since a click may change a count.
 */
function controlAt(event: MouseEvent): { control: Element; meaning: string } {
  const target = event.target as Element;
  const control = target.closest("button, a, label, select") ?? target;
  const marks = ["aria-label", "aria-expanded"].map((name) => control.getAttribute(name));
  return { control, meaning: [...marks, control.textContent].join().replace(/\d+/g, "") };
}

let first: ReturnType<typeof controlAt> | undefined;

/**
 * The second click of a double click only counts if it hits the same thing as the first. If a dialog, a question or
 * another row has appeared under the pointer meanwhile, the player did not mean it.
 */
export function dropStraySecondClick(event: MouseEvent): void {
  const now = controlAt(event);
  if (event.type === "mousedown" && event.detail < 2) first = now;
  if (event.detail < 2 || !first || (first.control === now.control && first.meaning === now.meaning)) return;
  event.stopPropagation();
  event.preventDefault();
}
