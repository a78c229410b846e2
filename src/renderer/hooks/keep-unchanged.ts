/**
 * Returns `next`, reusing every part of `previous` that is deeply equal. Unchanged rows keep their reference, so React
 * renders only the rows that changed.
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
  // A document is reused or replaced as a whole, so that all its readers share one object.
  return "id" in next ? next : (kept as T);
}

function keepItems<T>(previous: readonly unknown[], next: T & readonly unknown[]): T {
  // Rows are matched by id, because an inserted row shifts the positions of the others.
  const byId = new Map(previous.flatMap((item) => (isRecord(item) && "id" in item ? [[item["id"], item]] : [])));
  const kept = next.map((item, at) =>
    keepUnchanged(isRecord(item) && "id" in item ? byId.get(item["id"]) : previous[at], item),
  );
  const isSame = kept.length === previous.length && kept.every((item, at) => Object.is(item, previous[at]));
  return (isSame ? previous : kept) as T;
}

/** Only plain objects are compared by content. */
const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;
