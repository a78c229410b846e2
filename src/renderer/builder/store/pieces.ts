/** The pieces that a set can do without, each with the parameter that switches it. Labels are "pieces." and the id. */
export const PIECES = [
  { id: "jeeg", key: "includeJeeg" },
  { id: "pendul", key: "includePendul" },
  { id: "daaman", key: "includeDaaman" },
  { id: "aasteen", key: "includeAasteen" },
  { id: "shalwar", key: "includeShalwar" },
  { id: "back", key: "includeBack" },
] as const;
