/*
 * Runs the shared counter scenario for US and expects English without page errors.
 */
import { expect, test } from "vitest";
import { workTheCounter } from "./counter-day.ts";

test("head office holds what a cashier in the United States sells, online and offline", async () => {
  expect(await workTheCounter("US")).toEqual({ language: "en", pageErrors: [] });
});
