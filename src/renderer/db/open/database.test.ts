import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import { getDatabase, initDatabase, reopenDatabase } from "#ui/db/open/database.ts";

test("there is no database between its removal and its reopening", async () => {
  const first = await initDatabase();
  expect(getDatabase()).toBe(first);
  await first.remove();
  expect(getDatabase()).toBeNull();
  expect(await reopenDatabase()).toBe(getDatabase());
});
