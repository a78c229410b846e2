/*
 * Gathers what a new order needs, one step per component: first the brand, store and time zone,
 * then the open draft, then the model that the view works with. Hooks cannot be called
 * conditionally, so a hook that needs loaded data sits in a child that is mounted only once the
 * data is there. Until then the loading screen is shown.
 */
import { useEffect } from "react";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { useActiveStore, useBrand, useStoreZoneOf } from "#ui/hooks/frame.ts";
import { NewOrderView } from "#ui/screens/new-order/NewOrderView.tsx";
import { useNewOrder } from "#ui/screens/new-order/useNewOrder.ts";
import { type OpenDraft, useOpenDraft } from "#ui/screens/new-order/useOpenDraft.ts";
import type { Counter } from "#ui/screens/new-order/useOrderInProgress.ts";

export function NewOrderScreen() {
  const brand = useBrand();
  const store = useActiveStore();
  const zone = useStoreZoneOf(brand, store);
  // Its first field has the focus only when the order has been read, and beneath the finder never.
  useEffect(() => {
    if (!openModal()) void typeAhead(() => true);
  }, []);
  // The key remounts everything below for another store, so no draft state of one store is carried
  // into the next.
  return brand && store && zone ? <AtCounter key={store.id} counter={{ brand, store, zone }} /> : <ScreenLoading />;
}

function AtCounter({ counter }: { readonly counter: Counter }) {
  const drafts = useOpenDraft({ brandId: counter.brand.id, storeId: counter.store.id, zone: counter.zone });
  return drafts.draft ? <WithDraft counter={counter} drafts={drafts} draft={drafts.draft} /> : <ScreenLoading />;
}

interface WithDraftProps {
  readonly counter: Counter;
  readonly drafts: OpenDraft;
  readonly draft: OrderDraft;
}

/**
 * Mounted only with a draft in hand, so `useNewOrder` never has to deal with a missing one.
 */
function WithDraft({ counter, drafts, draft }: WithDraftProps) {
  return <NewOrderView model={useNewOrder(counter, drafts, draft)} />;
}
