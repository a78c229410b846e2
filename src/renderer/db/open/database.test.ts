/*
 * Checks on an in-memory IndexedDB that the open database is handed out, and null once it is
 * removed.
 */
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import { getDatabase, initDatabase } from "#ui/db/open/database.ts";

test("getDatabase returns null after the database is removed", async () => {
  const first = await initDatabase();
  expect(getDatabase()).toBe(first);
  await first.remove();
  expect(getDatabase()).toBeNull();
});
