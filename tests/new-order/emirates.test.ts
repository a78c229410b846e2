/*
 * Runs the shared counter scenario for AE and expects English without page errors.
 */
import { expect, test } from "vitest";
import { workTheCounter } from "./counter-day.ts";

test("head office holds what a cashier in the Emirates sells, online and offline", async () => {
  expect(await workTheCounter("AE")).toEqual({ language: "en", pageErrors: [] });
});
