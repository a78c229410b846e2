import { log } from "#bridge/page/client.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { isObject } from "#shared/utils/unknown-values.ts";
import type { State } from "#ui/db/merge/state.ts";
import { isPushed } from "#ui/db/outbox/unsent.ts";
import type { Model } from "#ui/db/store/model.ts";

/** What this build makes of a document from head office. Without a `state` it cannot read it at all. */
export interface Reading {
  readonly state?: State;
  /** "fields": nothing that it counts with is missing, only fields that it does not know or `CONTACT_FIELDS`. */
  readonly gap?: "document" | "fields";
}

export function readDocument(model: Model, collection: CollectionName, state: State, earlier?: State): Reading {
  const refusal = state._deleted ? undefined : model.validate(collection, state);
  if (!refusal) return { state };
  const reading = mayTakePart(collection) ? readablePart(model, collection, state, earlier) : undefined;
  const reason = refusal.message.slice(0, 200);
  const outcome = reading ? "taken in part" : "left out";
  log.warn("sync", `a document of head office's does not fit this build and was ${outcome}`, {
    collection,
    document: state.id,
    reason,
  });
  return reading ?? { gap: "document" };
}

/**
 * Head office would lose what was left out of a document that the till sends back. Passwords are an exception: a revoked
 * one must not go on opening the till, and head office takes no change that is based on a part of its own state.
 */
const mayTakePart = (collection: CollectionName): boolean => !isPushed(collection) || collection === "user_credentials";

/** A person's fields that no pay depends on: somebody's new language must not stop every payout. */
const CONTACT_FIELDS: readonly string[] = ["languageCode", "phone"] satisfies readonly (keyof User)[];

/** More problems than this are not the difference between two builds. */
const MOST_PROBLEMS = 50;

/**
 * Returns what can be read of a document that a newer build wrote: somebody who was dismissed must not go on selling
 * because another field of the record is new. A value that this build does not understand stays as it was, or is left
 * out.
 */
function readablePart(model: Model, collection: CollectionName, state: State, earlier?: State): Reading | undefined {
  let part = state;
  let gap: Reading["gap"] = "fields";
  for (let count = 0; count < MOST_PROBLEMS; count++) {
    const problem = model.validate(collection, part)?.primary.params;
    if (!problem) return { state: part, gap };
    const isMissing = problem["constraint"] === "required";
    const path = String(problem["field"]).split(".");
    const [field = ""] = path;
    const isContact = collection === "users" && CONTACT_FIELDS.includes(field);
    if (problem["constraint"] !== "additionalProperties" && !isContact) gap = "document";
    const kept = earlier?.[field];
    if (path.length > 1) part = without(part, isMissing ? path.slice(0, -1) : path) as State;
    else if (kept !== undefined && kept !== part[field]) part = { ...part, [field]: kept };
    else if (isMissing) return undefined;
    else part = without(part, path) as State;
  }
  return undefined;
}

/** A copy without the value at the path. */
function without(value: unknown, [name = "", ...rest]: readonly string[]): unknown {
  if (!isObject(value)) return value;
  const entries = Object.entries(value).flatMap(([key, member]) => {
    if (key !== name) return [[key, member] as const];
    return rest.length > 0 ? [[key, without(member, rest)] as const] : [];
  });
  return Array.isArray(value) ? entries.map(([, member]) => member) : Object.fromEntries(entries);
}
