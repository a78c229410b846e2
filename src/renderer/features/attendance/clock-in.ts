import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import { serverContactAt } from "#ui/boot/server-contact.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Clocks the signed-in person in. The callers are part of the shell, so the writer is loaded only when it is used. */
export async function clockInFromSession(
  database: TillDatabase,
  clientPunchId: string,
  context: Branch & { readonly actor: Actor },
): Promise<TimePunch> {
  const { clockOwnFromSession } = await import("#ui/db/attendance/punch.ts");
  const scope = { ...context, serverContactAt: serverContactAt() };
  return clockOwnFromSession(database, { clientPunchId, kind: "in" }, scope);
}
