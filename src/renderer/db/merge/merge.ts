import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { frozenMasterWins } from "#shared/rules/frozen-merge.ts";
import { ALWAYS_IMMUTABLE_FIELDS } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { isAtOrAfter } from "#shared/utils/instants.ts";
import { mergeQuotes, termsOfWork } from "#ui/db/merge/amendments.ts";
import { mergeDesigns } from "#ui/db/merge/design-lists.ts";
import { higherOf, mergeFieldwise, unionAppendOnly } from "#ui/db/merge/fields.ts";
import { repeatMeasurements } from "#ui/db/merge/measurements.ts";
import {
  APPEND_ONLY_ARRAY_FIELDS,
  COMPUTED_FIELDS,
  DEEP_MERGE_FIELDS,
  MONOTONIC_FIELDS,
} from "#ui/db/merge/policies.ts";
import { sameDocumentContent, type State } from "#ui/db/merge/state.ts";
import { sameJson } from "#ui/db/store/plain.ts";

type Fields = Readonly<Record<string, unknown>>;

/**
 * Merges two versions of a document that were edited independently: `master` is head office's, `fork` is this till's,
 * and `ancestor` is their common base, if known. A field that both changed goes to the newer side, or to the fork with
 * `forkWins`. The result gets a new stamp, so that both sides converge on it.
 */
export function mergeConflictingDocuments(
  collection: CollectionName,
  master: State,
  fork: State,
  ancestor: State | undefined,
  { forkWins = false } = {},
): State {
  const masterIsNewer = !forkWins && isAtOrAfter(master.updatedAt ?? "", fork.updatedAt ?? "");
  const merged: Record<string, unknown> = ancestor
    ? mergeFieldwise(master, fork, ancestor, masterIsNewer, DEEP_MERGE_FIELDS[collection])
    : masterIsNewer
      ? { ...fork, ...master }
      : { ...master, ...fork };
  // Two tills created it. Head office refuses to change these.
  if (!ancestor) for (const field of fixedFields(collection)) setField(merged, field, master[field]);

  for (const [field, source] of Object.entries(COMPUTED_FIELDS[collection] ?? {})) {
    if (sameJson(master[source], fork[source])) continue;
    setField(merged, field, (sameJson(merged[source], master[source]) ? master : fork)[field]);
  }
  if (ancestor && !ancestor["cancelledAt"]) {
    setField(merged, "cancelledAt", mergedCancellation(master, fork) ?? merged["cancelledAt"]);
  }
  for (const field of APPEND_ONLY_ARRAY_FIELDS[collection] ?? []) {
    setField(merged, field, unionAppendOnly(master[field], fork[field]));
  }
  if (collection === "customer_profiles" && ancestor) {
    const measurementsOf = (side: Fields) => (side as Partial<CustomerProfile>).measurements ?? [];
    merged["measurements"] = repeatMeasurements(
      measurementsOf(merged),
      measurementsOf(master),
      measurementsOf(ancestor),
    );
  }
  for (const field of MONOTONIC_FIELDS[collection] ?? []) setField(merged, field, higherOf(master[field], fork[field]));
  if (collection === "user_credentials") takePasswordWhole(master, fork, merged);
  if (collection === "order_details") {
    const side = sideWithHolder(master, fork, ancestor, masterIsNewer);
    for (const field of HOLDER_FIELDS) setField(merged, field, side[field]);
    if (ancestor) Object.assign(merged, mergeQuotes(master, fork, ancestor, masterIsNewer));
    for (const [field, value] of Object.entries(termsOfWork(master, fork, ancestor, merged))) {
      setField(merged, field, value);
    }
  }
  if (collection === "tappe_sets" && ancestor) {
    const [newer, older] = masterIsNewer ? [master, fork] : [fork, master];
    Object.assign(merged, mergeDesigns(newer as TappeSet, older as TappeSet, ancestor as TappeSet));
  }

  const settled = collection === "order_details" ? settleGarment(master, fork, merged, ancestor) : merged;
  return stampResolvedState(master, fork, frozenMasterWins(collection, master, settled as State));
}

/**
 * What was cancelled together has the same instant, such as an order and its garments (see `reopenForHandOver`). A garment that
 * one till cancelled alone and another with its order was not, so what both sides cancelled gets an instant of its own: within
 * the second before the later one, and the same only for documents that both cancelled together.
 */
