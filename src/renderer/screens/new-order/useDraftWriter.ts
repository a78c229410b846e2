import { useEffect, useEffectEvent, useRef } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import {
  type DraftHeader,
  draftIsEmpty,
  refreshLeftOverDraft,
  updateDraftHeader,
  withHeader,
} from "#ui/db/orders/drafts.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useDraftEdits } from "#ui/features/garment-form/useDraftEdits.ts";
import { standingPromise } from "#ui/features/order-rail/delivery-offset.ts";
import { useBusinessDateIn } from "#ui/hooks/frame.ts";
import { usePendingEdits } from "#ui/hooks/usePendingEdits.ts";
import type { Notices } from "#ui/screens/new-order/useNotice.ts";

type DraftWrite<Result> = (database: TillDatabase, draftId: string) => Promise<Result>;

/** Every edit of the draft on screen. Each write starts in the event that asks for it, so they land in that order. */
export function useDraftWriter(stored: OrderDraft, brand: Brand, zone: TradingZone, notices: Notices) {
  const { database, terminal } = useBoot();
  const [withPendingHeader, showUntilWritten] = usePendingEdits(stored);
  const failedEdits = useRef(0);
  const { draft, ...lineEdits } = useDraftEdits(withPendingHeader, (failure, logMessage) => {
    failedEdits.current += 1;
    notices.reportFailedWrite(failure, logMessage);
  });
  const { id } = stored;

  function refreshDraft() {
    if (!draftIsEmpty(stored)) return;
    refreshLeftOverDraft(database, id, standingPromise(terminal, zone), zone).catch((failure: unknown) =>
      notices.reportFailedWrite(failure, "an order left from an earlier day could not be refreshed"),
    );
  }

  /** Rejects, for a dialog that shows its own failure. */
  function attempt<Result>(work: DraftWrite<Result>): Promise<Result> {
    // The first edit marks a left-over draft as today's, and a computer that has just woken may not have noticed the
    // new day.
    refreshDraft();
    return work(database, id).catch((failure: unknown) => {
      failedEdits.current += 1;
      throw failure;
    });
  }

  /** Never rejects: a failure becomes the screen's notice. */
  async function write<Result>(failureLog: string, work: DraftWrite<Result>): Promise<Result | void> {
    return attempt(work).catch((failure: unknown) => notices.reportFailedWrite(failure, failureLog));
  }

  const setHeader = (header: DraftHeader) =>
    showUntilWritten(
      (shown) => (shown.id === id ? withHeader(shown, header) : shown),
      write("the order's details could not be saved", () => updateDraftHeader(database, id, header)),
    );

  const today = useBusinessDateIn(zone);
  const onNewDraftOrDay = useEffectEvent(refreshDraft);
  useEffect(() => {
    onNewDraftOrDay();
    // What was typed just before midnight counts as left over only now.
    const later = setTimeout(() => onNewDraftOrDay(), HOUR_MS);
    return () => clearTimeout(later);
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- these two changes are what it is for
  }, [id, today]);

  const [onlyLine, ...otherLines] = brand.enabledBusinessLines;
  const defaultLine = !stored.businessLine && otherLines.length === 0 ? onlyLine : undefined;
  const setDefaultLine = useEffectEvent(() => setHeader({ businessLine: defaultLine }));
  useEffect(() => {
    if (defaultLine) setDefaultLine();
  }, [defaultLine]);

  return {
    draft: draft ?? stored,
    ...lineEdits,
    attempt,
    write,
    setHeader,
    countFailedEdits: () => failedEdits.current,
  };
}
