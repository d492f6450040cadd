/** The control that the pointer is on, and what a click on it would mean. What it counts may change with each click. */
function controlAt(event: MouseEvent): { control: Element; meaning: string } {
  const target = event.target as Element;
  const control = target.closest("button, a, label, select") ?? target;
  const marks = ["aria-label", "aria-expanded"].map((name) => control.getAttribute(name));
  return { control, meaning: [...marks, control.textContent].join().replace(/\d+/g, "") };
}

let first: ReturnType<typeof controlAt> | undefined;

/**
 * The second half of a double click may only press what the first half pressed. A dialog, a question or another row
 * that has come under the pointer meanwhile was not meant.
 */
export function dropStraySecondClick(event: MouseEvent): void {
  const now = controlAt(event);
  if (event.type === "mousedown" && event.detail < 2) first = now;
  if (event.detail < 2 || !first || (first.control === now.control && first.meaning === now.meaning)) return;
  event.stopPropagation();
  event.preventDefault();
}
