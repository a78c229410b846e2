/*
 * Runs the shared counter scenario for IR and expects Persian without page errors.
 */
import { expect, test } from "vitest";
import { workTheCounter } from "./counter-day.ts";

test("head office holds what a cashier in Iran sells, online and offline", async () => {
  expect(await workTheCounter("IR")).toEqual({ language: "fa", pageErrors: [] });
});
