/**
 * The next value, in which everything equal to the previous one is the previous object. Lists keep the rows that didn't
 * change, so that a screen draws only the others.
 */
export function keepUnchanged<T>(previous: unknown, next: T): T {
  if (Object.is(previous, next)) return next;
  if (Array.isArray(next)) return Array.isArray(previous) ? keepItems(previous, next) : next;
  if (!isRecord(previous) || !isRecord(next)) return next;
  const names = Object.keys(next);
  let isSame = names.length === Object.keys(previous).length;
  const kept: Record<string, unknown> = {};
  for (const name of names) {
    kept[name] = keepUnchanged(previous[name], next[name]);
    isSame &&= Object.hasOwn(previous, name) && Object.is(kept[name], previous[name]);
  }
  if (isSame) return previous as T;
  // A document is kept or replaced as a whole, so that every reader of it has the same one.
  return "id" in next ? next : (kept as T);
}

function keepItems<T>(previous: readonly unknown[], next: T & readonly unknown[]): T {
  // A new row at the top moves all others.
  const byId = new Map(previous.flatMap((item) => (isRecord(item) && "id" in item ? [[item["id"], item]] : [])));
  const kept = next.map((item, at) =>
    keepUnchanged(isRecord(item) && "id" in item ? byId.get(item["id"]) : previous[at], item),
  );
  const isSame = kept.length === previous.length && kept.every((item, at) => Object.is(item, previous[at]));
  return (isSame ? previous : kept) as T;
}

/** Of anything but plain objects nothing can be said. */
const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;
