import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

type Sample = Record<string, unknown>;

/** Returns a valid document for tests, with all of the schema's fields or only the required ones. */
export const sampleDocument = (schema: CollectionSchema, fields: "all" | "required" = "all"): Sample =>
  sampleObject(schema, fields);

/** One for each kind of pattern that the schemas use. */
const PATTERNED_TEXTS = [
  "A1",
  "a1",
  "08:30",
  "0123456789",
  "0123456789012",
  "M 0 0 L 1 1 Z",
  "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA",
];

function sampleObject({ properties = {}, required = [] }: Pick<Fragment, "properties" | "required">, fields: string) {
  const wanted = Object.entries(properties).filter(([name]) => fields === "all" || required.includes(name));
  return Object.fromEntries(wanted.map(([name, fragment]) => [name, sampleValue(fragment, fields)]));
}

export function sampleValue(fragment: Fragment, fields: string): unknown {
  if (fragment.enum) return fragment.enum[0];
  if (fragment.type === "string") return sampleText(fragment);
  if (fragment.type === "boolean") return true;
  if (fragment.type === "object") return sampleObject(fragment, fields);
  if (fragment.type === "array") {
    const { items = { type: "object" }, minItems = 0 } = fragment;
    return Array.from({ length: Math.max(1, minItems) }, () => sampleValue(items, fields));
  }
  return Math.max(fragment.minimum ?? 0, Math.min(1, fragment.maximum ?? 1));
}

function sampleText({ format, pattern, minLength = 1, maxLength = Infinity }: Fragment): string {
  if (format) return format === "date" ? "2026-03-21" : "2026-03-21T08:30:00.000Z";
  const candidates = pattern === undefined ? ["x"] : PATTERNED_TEXTS;
  const text = candidates
    .flatMap((candidate) => [candidate, candidate.repeat(minLength).slice(0, minLength)])
    .find((one) => one.length >= minLength && one.length <= maxLength && new RegExp(pattern ?? "", "u").test(one));
  if (text === undefined) throw new Error(`No sample text matches ${pattern}: add one to PATTERNED_TEXTS.`);
  return text;
}
