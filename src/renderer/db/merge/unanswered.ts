import type { CollectionName } from "#shared/constants/collections.ts";
import { isAfter, isAtOrAfter } from "#shared/utils/instants.ts";
import { isContestedAmendment, sharedQuote } from "#ui/db/merge/amendments.ts";
import { sharedFields } from "#ui/db/merge/fields.ts";
import { mayHaveGoneBackToMaker, wasGivenOutAgain } from "#ui/db/merge/garment-moves.ts";
import { mergeConflictingDocuments, versionOf } from "#ui/db/merge/merge.ts";
import { DEEP_MERGE_FIELDS } from "#ui/db/merge/policies.ts";
import type { State } from "#ui/db/merge/state.ts";

/*
 * Merges a document whose last push may be unanswered. Head office may or may not have that write. If it has, another
 * till may have gone on from it, and the merge must not apply it a second time over that till's work.
 */

interface States {
  readonly master: State;
  readonly current: State;
  /** Head office's state before the first unsent write. */
  readonly base: State | undefined;
  /** The state that was sent and not answered. */
  readonly sent: State | undefined;
}

interface Merge {
  readonly merged: State;
  readonly ancestor: State | undefined;
  /** A person must check the result. */
  readonly isContested: boolean;
}

export function mergeUnsent(collection: CollectionName, states: States): Merge {
  const { master, current, base, sent } = states;
  // Another till can only have gone on from the sent write if head office's version is higher.
  if (!base || !sent || versionOf(master) <= versionOf(sent)) {
    return mergeOnce(collection, master, current, ancestorOf(collection, states));
  }
  if (showsInstantOf(master, sent, base)) return mergeOnce(collection, master, current, sent);

  // Head office's status must count as a change, although it equals the base's.
  const isOutAgain = collection === "order_details" && wasGivenOutAgain(master, sent, base);
  const ancestor = { ...ancestorOf(collection, states), ...(isOutAgain && { status: sent["status"] }) } as State;
  const atOnce = mergeOnce(collection, master, current, ancestor);
  if (!wasWrittenBetween(master, sent, current)) return atOnce;

  // The later local writes must not make the sent one count as newer than head office's state.
  const withSent = mergeConflictingDocuments(collection, master, sent, ancestor);
  const { merged, isContested } = mergeOnce(collection, withSent, current, sent);
  return { merged, ancestor, isContested: isContested || atOnce.isContested };
}

/**
 * A guessed base, as after a restore, can be far behind head office. A difference there then does not prove a later
 * edit: it may even be this till's own write from before the restore.
 */
export function mergeOnGuessedBase(collection: CollectionName, states: States): Merge {
  const { master, current } = states;
  const ancestor = ancestorOf(collection, states);
  const merged = mergeConflictingDocuments(collection, master, current, ancestor, { forkWins: true });
  return { merged, ancestor, isContested: isContestedAmendment(collection, master, current, undefined) };
}

const mergeOnce = (collection: CollectionName, master: State, fork: State, ancestor: State | undefined): Merge => ({
  merged: mergeConflictingDocuments(collection, master, fork, ancestor),
  ancestor,
  isContested: isContestedAmendment(collection, master, fork, ancestor),
});

/** For each field, and each answer of a garment, in which head office has what was sent, that is the ancestor. */
function ancestorOf(collection: CollectionName, { base, sent, master }: States): State | undefined {
  if (!sent) return base;
  // A new document. Head office may have an earlier state of it, from a request that it refused first and took later.
  if (!base) return versionOf(master) < versionOf(sent) ? undefined : sent;
  const quote = collection === "order_details" && sharedQuote(master, sent, base);
  return { ...sharedFields(master, sent, base, DEEP_MERGE_FIELDS[collection]), ...quote } as State;
}

/**
 * Whether the sent write is proven to have arrived: head office has an instant that this till read from its own clock in
 * that write. A false proof drops the whole write, so an instant that two tills can both choose must never count.
 */
const showsInstantOf = (master: State, sent: State, base: State): boolean =>
  Object.keys(sent).some((field) => master[field] === sent[field] && wasStampedHere(field, sent, base));

/** A field ending in "At" is set to the time of the write. If a writer copies or derives one, exclude it here. */
function wasStampedHere(field: string, sent: State, base: State): boolean {
  if (!field.endsWith("At") || field === "updatedAt") return false;
  if (field === "assignedAt" && mayHaveGoneBackToMaker(sent, base)) return false;
  return sent[field] !== base[field] && isAfter(String(sent[field]), base.updatedAt ?? "");
}

const wasWrittenBetween = ({ updatedAt = "" }: State, earlier: State, later: State): boolean =>
  isAtOrAfter(updatedAt, earlier.updatedAt ?? "") && isAfter(later.updatedAt ?? "", updatedAt);
