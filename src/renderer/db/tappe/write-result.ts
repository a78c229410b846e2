import { log } from "#bridge/page/client.ts";
import { appError, type ErrorCode, type ErrorParams, toAppError } from "#shared/errors.ts";
import type { Actor } from "#ui/db/audit.ts";
import { asUserId } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The refusals that screens have wording for. Every other failure is reported as "FAILED". */
const KNOWN = [
  "NETWORK_UNAVAILABLE",
  "WRITE_CONFLICT",
  "STATE_CONFLICT",
  "DUPLICATE",
  "BLOCKED_BY_CHILDREN",
  "VALIDATION_FAILED",
  "STORE_OUT_OF_SCOPE",
  "RECORD_NOT_FOUND",
  "REFERENCE_NOT_FOUND",
  "INVARIANT_VIOLATED",
] as const satisfies readonly ErrorCode[];

export type TappeWriteCode = (typeof KNOWN)[number] | "FAILED";

export type TappeWriteResult<Value> =
  | { readonly ok: true; readonly value: Value }
  | { readonly ok: false; readonly code: TappeWriteCode; readonly params: ErrorParams };

/** The acting user, and that user's brand. */
export interface TappeWriteContext {
  readonly brandId: string;
  readonly actor: Actor;
}

/** Runs a write of sets or tiles for a user. Never rejects. `phrase` names the write in the log. */
export async function runWrite<Value>(
  phrase: string,
  database: TillDatabase,
  userId: string,
  steps: (scope: TappeWriteContext) => Promise<Value>,
): Promise<TappeWriteResult<Value>> {
  if (database.isClosed) return failed(phrase, "DATABASE_NOT_OPEN");
  try {
    return { ok: true, value: await steps(await scopeOf(database, userId)) };
  } catch (failure) {
    const { code, params } = toAppError(failure);
    const known = KNOWN.find((candidate) => candidate === code);
    if (!known) return failed(phrase, code, params);
    log.warn("tappe", `${phrase} refused`, { code, constraint: String(params.constraint ?? "") });
    return { ok: false, code: known, params };
  }
}

/** Returns the document, or refuses one that is missing, deleted by head office or of another brand. */
export function ofBrand<Document extends { readonly brandId: string; readonly deletedAt: string }>(
  document: Document | undefined,
  scope: TappeWriteContext,
  sought: { readonly collection: "tappe_sets" | "tappe_tiles"; readonly id: string },
): Document {
  if (document?.brandId !== scope.brandId || document.deletedAt !== "") throw notFound(sought);
  return document;
}

async function scopeOf(database: TillDatabase, userId: string): Promise<TappeWriteContext> {
  const user = await database.users.get(userId);
  if (!user?.brandId) throw notFound({ collection: "users", id: userId });
  return { brandId: user.brandId, actor: { userId: asUserId(userId), name: user.name } };
}

const notFound = ({ collection, id }: { readonly collection: string; readonly id: string }) =>
  appError("RECORD_NOT_FOUND", `There is no ${collection}/${id}.`, { collection, id });

function failed(phrase: string, errorCode: string, params?: ErrorParams): TappeWriteResult<never> {
  log.warn("tappe", `${phrase} failed`, { code: errorCode });
  return { ok: false, code: "FAILED", params: { ...params, errorCode } };
}
