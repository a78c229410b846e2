/*
 * Runs `verifyApprover` against a test till with one store manager, whom each row changes in one
 * respect, and compares the whole answer.
 */
import { expect, test } from "vitest";
import type { User } from "#shared/collections/user/user.schema.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID as brandId, openTestTill } from "#ui/db/testing/till.ts";
import { verifyApprover } from "#ui/features/stock-approval/verify-approver.ts";
import { standInForHost } from "#ui/testing/host.ts";

/**
 * An unknown name, a wrong password, an inactive user and a missing credential must give this same
 * answer.
 */
const REFUSED = { ok: false, reason: "credentials" };
const CANNOT = { ok: false, reason: "cannot", name: "Reza" };

// " REZA۲ " has to find "reza2" despite blanks, capitals and a Persian digit. A cashier with a
// wrong password is refused without a name; "cannot" comes only after the right password.
test.each<[string, string, Partial<User>, object]>([
  [" REZA۲ ", "right", {}, { ok: true, userId: "reza", name: "Reza" }],
  ["reza2", "wrong", {}, REFUSED],
  ["reza2", "", {}, REFUSED],
  ["nobody", "right", {}, REFUSED],
  ["reza2", "right", { active: false }, REFUSED],
  ["reza2", "right", { id: "without-password" }, REFUSED],
  ["reza2", "right", { role: "cashier" }, CANNOT],
  ["reza2", "wrong", { role: "cashier" }, REFUSED],
  ["reza2", "right", { storeIds: ["other"] }, CANNOT],
])(
  "the approver %j with the password %j and the fields %j is accepted or refused",
  async (username, password, person, answer) => {
    const { database } = await openTestTill();
    const live = { brandId, deletedAt: "" };
    const manager = { id: "reza", name: "Reza", username: "reza2", role: "store_manager", active: true } as const;
    // `person` comes last to override the manager. With another `id`, the credential below, which
    // belongs to "reza", is no longer theirs.
    await database.users.insert(documentFor("users", { ...live, ...manager, storeIds: ["store"], ...person }));
    const credential = await database.user_credentials.insert(
      documentFor("user_credentials", { ...live, id: "credential", userId: "reza" }),
    );
    // Accepts only if the stored hash was passed on together with the password.
    standInForHost({
      "auth:verify-approver": (asked) => ({
        ok: asked.password === "right" && asked.passwordHash === credential.passwordHash,
      }),
    });
    const store = { id: "store", brandId };
    expect(await verifyApprover({ database, brandId, store, roleConfigs: [], username, password })).toEqual(answer);
  },
);
