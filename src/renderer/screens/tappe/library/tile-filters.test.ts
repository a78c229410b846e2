/*
 * Checks which tiles `matchingTiles` lists, and in which order, with each case laid over
 * `NO_FILTERS`.
 */
import { expect, test } from "vitest";
import { aTile } from "#pattern/testing/documents.ts";
import { matchingTiles, NO_FILTERS, type TileFilters, UNNAMED } from "#ui/screens/tappe/library/tile-filters.ts";

/**
 * Out of order, so that the sorting shows: "10" must come before "9", and the retired "0" last
 * although its code is lowest.
 */
const TILES = [
  aTile("0", { active: false }),
  aTile("A", { kind: "motif", name: "Rose" }),
  aTile("9", { library: "zeh" }),
  aTile("10"),
];

test.each<[Partial<TileFilters>, string[]]>([
  [{}, ["10", "9", "A"]],
  [{ showsRetired: true }, ["10", "9", "A", "0"]],
  [{ kind: "motif" }, ["A"]],
  [{ library: UNNAMED }, ["10", "A"]],
  [{ library: "zeh" }, ["9"]],
  [{ search: " rOSE " }, ["A"]],
  [{ search: "ze" }, ["9"]],
  [{ search: "۰", kind: "strip" }, ["10"]],
])("%j lists %j", (filters, codes) => {
  expect(matchingTiles(TILES, { ...NO_FILTERS, ...filters }).map(({ code }) => code)).toEqual(codes);
});
