import { sampleDocument, sampleValue } from "#shared/registry/testing/sample-document.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

/** Documents that the schema allows. In each, one field is at a limit, has another of its values, or is missing. */
export const documentsAtLimits = (schema: CollectionSchema) =>
  objectsAtLimits(schema, sampleDocument(schema)) as Generator<Record<string, unknown>>;

function* valuesAtLimits(fragment: Fragment): Generator {
  if (fragment.enum) yield* fragment.enum;
  else if (fragment.type === "string") yield* textsAtLimits(fragment);
  else if (fragment.type === "boolean") yield* [false, true];
  else if (fragment.type === "object") yield* objectsAtLimits(fragment, sampleValue(fragment, "all") as object);
  else if (fragment.type === "array") yield* listsAtLimits(fragment);
  else {
    yield* [fragment.minimum, fragment.maximum].filter((limit) => limit !== undefined);
    if (fragment.type === "number") yield (fragment.minimum ?? 0) + (fragment.multipleOf ?? 0.5);
  }
}

const PRINTABLE = Array.from({ length: 95 }, (_, index) => String.fromCodePoint(32 + index));

/** The shortest texts, and as many of the longest as it takes to hold every printable character that is allowed. */
function textsAtLimits(fragment: Fragment): readonly string[] {
  const sample = sampleValue(fragment, "all") as string;
  const { format, pattern = "", minLength = 0, maxLength = PRINTABLE.length } = fragment;
  if (format) return [sample];
  const isAllowed = (text: string) => text.length >= minLength && new RegExp(pattern, "u").test(text);
  const characters = PRINTABLE.filter((one) => isAllowed(one.repeat(minLength || 1)));
  const shortest = (characters[0] ?? "").repeat(minLength || 1);
  const texts = [sample, "", shortest, sample.padEnd(maxLength, sample.at(-1))];
  for (let from = 0; from < characters.length; from += maxLength) {
    const piece = characters.slice(from, from + maxLength).join("");
    texts.push(piece.padEnd(maxLength, piece));
  }
  return texts.filter(isAllowed);
}

function* objectsAtLimits(
  { properties = {}, required = [], additionalProperties }: Partial<Fragment>,
  sample: object,
): Generator<object> {
  yield sample;
  for (const [name, property] of Object.entries(properties)) {
    for (const value of valuesAtLimits(property)) yield { ...sample, [name]: value };
    if (!required.includes(name)) yield Object.fromEntries(Object.entries(sample).filter(([one]) => one !== name));
  }
  if (typeof additionalProperties !== "object") return;
  for (const value of valuesAtLimits(additionalProperties)) yield { ...sample, any: value };
}

function* listsAtLimits({ items = { type: "object" }, minItems = 0, maxItems, uniqueItems }: Fragment) {
  const fewest = uniqueItems ? Math.min(1, minItems) : minItems;
  const listOf = (length: number, item: unknown) => Array.from({ length }, () => item);
  yield listOf(fewest, sampleValue(items, "all"));
  if (maxItems !== undefined) {
    yield uniqueItems ? differentValues(items, maxItems) : listOf(maxItems, sampleValue(items, "all"));
  }
  for (const item of valuesAtLimits(items)) yield listOf(Math.max(1, fewest), item);
}

const differentValues = ({ enum: values, type, minimum = 0 }: Fragment, count: number): readonly unknown[] =>
  values?.slice(0, count) ??
  Array.from({ length: count }, (_, index) => (type === "string" ? String(index) : minimum + index));
