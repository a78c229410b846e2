import { firstValueFrom } from "rxjs";
import { expect, test } from "vitest";
import type { User } from "#shared/collections/user/user.schema.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { switchCandidates$ } from "#ui/features/staff-switch/candidates.ts";

test("the till is offered to the counter's own people and to head office, and to nobody else", async () => {
  const database = await openTillDatabase(new MemoryPort());
  await database.stores.insert(documentFor("stores", { id: "s", name: "Bazaar", brandId: "b" }));
  const people: readonly (Partial<User> & { readonly name: string })[] = [
    { name: "هما", role: "cashier" },
    { name: "وحید", role: "store_manager" },
    { name: "Omid", role: "brand_admin", storeIds: [] },
    { name: "Sent away", role: "cashier", active: false },
    { name: "Elsewhere", role: "cashier", storeIds: ["t"] },
    { name: "Cutter", role: "master" },
    { name: "Support", role: "platform_admin" },
  ];
  for (const fields of people) {
    const member = { brandId: "b", storeIds: ["s"], active: true, deletedAt: "" };
    await database.users.insert(documentFor("users", { ...member, id: fields.name, username: fields.name, ...fields }));
  }
  const candidates = await firstValueFrom(switchCandidates$(database, { brandId: "b", storeId: "s", language: "fa" }));
  expect(candidates?.branch.map(({ name }) => name)).toEqual(["وحید", "هما"]);
  expect(candidates?.headOffice.map(({ name }) => name)).toEqual(["Omid"]);
});
