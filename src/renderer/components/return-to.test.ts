import { expect, it } from "vitest";
import { returnToOf } from "#ui/components/return-to.ts";

it.each([
  ["/orders/new?tab=2", "/orders/new?tab=2"],
  ["//evil.example/x", undefined],
  ["/\\evil.example/x", undefined],
  ["https://evil.example", undefined],
  ["orders", undefined],
  [7, undefined],
])("the return path %j is read as %j", (returnTo, expected) => {
  expect(returnToOf({ returnTo })).toBe(expected);
});
