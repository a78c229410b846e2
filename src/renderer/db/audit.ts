import type { CollectionName } from "#shared/constants/collections.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { type DateString, newId, nowAsDateString, type UserId } from "#ui/db/ids.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import type { Collection } from "#ui/db/store/collection.ts";

/** The person a write is made for. */
export interface Actor {
  readonly userId: UserId;
  readonly name: string;
}

/** What every new document begins with. */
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

/** What every edit writes. */
export const touchedBy = ({ userId, name }: Actor, version: number) => ({
  updatedAt: nowAsDateString(),
  version: version + 1,
  lastModifiedById: userId,
  lastModifiedByName: name,
});

/** What a change of something promised writes besides. */
export const amendedBy = ({ userId, name }: Actor) => ({
  amendedById: userId,
  amendedByName: name,
  amendedAt: nowAsDateString() satisfies DateString,
});

type Changes<D> = { readonly [F in keyof D]?: D[F] | undefined };

/**
 * Changes a document and says who did. The changes are laid over its newest state; a field given as `undefined` is
 * removed. Given as a function they can depend on that state, and refuse by throwing.
 */
export const patchWithAudit = <C extends CollectionName>(
  collection: Collection<C>,
  id: string,
  changes: Changes<Documents[C]> | ((current: Documents[C]) => Changes<Documents[C]>),
  actor: Actor,
): Promise<Documents[C]> =>
  collection.modify(id, (current) => ({
    ...current,
    ...(typeof changes === "function" ? changes(current) : changes),
    ...touchedBy(actor, versionOf(current)),
  }));
