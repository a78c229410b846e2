import { useState } from "react";
import { type BusinessDate, isNightIn, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { booksArrived$, closingForDay$, type ClosingScope, missedDays$ } from "#ui/db/day-closing/reads.ts";
import {
  amendDayClosing,
  type AmendmentInput,
  type ClosingContext,
  fileDayClosing,
  type FilingInput,
} from "#ui/db/day-closing/writes.ts";
import { unlinkedRefundsOn } from "#ui/db/returns/online-reads.ts";
import { useInventoryOn } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { UNLINKED_WARNINGS } from "#ui/screens/day-closing/useUnlinkedRefunds.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The day that the screen shows, and what can be done with it. `file` and `amend` reject when the write fails. */
export function useDayClosing(context: ClosingContext, today: BusinessDate) {
  const t = useStrings();
  const { database } = useBoot();
  const isInventoryOn = useInventoryOn();
  const [chosenDay, setChosenDay] = useState<BusinessDate>();
  const [done, setDone] = useState<{ readonly closingId: string; readonly text: string }>();
  const [isFiling, setFiling] = useState(false);

  const { brandId, storeId, zone, currencyCode } = context;
  const scope: ClosingScope = { brandId, storeId, zone, currencyCode };
  const booksArrived = useStream(booksArrived$, { brandId, storeId });
  const missed = useStream(missedDays$, booksArrived && { ...scope, today });
  const yesterday = shiftBusinessDate(today, -1);
  // After midnight, the evening's takings still have to be closed. Once shown, a day stays until another is chosen.
  const firstDay = isNightIn(currentInstant(), zone)
    ? missed && (missed.includes(yesterday) ? yesterday : today)
    : today;
  if (!chosenDay && firstDay) setChosenDay(firstDay);
  const businessDate = chosenDay ?? today;
  const day = useFreshStream(closingForDay$, { brandId, storeId, businessDate });
  // Head office may refuse a close or a correction a moment after it was saved.
  const isStillDone = day?.closing && day.closing.id === done?.closingId && !day.isDuplicate && !day.correctionRefused;

  function showDay(chosen: BusinessDate) {
    setChosenDay(chosen);
    setDone(undefined);
    setFiling(false);
  }

  async function file(input: FilingInput) {
    const unlinked = isInventoryOn ? await unlinkedRefundsOn(input.businessDate) : undefined;
    const unlinkedRefunds = unlinked?.status === "ok" ? unlinked.value.items : undefined;
    const { id } = await fileDayClosing(database, { ...input, unlinkedRefunds }, context);
    const isComplete = !unlinked || unlinked.status === "ok";
    const text = isComplete ? t.dayClosingDone : `${t.dayClosingDone} ${t[UNLINKED_WARNINGS[unlinked.status]]}`;
    setDone({ closingId: id, text });
  }

  async function amend(input: AmendmentInput) {
    await amendDayClosing(database, input, context);
    setDone({ closingId: input.closingId, text: t.dayClosingAmendDone });
  }

  return {
    scope,
    businessDate,
    booksArrived,
    done: isStillDone ? done?.text : undefined,
    /** `undefined` while it loads, or while the day to show first is not known yet. */
    day: booksArrived && !chosenDay ? undefined : day,
    missed,
    showDay,
    clearDone: () => setDone(undefined),
    isFiling,
    openFiling: () => {
      setDone(undefined);
      setFiling(true);
    },
    closeFiling: () => setFiling(false),
    file,
    amend,
  };
}
