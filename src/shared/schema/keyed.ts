import { fragment, type Fragment } from "#shared/schema/fragment.ts";

/** An object that may hold a value of one kind under each of the given keys. */
export const keyedProperty = <const K extends string, const F extends Fragment>(
  keys: readonly K[],
  value: F,
  description: string,
) =>
  fragment({
    type: "object",
    properties: Object.fromEntries(keys.map((key) => [key, value])) as { readonly [P in K]: F },
    description,
  });
