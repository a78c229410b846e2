/*
 * Decides whether a typed name and password belong to somebody who may approve an action in the
 * given store. The name leads to a user and then to that user's credential in the till's own
 * database, and the password is compared with the stored hash on the far side of the bridge. The
 * capability is looked at last, because its answer carries the person's name and may be given only
 * once the password has matched.
 */
import { invoke, log } from "#bridge/page/client.ts";
import { canInStore } from "#shared/business/access/capability-checks.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { authenticateSchema } from "#shared/inputs/sign-in.ts";
import { findCredentialForUser } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { findUserByUsername } from "#ui/session/people.ts";

interface ApproverCheck {
  readonly database: TillDatabase;
  readonly brandId: string;
  readonly store: { readonly id: string; readonly brandId: string };
  readonly roleConfigs: readonly RoleConfig[];
  readonly username: string;
  readonly password: string;
  readonly capability?: Capability;
}

export type ApproverAnswer =
  | { readonly ok: true; readonly userId: string; readonly name: string }
  /** A wrong name and a wrong password give the same result. */
  | { readonly ok: false; readonly reason: "credentials" }
  /** Only somebody who knows the person's password learns this. */
  | { readonly ok: false; readonly reason: "cannot"; readonly name: string };

const BAD_CREDENTIALS: ApproverAnswer = { ok: false, reason: "credentials" };

/** Checks a second person's password and capability on this terminal, without a network and without signing them in. */
export async function verifyApprover(check: ApproverCheck): Promise<ApproverAnswer> {
  const { database, brandId, store, roleConfigs, capability = "inventory.adjust" } = check;
  // Input that the schema rejects ends here, before the database is read or the bridge is called.
  const { data: typed } = authenticateSchema.safeParse({ username: check.username, password: check.password });
  if (!typed) return BAD_CREDENTIALS;

  const user = await findUserByUsername(database, brandId, typed.username);
  // An unknown and an inactive user differ only in the log; the caller gets one answer for both.
  if (!user?.active) return refused(user ? "inactive" : "unknown");
  const credential = await findCredentialForUser(database, user.id);
  if (!credential) return refused("no credential");
  const { ok } = await invoke("auth:verify-approver", {
    password: typed.password,
    passwordHash: credential.passwordHash,
  });
  if (!ok) return BAD_CREDENTIALS;

  if (canInStore(user, capability, store, roleConfigs)) return { ok: true, userId: user.id, name: user.name };
  log.warn("stock", "approver check refused", { reason: "capability", capability });
  return { ok: false, reason: "cannot", name: user.name };
}

/**
 * Logs the precise reason and returns the shared answer, which leaves that reason out.
 */
function refused(reason: string): ApproverAnswer {
  log.warn("stock", "approver check refused", { reason });
  return BAD_CREDENTIALS;
}
