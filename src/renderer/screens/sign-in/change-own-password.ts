/*
 * Changes the signed-in user's password in two stages: the host returns a new hash, then that hash
 * is patched into the local credential with an audit record. If the host refuses, the error
 * reaches the caller and nothing is stored.
 */
import { invoke, log } from "#bridge/page/client.ts";
import { appError } from "#shared/errors.ts";
import { type Actor, patchWithAudit } from "#ui/db/audit.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { findCredentialForUser } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The host checks the current password and hashes the new one; the hash travels to head office from here. */
export async function changeOwnPassword(
  database: TillDatabase,
  actor: Actor,
  passwords: { readonly currentPassword: string; readonly newPassword: string },
): Promise<void> {
  if (!actor.userId) throw appError("NOT_AUTHENTICATED", "Sign in before changing your password.");
  const credential = await findCredentialForUser(database, actor.userId);
  if (!credential) {
    throw appError("RECORD_NOT_FOUND", "This account no longer has a password on this terminal.", {
      collection: "user_credentials",
      id: actor.userId,
    });
  }
  const { id, passwordHash } = credential;
  const changed = await invoke("auth:change-password", { ...passwords, passwordHash });
  // The credential is looked up again because it may have been removed while the host was working.
  if (!(await database.user_credentials.get(id))) {
    throw appError("RECORD_NOT_FOUND", "The credential disappeared while it was being changed.", {
      collection: "user_credentials",
      id,
    });
  }
  // The forced-change flag is cleared in the same patch as the new hash, so the two stay in step.
  await patchWithAudit(
    database.user_credentials,
    id,
    { passwordHash: changed.passwordHash, passwordUpdatedAt: nowAsDateString(), mustChangePassword: false },
    actor,
  );
  log.info("auth", "password changed and stored");
}
