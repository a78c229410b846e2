/*
 * Runs the shared counter scenario for PK and expects Urdu without page errors.
 */
import { expect, test } from "vitest";
import { workTheCounter } from "./counter-day.ts";

test("head office holds what a cashier in Pakistan sells, online and offline", async () => {
  expect(await workTheCounter("PK")).toEqual({ language: "ur", pageErrors: [] });
});
