/**
 * The new answer, but parts that did not change are the same objects as before. So the page does not draw them again.
 */
export function keepUnchanged<Value>(before: unknown, fresh: Value): Value {
  if (before === fresh || !isObject(before) || !isObject(fresh)) return fresh;
  if (Array.isArray(before) !== Array.isArray(fresh)) return fresh;
  const parts: Record<string, unknown> = fresh;
  const keys = Object.keys(parts);
  let isSame = keys.length === Object.keys(before).length;
  for (const key of keys) {
    parts[key] = keepUnchanged(before[key], parts[key]);
    isSame &&= parts[key] === before[key] && key in before;
  }
  return isSame ? (before as Value) : fresh;
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;
