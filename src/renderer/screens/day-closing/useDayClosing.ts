import { useState } from "react";
import { type BusinessDate, businessDateSpan, shiftBusinessDate } from "#shared/utils/business-date.ts";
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
import { useInventoryOn, useIsNightIn } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { useAskedView } from "#ui/routes/asked-view.ts";
import { UNLINKED_WARNINGS } from "#ui/screens/day-closing/useUnlinkedRefunds.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The day that the screen shows, and what can be done with it. `file` and `amend` reject when the write fails. */
export function useDayClosing(context: ClosingContext, today: BusinessDate) {
  const t = useStrings();
  const { database } = useBoot();
  const isInventoryOn = useInventoryOn();
  const isNight = useIsNightIn(context.zone);
  const [chosenDay, setChosenDay] = useState<BusinessDate>();
  const [done, setDone] = useState<{ readonly closingId: string; readonly text: string }>();
  const [isFiling, setFiling] = useState(false);
  const [amendedId, setAmendedId] = useState<string>();

  useAskedView((view) => showDay(view !== null && businessDateSpan(view, today) > 0 ? view : undefined));

  const { brandId, storeId, zone, currencyCode } = context;
  const scope: ClosingScope = { brandId, storeId, zone, currencyCode };
  const booksArrived = useStream(booksArrived$, { brandId, storeId });
  const missed = useStream(missedDays$, booksArrived && { ...scope, today });
  const yesterday = shiftBusinessDate(today, -1);
  // After midnight, the evening's takings still have to be closed.
  const firstDay = isNight ? missed && (missed.includes(yesterday) ? yesterday : today) : today;
  // The link that opened the screen may just have asked for another.
  if (!chosenDay && firstDay) setChosenDay((chosen) => chosen ?? firstDay);
  const businessDate = chosenDay ?? today;
  const day = useFreshStream(closingForDay$, { brandId, storeId, businessDate });
  const isAmending = amendedId !== undefined && day?.closing?.id === amendedId;

  // In the morning the screen turns to the new day: whoever comes back in the evening would take the old one for it. Not at
  // midnight, when somebody may just have closed that day. A clock that was ahead can have left a day to come.
  const evening = isNight ? yesterday : today;
  const [shownOn, setShownOn] = useState(evening);
  if (shownOn !== evening) setShownOn(evening);
  if ((shownOn !== evening || businessDate > today) && !isFiling && !isAmending) showDay(undefined);

  // Head office may refuse a close or a correction a moment after it was saved.
  const isStillDone = day?.closing && day.closing.id === done?.closingId && !day.isDuplicate && !day.correctionRefused;

  function showDay(chosen: BusinessDate | undefined) {
    setChosenDay(chosen);
    setDone(undefined);
    setFiling(false);
    setAmendedId(undefined);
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
    isFiling,
    openFiling: () => {
      setDone(undefined);
      setFiling(true);
    },
    closeFiling: () => setFiling(false),
    isAmending,
    openAmending: (closingId: string) => {
      setDone(undefined);
      setAmendedId(closingId);
    },
    closeAmending: () => setAmendedId(undefined),
    file,
    amend,
  };
}
