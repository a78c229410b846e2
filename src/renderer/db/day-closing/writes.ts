/*
 * Files the close of a business day and appends later corrections of its counted cash. Filing
 * reads the day's payments and earlier closes, applies the closing rules, sums the lines and
 * inserts the close, all in one transaction. Amending reads a single close and patches its list of
 * amendments. Both check the actor's capability before a transaction opens, and run the entered
 * values through a shared schema before storing them.
 */
import {
  buildDayClosingLines,
  contributionsOf,
  unlinkedContributionsOf,
  type UnlinkedRefund,
} from "#shared/business/day-closing/closing-figures.ts";
import { refuseAmendment, refuseClose } from "#shared/business/day-closing/closing-rules.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import { appError } from "#shared/errors.ts";
import { amendDayClosingSchema, createDayClosingSchema } from "#shared/inputs/day-closings.ts";
import { type BusinessDate, businessDateInZone } from "#shared/utils/business-date.ts";
import { exceedsMoneyLimit, money } from "#shared/utils/money.ts";
import { type Acting, requireCapability } from "#ui/db/acting.ts";
import { amendedBy, createdBy, patchWithAudit } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { type ClosingScope, closingsQuery, oneDay, paymentsQuery } from "#ui/db/day-closing/reads.ts";
import { withStandings } from "#ui/db/day-closing/standing.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type ClosingContext = Acting & ClosingScope;

/** Amounts are in minor units. */
export interface FilingInput {
  readonly clientDayClosingId: string;
  readonly businessDate: BusinessDate;
  /**
   * Zero is a real count of an empty drawer, while undefined means that no count was entered.
   */
  readonly countedCash?: number | undefined;
  readonly openingFloat?: number | undefined;
  readonly notes?: string | undefined;
  /**
   * These enter the close through its lines only; they are not stored as a field of their own.
   */
  readonly unlinkedRefunds?: readonly UnlinkedRefund[] | undefined;
}

/** Closes the day for the whole store, with the payments as they are now. */
export async function fileDayClosing(
  database: TillDatabase,
  input: FilingInput,
  context: ClosingContext,
): Promise<DayClosing> {
  requireCapability(context, "day_closing.file", "Closing the day");
  const { actor, zone, currencyCode } = context;
  const day = oneDay(input.businessDate);

  // The payments are part of the transaction, or one that is saved at the same moment would be in no close.
  return database.write(["day_closings", "payments"], function* ({ day_closings: closings, payments: stored }) {
    const payments = yield* stored.find(paymentsQuery(context, day));
    // Each earlier close comes with its standing, such as accepted, waiting or refused, so the
    // rules can take into account what became of it.
    const filed = yield* withStandings(yield* closings.find(closingsQuery(context, day)));
    // One instant serves the rule on dates, the audit fields and `closedAt`, so they cannot
    // disagree when midnight passes during the close.
    const now = nowAsDateString();
    refuseClose(input, filed, businessDateInZone(now, zone));
    const contributions = [...contributionsOf(payments), ...unlinkedContributionsOf(input.unlinkedRefunds)];
    const lines = buildDayClosingLines(contributions, currencyCode);
    // Receipts and refunds are tested separately, because either sum can pass the limit while the
    // difference looks harmless: equal receipts and refunds net to zero however large they are.
    // The check must come after the summing, since payments that are small enough singly can add
    // up to too much.
    if (lines.some((line) => exceedsMoneyLimit(Math.max(line.receiptsAmount.amount, line.refundsAmount.amount)))) {
      refuse("lines", "takings_too_large", "This day's takings are too large to record.");
    }
    return yield* closings.insert({
      ...createdBy(actor, now),
      ...checkedFiling(input, context),
      lines,
      closedAt: now,
      closedById: actor.userId,
      closedByName: actor.name,
    });
  });
}

function checkedFiling(input: FilingInput, { brandId, storeId, currencyCode }: ClosingContext) {
  // A zero float becomes undefined here, but a zero count is kept: `openingFloat` 0 is dropped,
  // `countedCash` 0 becomes a money value.
  const { clientDayClosingId, businessDate, openingFloat, countedCash, notes } = checkedInput(createDayClosingSchema, {
    clientDayClosingId: input.clientDayClosingId,
    brandId,
    storeId,
    businessDate: input.businessDate,
    openingFloat: input.openingFloat ? money(input.openingFloat, currencyCode) : undefined,
    countedCash: input.countedCash === undefined ? undefined : money(input.countedCash, currencyCode),
    notes: input.notes,
  });
  // Absent values are left out as keys instead of being stored as undefined. A count of zero
  // passes the test, because a money value is an object and therefore truthy.
  return {
    brandId,
    storeId,
    clientDayClosingId,
    businessDate,
    ...(openingFloat && { openingFloat }),
    ...(countedCash && { countedCash }),
    ...(notes && { notes }),
  };
}

export interface AmendmentInput {
  readonly closingId: string;
  readonly countedCash: number;
  readonly reason: string;
}

/** Appends a corrected count. Nothing else of the close changes. */
export async function amendDayClosing(
  database: TillDatabase,
  input: AmendmentInput,
  context: ClosingContext,
): Promise<void> {
  requireCapability(context, "day_closing.amend", "Correcting a filed count");
  const { actor, currencyCode } = context;
  const id = input.closingId;

  await database.write(["day_closings"], function* ({ day_closings: closings }) {
    const closing = yield* closings.get(id);
    if (!closing) {
      throw appError("RECORD_NOT_FOUND", "That close is no longer on this terminal.", {
        collection: "day_closings",
        id,
      });
    }
    refuseAmendment(closing);
    const { countedCash, reason } = checkedInput(amendDayClosingSchema, {
      id,
      expectedVersion: closing.version,
      countedCash: money(input.countedCash, currencyCode),
      reason: input.reason,
    });
    const { amendments = [] } = closing;
    // The earlier instants are passed in so that the new amendment is the newest even when the
    // clock was set back.
    const amendedAt = instantOfNewest(amendments.map((earlier) => earlier.amendedAt));
    const amendment = { countedCash, ...amendedBy(actor), amendedAt, reason };
    // The patch replaces the whole array, so the earlier amendments must be copied into it or they
    // would be lost. The count first filed stays as it was.
    yield* patchWithAudit(closings, id, { amendments: [...amendments, amendment] }, actor);
  });
}
