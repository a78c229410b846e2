/*
 * Renders two strips and a motif together and reads the sizes and fills from the finished SVG.
 */
import { expect, test } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { TileArt } from "#ui/features/tappe/TileArt.tsx";

test("a strip is repeated unless it is long, a motif never, and no two pictures share a pattern", () => {
  const tiles = [
    { kind: "strip", widthUnits: 30, heightUnits: 5 },
    { kind: "strip", widthUnits: 31, heightUnits: 5 },
    { kind: "motif", widthUnits: 10, heightUnits: 0 },
  ] as const;
  const { container, rerender } = renderComponent(
    tiles.map((tile) => <TileArt key={tile.widthUnits} tile={{ ...tile, paths: [] }} />),
  );
  const all = (selector: string, name: string) =>
    [...container.querySelectorAll(selector)].map((one) => one.getAttribute(name));
  // With heights of 5, a width of 30 is exactly six heights and repeats to 180, while 31 is over
  // and stays single.
  expect(all("svg", "viewBox")).toEqual(["0 0 180 5", "0 0 31 5", "0 0 10 0.001"]);
  expect(new Set(all("rect", "fill")).size).toBe(2);
  rerender(null);
});
