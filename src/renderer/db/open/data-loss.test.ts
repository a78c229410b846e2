import { expect, test } from "vitest";
import type { DatabaseState, NotedWrite } from "#bridge/backup.ts";
import { noteOpenDatabase } from "#ui/db/open/data-loss.ts";
import { createDraft } from "#ui/db/orders/drafts.ts";
import { isDraftOfCopy } from "#ui/db/replication/pull-state.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("a database that lacks the last order or payment written here has lost its latest writes", async () => {
  const found: DatabaseState[] = [];
  let lastWrite: NotedWrite | undefined;
  standInForHost({
    "backup:note-database": (database) => void found.push(database.found) as never,
    "backup:note-write": (write) => void (lastWrite = write ?? undefined),
  });
  const { database, context } = await openTestTill();
  const start = () => noteOpenDatabase(database, { lastWrite });
  await start();
  await database.payments.insert(documentFor("payments", { id: "p" }));
  await database.orders.insert(documentFor("orders", { id: "o" }));
  await database.payments.modify("p", (payment) => ({ ...payment, notes: "Void" }));
  expect(lastWrite).toEqual({ collection: "orders", id: "o" });
  await start();
  // The order was taken from this draft, which is back.
  const draft = await createDraft(database, context);
  expect(await isDraftOfCopy(database, draft.id)).toBe(false);
  await database.orders.remove("o");
  await start();
  expect(found).toEqual(["whole", "whole", "behind"]);
  expect(await isDraftOfCopy(database, draft.id)).toBe(true);
});
