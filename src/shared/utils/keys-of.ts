/** The codes of a registry, typed, in the order in which it lists them. */
export const keysOf = <K extends string>(registry: Readonly<Record<K, unknown>>): readonly K[] =>
  Object.keys(registry) as K[];
