import { useEffect, useEffectEvent, useState } from "react";
import { useLocation, useSearchParams } from "react-router";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { draftIsEmpty, hasTerms, isLeftOver, startDraft } from "#ui/db/orders/drafts.ts";
import { standingPromise } from "#ui/features/order-rail/delivery-offset.ts";
import { useDraft } from "#ui/hooks/drafts.ts";

interface DraftScope extends Branch {
  readonly zone: TradingZone;
}

/** The draft in the URL does not exist on this till, or what was agreed with somebody who has left was removed. */
type StartNotice = "orderDraftGone" | "orderTermsLeft";

export interface OpenDraft {
  /** Between two drafts it is still the earlier one, so that the screen never goes blank. `undefined` only at first. */
  readonly draft: OrderDraft | undefined;
  /** What to tell of an order that has no garment yet. */
  readonly startNotice: StartNotice | undefined;
  readonly opensOnParked: boolean;
  readonly open: (draft: OrderDraft) => void;
  readonly startNext: (businessLine: BusinessLine | undefined) => Promise<OrderDraft>;
  /** While held, the draft may vanish without being replaced: the screen itself is taking or discarding it. */
  readonly hold: (isHeld: boolean) => void;
}

/** Subscribes to the draft in the URL, and starts one when there is none. */
export function useOpenDraft({ brandId, storeId, zone }: DraftScope): OpenDraft {
  const { database, terminal } = useBoot();
  const [params, setParams] = useSearchParams();
  // Opening an order replaces the address, and with it what the key that led here asked for.
  const [opensOnParked] = useState(asksForParked(useLocation().state));
  const id = params.get("draft") || undefined;
  const stored = useDraft(id);
  const isOwn = stored?.storeId === storeId;
  /** Shown until it has been read. */
  const [opened, setOpened] = useState<OrderDraft>();
  if (opened && stored !== undefined) setOpened(undefined);

  const [last, keep] = useState<OrderDraft>();
  const current = isOwn ? stored : opened;
  const [notice, setNotice] = useState<{ readonly draftId: string; readonly key: StartNotice }>();
  if (current && current !== last) {
    keep(current);
    const isForNextCustomer =
      last?.id === current.id &&
      (draftIsEmpty(last) ? isLeftOver(last, current.updatedAt, zone) : draftIsEmpty(current));
    if (isForNextCustomer && hasTerms(last)) setNotice({ draftId: current.id, key: "orderTermsLeft" });
    else if (current.garments.length > 0) setNotice(undefined);
  }

  const [isHeld, hold] = useState(false);
  const [failed, fail] = useState<{ readonly error: unknown }>();
  if (failed) throw failed.error;

  function open(draft: OrderDraft) {
    setOpened(draft);
    setParams({ draft: draft.id }, { replace: true });
  }
  const startNext = (businessLine?: BusinessLine) =>
    startDraft(
      database,
      { brandId, storeId, businessLine, promisedDeliveryDate: standingPromise(terminal, zone) },
      zone,
    ).then(({ draft: started, hadTerms }) => {
      if (hadTerms) setNotice({ draftId: started.id, key: "orderTermsLeft" });
      return started;
    });

  const isMissing = stored !== undefined && !isOwn;
  const needsDraft = !isHeld && (id === undefined || isMissing);
  const start = useEffectEvent(() => startNext());
  const openStarted = useEffectEvent((draft: OrderDraft) => {
    // One that was on screen has been taken.
    if (isMissing && last?.id !== id) setNotice({ draftId: draft.id, key: "orderDraftGone" });
    open(draft);
  });
  useEffect(() => {
    if (!needsDraft) return undefined;
    let isWanted = true;
    start().then(
      (draft) => isWanted && openStarted(draft),
      (error: unknown) => fail({ error }),
    );
    return () => {
      isWanted = false;
    };
  }, [needsDraft]);

  const draft = current ?? last;
  const startNotice = notice && notice.draftId === draft?.id ? notice.key : undefined;
  return { draft, startNotice, opensOnParked, open, startNext, hold };
}

const asksForParked = (state: unknown): boolean =>
  typeof state === "object" && state !== null && "parked" in state && state.parked === true;
