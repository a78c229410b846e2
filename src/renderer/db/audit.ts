import type { CollectionName } from "#shared/constants/collections.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { type DateString, newId, nowAsDateString, type UserId } from "#ui/db/ids.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Collection } from "#ui/db/store/collection.ts";
import type { Steps } from "#ui/db/store/port.ts";

/** The signed-in person who makes a write. */
export interface Actor {
  readonly userId: UserId;
  readonly name: string;
}

/** The id and audit fields of a new document. */
export const createdBy = ({ userId, name }: Actor, now: string = nowAsDateString()) => ({
  id: newId(),
  createdAt: now,
  updatedAt: now,
  version: 1,
  createdById: userId,
  createdByName: name,
  lastModifiedById: userId,
  lastModifiedByName: name,
});

/** The audit fields that every edit updates. */
export const touchedBy = ({ userId, name }: Actor, version: number) => ({
  updatedAt: nowAsDateString(),
  version: version + 1,
  lastModifiedById: userId,
  lastModifiedByName: name,
});

/** The extra audit fields of an amendment: a change to something that was agreed with the customer. */
export const amendedBy = ({ userId, name }: Actor) => ({
  amendedById: userId,
  amendedByName: name,
  amendedAt: nowAsDateString() satisfies DateString,
});

export type Changes<D> = { readonly [F in keyof D]?: D[F] | undefined };

type Patch<D> = Changes<D> | ((current: D) => Changes<D>);

/**
 * Changes a document and stamps it with the actor, the time and the next version. The changes apply to its newest state;
 * a field given as `undefined` is removed. Given as a function, they can depend on that state and refuse by throwing.
 *
 * With `database.orders` it returns a promise. Inside `database.write` it is a step: `yield* patchWithAudit(orders, …)`,
 * and a refusal rolls the whole transaction back.
 */
export function patchWithAudit<C extends CollectionName>(
  collection: Collection<C>,
  id: string,
  changes: Patch<Documents[C]>,
  actor: Actor,
): Promise<Documents[C]>;
export function patchWithAudit<C extends CollectionName>(
  collection: WriteSteps<C>,
  id: string,
  changes: Patch<Documents[C]>,
  actor: Actor,
): Steps<Documents[C]>;
export function patchWithAudit<C extends CollectionName>(
  collection: Collection<C> | WriteSteps<C>,
  id: string,
  changes: Patch<Documents[C]>,
  actor: Actor,
): Promise<Documents[C]> | Steps<Documents[C]> {
  return collection.modify(id, (current) => ({
    ...current,
    ...(typeof changes === "function" ? changes(current) : changes),
    ...touchedBy(actor, versionOf(current)),
  }));
}