function mergedCancellation({ cancelledAt: mine }: Fields, { cancelledAt: theirs }: Fields): string | undefined {
  if (typeof mine !== "string" || typeof theirs !== "string" || mine === theirs) return undefined;
  const [earlier = 0, later = 0] = [Date.parse(mine), Date.parse(theirs)].sort((a, b) => a - b);
  return new Date(later - 1 - (earlier % 1000)).toISOString();
}

const fixedFields = (collection: CollectionName): readonly string[] => [
  ...ALWAYS_IMMUTABLE_FIELDS,
  ...(integrityRulesFor(collection)?.immutable?.fields ?? []),
];

/** These only make sense together. */
const PASSWORD_FIELDS = ["passwordHash", "algorithm", "passwordUpdatedAt", "mustChangePassword", "deletedAt"];

/**
 * A revocation by head office always wins; otherwise the password that was set last. An old password never undoes a
 * reset.
 */
function takePasswordWhole(master: Fields, fork: Fields, merged: Record<string, unknown>): void {
  const isRevoked = master["deletedAt"] !== "" || master["passwordHash"] === "";
  const masterIsLater = isAtOrAfter(String(master["passwordUpdatedAt"]), String(fork["passwordUpdatedAt"]));
  const side = isRevoked || masterIsLater ? master : fork;
  for (const field of PASSWORD_FIELDS) setField(merged, field, side[field]);
}

/**
 * The fields that say who holds a garment. Merging them separately could pair one artisan's name with another's role.
 */
const HOLDER_FIELDS = ["designerId", "designerName", "designerRole", "assignedAt"];

/** The side that changed the holder, or the newer one if both did. Without an ancestor, having a holder is the change. */
function sideWithHolder(master: Fields, fork: Fields, ancestor: Fields | undefined, masterIsNewer: boolean): Fields {
  const hasChanged = (side: Fields) => HOLDER_FIELDS.some((field) => side[field] !== ancestor?.[field]);
  const [newer, older] = masterIsNewer ? [master, fork] : [fork, master];
  return hasChanged(newer) ? newer : older;
}

const FINISHED: readonly unknown[] = ["delivered", "cancelled"] satisfies readonly OrderDetailStatus[];

/**
 * A garment that one side delivered or cancelled stays so, whatever the other side edited. Only a ready one is in a bin:
 * with any other status, a bin from the other side would keep it out of every list.
 */
function settleGarment(master: Fields, fork: Fields, merged: Fields, ancestor: Fields | undefined): Fields {
  const reached = [master["status"], fork["status"]].filter(
    (status) => FINISHED.includes(status) && status !== ancestor?.["status"],
  );
  // The customer has it, even if another till cancelled it later.
  const isHandedOver = reached.includes("delivered");
  const finished = isHandedOver ? "delivered" : [merged["status"], ...reached].find((one) => FINISHED.includes(one));
  if (finished === undefined && merged["status"] === "ready_for_delivery") return merged;
  const { shelfId: _shelf, ...garment } = merged as Record<string, unknown>;
  if (finished === undefined) return garment;
  garment["status"] = finished;
  for (const field of finished === "delivered" ? ["cancelledAt", "cancellationReason"] : ["deliveredAt"]) {
    delete garment[field];
  }
  return garment;
}

function stampResolvedState(master: State, fork: State, resolved: State): State {
  if (sameDocumentContent(resolved, master)) {
    const { version: _version, ...content } = resolved;
    const version = master.version === undefined ? {} : { version: master.version };
    return { ...content, ...version, updatedAt: master.updatedAt };
  }
  const [mine = "", theirs = ""] = [master.updatedAt, fork.updatedAt];
  const later = isAtOrAfter(mine, theirs) || Number.isNaN(Date.parse(theirs)) ? mine : theirs;
  return {
    ...resolved,
    updatedAt: instantAfter(later),
    version: Math.max(versionOf(master), versionOf(fork)) + 1,
  };
}

export const versionOf = ({ version }: State): number => (Number.isFinite(version) ? Number(version) : 0);

export function instantAfter(instant: string): string {
  const time = Date.parse(instant);
  return new Date(Number.isNaN(time) ? currentTime() : time + 1).toISOString();
}

function setField(target: Record<string, unknown>, field: string, value: unknown): void {
  if (value === undefined) delete target[field];
  else target[field] = value;
}
