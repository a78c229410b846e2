/*
 * Checks where `placeMenu` puts a menu, both with room to spare and near the window's edges.
 */
import { expect, it } from "vitest";
import { placeMenu } from "#ui/builder/panels/menu.ts";

it.each([
  ["below, along the left edge", 300, 100, false, { left: 300, top: 134 }],
  ["along the right edge, right to left", 300, 100, true, { left: 140, top: 134 }],
  ["along the other edge near the window's", 900, 100, false, { left: 740, top: 134 }],
  ["above, near the bottom", 300, 650, false, { left: 300, top: 546 }],
  ["inside the window", 0, 100, true, { left: 8, top: 134 }],
])("opens a menu %s", (_, left, top, rtl, expected) => {
  // The button is 40 by 30. In the fourth case 900 exceeds the limit of 1000 - 8 - 200 = 792, so
  // left becomes 940 - 200 = 740.
  const button = { left, top, right: left + 40, bottom: top + 30 };
  expect(placeMenu(button, { width: 200, height: 100 }, { width: 1000, height: 700 }, rtl)).toEqual(expected);
});
