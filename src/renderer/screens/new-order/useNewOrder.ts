/*
 * Joins the parts of the new-order screen into one model of state and actions. The stored draft
 * passes through the writer, which lays pending edits over it, and the order, editor and taking
 * are worked out from that result. Actions write through the writer, so that a failure becomes a
 * notice, and then move the editor or the focus. Discarding is the exception: it rejects to its
 * caller. While `saving` is set, recalling, parking and finishing are blocked.
 */
import { useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { changeToUndo } from "#shared/business/customers/other-customer.ts";
import { isUnreadNumber } from "#shared/business/orders/order-obstacles.ts";
import { defaultGarmentEntries } from "#shared/business/pricing/default-entries.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";
import { leaveTypedWork } from "#ui/components/typed-work.ts";
import {
  addConfiguredGarment,
  addDraftGarment,
  copyForNewOrder,
  duplicateGarment,
} from "#ui/db/orders/draft-garments.ts";
import { discardDraft, draftIsEmpty, keepMeasurements, undoCustomer } from "#ui/db/orders/drafts.ts";
import { firstFieldIdOf } from "#ui/features/garment-form/field-anchors.ts";
import { hideChangeDue } from "#ui/features/payments/change-due.tsx";
import { type OrderPrinter, usePrintOrder } from "#ui/features/printing/usePrintOrder.ts";
import { useDesignWarnings } from "#ui/features/tappe/useDesignWarnings.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { focusAfterCustomer, focusCustomerBox, focusOrderStart, useFocusMoves } from "#ui/screens/new-order/focus.ts";
import { useDraftWriter } from "#ui/screens/new-order/useDraftWriter.ts";
import { useEditor } from "#ui/screens/new-order/useEditor.ts";
import { useNotice } from "#ui/screens/new-order/useNotice.ts";
import type { OpenDraft } from "#ui/screens/new-order/useOpenDraft.ts";
import { type Counter, type OrderInProgress, useOrderInProgress } from "#ui/screens/new-order/useOrderInProgress.ts";
import { useTakeOrder } from "#ui/screens/new-order/useTakeOrder.ts";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";

export type NewOrderModel = ReturnType<typeof useNewOrder>;

export function useNewOrder(counter: Counter, drafts: OpenDraft, stored: OrderDraft) {
  const { brand, store, zone } = counter;
  const { database } = useBoot();
  const navigate = useNavigate();
  const [saving, setSaving] = useState(false);
  // A ref, because it changes at once: a second press may come before the next rendering, when
  // state would still hold the old value.
  const isAdding = useRef(false);
  const notices = useNotice(stored);
  const writer = useDraftWriter(stored, brand, zone, notices);
  const order = useOrderInProgress(writer.draft, counter, saving);
  const editor = useEditor(order, drafts.opensOnParked);
  const printer = usePrintOrder(brand);
  const taking = useTakeOrder({ brand, order, drafts, editor, notices, writer, printer, setSaving });
  const { draft, chain } = order;
  const designWarnings = useDesignWarnings(draft, chain);

  /**
   * Ignores the second press of a double press, which would add another garment. `add` returns whether a field of the
   * garment takes the focus.
   */
  async function addOnce(failureLog: string, add: () => Promise<boolean | void>) {
    if (isAdding.current) return;
    isAdding.current = true;
    // `write` does not reject, so a failed add still reaches the next line and the buttons work
    // again.
    await typeAhead(() => writer.write(failureLog, add));
    isAdding.current = false;
  }

  const addGarment = () =>
    addOnce("a garment could not be added", async () => {
      // Without a chain there are no default entries to start from, so nothing is added and no
      // field takes the focus.
      if (!chain) return false;
      const lineId = await addDraftGarment(database, draft.id, "normal", defaultGarmentEntries(chain));
      const firstFieldId = firstFieldIdOf(chain);
      editor.show(lineId, firstFieldId);
      return firstFieldId !== undefined;
    });

  const duplicate = (lineId: string) =>
    addOnce("a garment could not be duplicated", async () => {
      const copyId = await duplicateGarment(database, draft.id, lineId);
      // No field id is passed, so the copy is shown without moving the focus into its form.
      if (copyId) editor.show(copyId);
    });

  /** Appends copies of garments of earlier orders, at today's prices. */
  const pullIn = (garments: readonly OrderDetail[]) =>
    writer.write("garments could not be repeated", async () => {
      const { businessLine } = draft;
      if (!chain || !businessLine) return;
      const { currencyCode, businessLineWorkflow } = brand;
      const context = { chain, storeId: store.id, currencyCode, businessLineWorkflow, businessLine };
      // One at a time, so the copies are appended in the order given. With three garments, the
      // first copy is shown as soon as it is stored, while the other two are still being added.
      for (const [at, garment] of garments.entries()) {
        const copy = await copyForNewOrder(database, garment, context);
        const lineId = await addConfiguredGarment(database, draft.id, copy);
        if (at === 0) editor.show(lineId);
      }
      // The earlier order may have been another person's.
      if (draft.customerId) writer.setHeader({ customerId: draft.customerId });
    });

  // Both buttons go, and the quantity beside them must not take the next keys.
  function keepMeasurementsForCustomer() {
    void writer.write("the measurements that left could not be brought back", keepMeasurements);
    focusAfterCustomer(true, true);
  }

  function undoCustomerChange() {
    void writer.write("a change of the customer could not be undone", undoCustomer);
    // `draft` is still the one of this rendering, so the change can be read although its undoing
    // has already begun. If it names a customer, the focus moves on as after choosing one;
    // otherwise it goes to the customer box.
    if (changeToUndo(draft)?.customerId) focusAfterCustomer(true, true);
    else focusCustomerBox();
  }

  /** Returns whether the papers may be printed, or leads to what is in the way. */
  function isReadable(): boolean {
    // Only a number that could not be read stops the papers. An order with other obstacles can
    // still be printed. An obstacle without a place gives just the notice.
    const obstacle = order.obstacles.find(isUnreadNumber);
    if (obstacle) notices.show({ text: obstacle.text });
    if (obstacle?.place) editor.goTo(obstacle.place);
    return obstacle === undefined;
  }

  function recall(parked: OrderDraft) {
    if (saving) return;
    // A new customer may be half entered.
    leaveTypedWork(() => {
      // With the list its focus would go to the button that removes the customer, and so would a second Enter.
      document.activeElement?.closest<HTMLElement>("[tabindex='-1']")?.focus({ preventScroll: true });
      editor.setShowParked(false);
      drafts.open(parked);
      focusOrderStart();
    });
  }

  /** Rejects, for the confirmation to show. */
  async function discard() {
    // The hold is set before the deletion starts and released only if that fails. After a success
    // it stays, as the screen is left.
    drafts.hold(true);
    try {
      await discardDraft(database, draft.id);
    } catch (failure) {
      drafts.hold(false);
      throw failure;
    }
    // Replaces the history entry, so that going back does not lead to the discarded order.
    void navigate(ROUTES.home.path, { replace: true });
  }

  // Nothing needs saving here, since each edit is written when it is made. The draft simply stays
  // behind.
  const park = () => void navigate(ROUTES.home.path);
  function toggleParked() {
    // `editor.showParked` keeps the value of this rendering, so below this call it still tells
    // whether the list was open before.
    editor.setShowParked(!editor.showParked);
    // The closing list had the focus.
    if (editor.showParked) focusOrderStart();
  }
  useShortcut("parked", toggleParked);
  useShortcut("park", park, !saving);
  useShortcut("finish", taking.take, !saving);

  const isBegun = !draftIsEmpty(draft);
  // Depends on whether the order is begun, not on the draft, so it runs on that change and not on
  // every edit.
  useEffect(() => {
    if (isBegun) hideChangeDue();
  }, [isBegun]);

  useFocusMoves();
  // When the screen opens on the parked orders, the focus is not drawn away to the start of the
  // order.
  useEffect(() => {
    if (!drafts.opensOnParked) focusOrderStart();
  }, [drafts.opensOnParked]);

  return {
    brand,
    store,
    zone,
    saving,
    notices,
    writer,
    order,
    designWarnings,
    editor,
    taking,
    printer,
    ...draftPrints(order, printer, isReadable),
    addGarment,
    duplicate,
    pullIn,
    keepMeasurements: keepMeasurementsForCustomer,
    undoCustomerChange,
    recall,
    discard,
    park,
    toggleParked,
    startNotice: drafts.startNotice,
  };
}

/** The papers of an order that is not taken yet. Each is `undefined` while there is nothing to print. */
function draftPrints({ draft, chain, bill }: OrderInProgress, printer: OrderPrinter, isReadable: () => boolean) {
  // Needs both the bill and the chain; until then neither print action exists. `isReadable` is
  // asked at each press, so an unread number leads to its field instead of to the printer.
  const papers = bill && chain && { bill, chain, draft };
  return {
    printPreBill: papers && (() => void (isReadable() && printer.printDraftBundle(papers))),
    printGarment:
      papers && printer.draftTicketsAvailable(draft.businessLine)
        ? (lineId: string) => void (isReadable() && printer.printDraftTicket(papers, lineId))
        : undefined,
  };
}
