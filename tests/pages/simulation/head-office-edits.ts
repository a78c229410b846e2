/*
 * Makes the changes that start at head office: random edits, new users, day closings and device
 * registrations. Everything is written through HeadOffice.commit, which numbers the change and
 * announces it. Only a random edit also leaves a promise with the oracle, so its check must still
 * hold for that document at the end.
 */
import type { CollectionName } from "#shared/constants/collections.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { plainCopy } from "#ui/db/store/plain.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { hashFor, holdsPasswordSince } from "./acts.ts";
import type { HeadOffice, ServerDocument } from "./head-office.ts";
import type { Oracle } from "./oracle.ts";
import { BRAND, fresh, ours } from "./order-plan.ts";
import type { Random } from "./random.ts";

/** A change of one document, and what must be true of it from then on. */
interface Edit {
  readonly collection: CollectionName;
  readonly fields: object;
  /**
   * Part of the key of the oracle's promise. Setting and removing tags are both "tags", so for one
   * customer only the later check counts.
   */
  readonly what: string;
  readonly holds: (one: ServerDocument) => boolean;
}

/** Some of them remove values, which no till may bring back. */
const EDITS: readonly ((now: string, text: string) => Edit)[] = [
  (_now, text) => ({
    collection: "customers",
    fields: { tags: [text] },
    what: "tags",
    // An array of one string converts to that string, so ["7"] passes for the text "7".
    holds: (one) => String(one["tags"]) === text,
  }),
  () => ({
    collection: "customers",
    fields: { tags: undefined },
    what: "tags",
    holds: (one) => one["tags"] === undefined,
  }),
  (_now, text) => ({
    collection: "users",
    fields: { name: text },
    what: "name",
    holds: (one) => one["name"] === text,
  }),
  (now) => ({
    collection: "user_credentials",
    fields: { passwordHash: hashFor(now), passwordUpdatedAt: now },
    what: "reset",
    holds: holdsPasswordSince(now),
  }),
  (now) => ({
    collection: "user_credentials",
    fields: { passwordHash: "", deletedAt: now },
    what: "revoked",
    holds: (one) => one["deletedAt"] !== "" && one["passwordHash"] === "",
  }),
];
/**
 * Goes up with every call, even if the chosen edit takes no text, so no two edits write the same
 * one.
 */
let counter = 0;

/** Head office changes documents too. */
export function editAtHeadOffice(headOffice: HeadOffice, oracle: Oracle, random: Random): void {
  const edit = random.pick(EDITS)?.(nowAsDateString(), `${++counter}`);
  if (!edit || random.chance(0.3)) {
    hire(headOffice);
    return;
  }
  const { collection, fields, what, holds } = edit;
  // Documents with a deletedAt are left out, so a revoked credential is never reset afterwards.
  const document = random.pick(headOffice.all(collection).filter((one) => !one["deletedAt"]));
  if (!document) return;
  const version = Number(document["version"]) + 1;
  headOffice.commit(collection, plainCopy({ ...document, ...fields, updatedAt: nowAsDateString(), version }));
  // No till made this edit, so the promise outlives the restore of any till and no refusal excuses
  // its loss.
  oracle.promise(undefined, collection, document.id, what, holds);
}

/** The document whose note all tills fight over. */
export function fileDayClosing(headOffice: HeadOffice): void {
  headOffice.commit("day_closings", documentFor("day_closings", { id: newId(), ...ours, ...fresh() }));
}

export function registerTill(headOffice: HeadOffice, id: string, deviceCode: string): void {
  const device = { id, ...ours, deviceCode, deletedAt: "", status: "active", lastIssuedPaymentNumber: 0 } as const;
  headOffice.commit("devices", documentFor("devices", { ...device, ...fresh() }));
}

/**
 * Commits the user before the credentials that refer to it by userId. No promise is recorded for
 * either.
 */
function hire(headOffice: HeadOffice): void {
  const [userId, now] = [newId(), nowAsDateString()];
  const [passwordHash, passwordUpdatedAt] = [hashFor(now), now];
  const account = { brandId: BRAND, deletedAt: "", ...fresh() };
  headOffice.commit("users", documentFor("users", { id: userId, ...account }));
  headOffice.commit(
    "user_credentials",
    documentFor("user_credentials", { id: newId(), userId, passwordHash, passwordUpdatedAt, ...account }),
  );
}
