import { sampleDocument, sampleValue, textsFor } from "#shared/registry/testing/sample-document.ts";
import type { CollectionSchema, Fragment } from "#shared/schema/fragment.ts";

/** Documents that the schema allows. In each, one field is at a limit, has another of its values, or is missing. */
export const documentsAtLimits = (schema: CollectionSchema) =>
  objectsAtLimits(schema, sampleDocument(schema)) as Generator<Record<string, unknown>>;

function* valuesAtLimits(fragment: Fragment): Generator {
  if (fragment.enum) yield* fragment.enum;
  else if (fragment.type === "string") yield* textsFor(fragment);
  else if (fragment.type === "boolean") yield* [false, true];
  else if (fragment.type === "object") yield* objectsAtLimits(fragment, sampleValue(fragment, "all") as object);
  else if (fragment.type === "array") yield* listsAtLimits(fragment);
  else {
    yield* [fragment.minimum, fragment.maximum].filter((limit) => limit !== undefined);
    if (fragment.type === "number") yield (fragment.minimum ?? 0) + (fragment.multipleOf ?? 0.5);
  }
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
  if (uniqueItems && items.enum) yield items.enum.slice(0, maxItems);
  else if (!uniqueItems && maxItems !== undefined) yield listOf(maxItems, sampleValue(items, "all"));
  for (const item of valuesAtLimits(items)) yield listOf(Math.max(1, fewest), item);
}
