/**
 * The fresh answer, with every part that says the same as before taken from the one before. What shows such a part is
 * not drawn again.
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
