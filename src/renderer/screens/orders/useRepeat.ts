import { useState } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import { log } from "#bridge/page/client.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { customerOfOrder } from "#ui/db/customers/same-customer.ts";
import { addConfiguredGarment, copyForNewOrder } from "#ui/db/orders/draft-garments.ts";
import { startDraft, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { canRepeat } from "#ui/features/order-actions/offers.ts";
import { standingPromise } from "#ui/features/order-rail/delivery-offset.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Starts a new order for the same customer from copies of the ticked garments, at today's prices. */
export function useRepeat({ order, garments }: OrderView, brand: Brand, onFailure: () => void) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const { session, can } = useSession();
  const navigate = useNavigate();
  const [selected, setSelected] = useState<readonly string[]>([]);
  const { businessLine, storeId } = order;

  const zone = useStoreZone();
  const chain = useAttributeChain(businessLine);
  const chosen = garments.filter(({ id }) => selected.includes(id));
  const task = useTask((failure) => {
    log.warn("orders", "could not start an order from these garments", { code: toAppError(failure).code });
    onFailure();
    return errorText(renderError(failure, t));
  });

  async function repeat() {
    if (!chain || !zone) return;
    const { currencyCode, businessLineWorkflow } = brand;
    const context = { chain, storeId, currencyCode, businessLineWorkflow, businessLine };
    const copies = await Promise.all(chosen.map((garment) => copyForNewOrder(database, garment, context)));
    const promisedDeliveryDate = standingPromise(terminal, zone);
    const branch = { brandId: brand.id, storeId };
    const { draft, hadTerms } = await startDraft(database, { ...branch, businessLine, promisedDeliveryDate }, zone);
    if (hadTerms) toast.warning(t.orderTermsLeft);
    await updateDraftHeader(database, draft.id, { customerId: (await customerOfOrder(database, order))?.id ?? "" });
    for (const copy of copies) await addConfiguredGarment(database, draft.id, copy);
    await navigate(`${ROUTES.newOrder.path}?draft=${draft.id}`);
  }

  return {
    chosen,
    error: task.error,
    canStart: chain !== undefined && zone !== undefined && !task.isBusy,
    isOffered: (garment: OrderDetail) => canRepeat(order, garment, session?.activeStoreId, can),
    toggle: (id: string) =>
      setSelected(selected.includes(id) ? selected.filter((one) => one !== id) : [...selected, id]),
    clear: () => setSelected([]),
    start: () => void task.run(repeat),
  };
}
