/*
 * Checks both ways in which the indicator learns of a version: the answer to its question at the
 * start, and a status that the host pushes later.
 */
import { act } from "react";
import { expect, test } from "vitest";
import type { UpdateStatus } from "#bridge/contract.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { UpdateIndicator } from "#ui/screens/shell/UpdateIndicator.tsx";
import { drawScreen, WORDS } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

test("leads to a newer version while one is ready, also when it was before the window opened", async () => {
  const standing = (state: UpdateStatus["state"]): UpdateStatus => ({ state, since: "2026-03-01T12:00:00.000Z" });
  const host = standInForHost({ "update:get-status": () => standing("ready") });
  const { container } = drawScreen(<UpdateIndicator />, { database: await openTillDatabase(new MemoryPort()) });
  // Lets the host's answer arrive, which is a promise even for a ready value.
  await act(async () => {});
  expect(container.textContent).toBe(WORDS.updateReadyPill);

  // A pushed status replaces the answer, so the link goes again.
  act(() => host.push("update:status", standing("checking")));
  expect(container.textContent).toBe("");
});
