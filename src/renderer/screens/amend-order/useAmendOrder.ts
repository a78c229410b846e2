import { useMemo, useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { copyOfCommittedGarment } from "#shared/business/pricing/copy-garment.ts";
import { defaultGarmentEntries } from "#shared/business/pricing/default-entries.ts";
import { blocksAmendment, droppedPricedOptions } from "#shared/business/pricing/dropped-options.ts";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { ClothPending } from "#shared/business/stock/draft-stock.ts";
import { lineStopsOrder } from "#shared/business/stock/stock-line.ts";
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import { canEditOrderDetail } from "#shared/business/workshop/garment-status.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TypedCloth } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import type { SavedProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { type AmendOutcome, setGarmentSource } from "#ui/db/orders/amend-garment.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { tillDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { designOfCopy } from "#ui/db/tappe/garment-designs.ts";
import { clothPendingText } from "#ui/features/cloth/cloth-notes.tsx";
import { CLOTH_GROUP_ID, QUANTITY_ID } from "#ui/features/garment-form/field-anchors.ts";
import type { GarmentChange } from "#ui/features/garment-form/form-props.ts";
import { blockingIssuesOf } from "#ui/features/garment-form/issues.ts";
import { type AmendMessages, failureMessages, missingInCopy } from "#ui/screens/amend-order/amend-messages.ts";
import {
  followStored,
  isRecordChanged,
  openAddition,
  openBlank,
  type OpenGarment,
  openStored,
  withCloth,
} from "#ui/screens/amend-order/open-garment.ts";
import { saveGarment } from "#ui/screens/amend-order/save-garment.ts";
import { useAmendCloth } from "#ui/screens/amend-order/useAmendCloth.ts";
import { useAmendDesigns } from "#ui/screens/amend-order/useAmendDesigns.ts";
import { type AmendRow, useAmendRows } from "#ui/screens/amend-order/useAmendRows.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface AmendSources {
  readonly view: OrderView;
  readonly brand: Brand;
  readonly chain: AttributeChain;
  readonly context: Acting;
}

export type AmendModel = ReturnType<typeof useAmendOrder>;

/** One garment is open at a time: a stored one that is still pending, or one being added. */
export function useAmendOrder(sources: AmendSources) {
  const { view, brand, chain, context } = sources;
  const { order, garments } = view;
  const { businessLine } = order;
  const { storeId } = context;
  const { currencyCode, businessLineWorkflow } = brand;
  const t = useStrings();
  const { database } = useBoot();

  const [held, setOpen] = useState<OpenGarment>();
  const [pane, setPane] = useState<"list" | "garment">("list");
  const [messages, setMessages] = useState<AmendMessages>({});
  const [pendingFocusFieldId, setPendingFocusFieldId] = useState<string>();
  const [discards, setDiscards] = useState(0);
  const [saving, setSaving] = useState(false);
  const isRunning = useRef(false);
  const setRunning = (isNow: boolean) => {
    isRunning.current = isNow;
    setSaving(isNow);
  };

  const storedOf = (id: string | undefined) => garments.find((garment) => garment.id === id);
  const open = held && followStored(held, storedOf(held.record.orderDetailId));
  if (open !== held) setOpen(open);

  const pricing = useMemo(
    () => ({ chain, storeId, currencyCode, businessLineWorkflow, businessLine }),
    [chain, storeId, currencyCode, businessLineWorkflow, businessLine],
  );
  const rows = useAmendRows(garments, open, pricing);
  const { designs, designWarnings } = useAmendDesigns(view, rows, chain);
  // No row is selected once another till has cancelled the open garment.
  const selected = rows.find(({ garment }) => garment.orderDetailId === open?.record.orderDetailId);
  const cloth = useAmendCloth(selected && open, { brand, storeId, businessLine });
  const isClothTouched = cloth.isChanged || cloth.pending !== undefined;
  const dirty = open !== undefined && selected !== undefined && (isRecordChanged(open) || isClothTouched);
  const hasTyped = dirty && (isClothTouched || open.record !== open.blank);
  const closedSale = !isProductionLine(businessLine);
  const closedNote = closedSale ? t.retClosedSale : order.cancelledAt ? t.errorAlreadyCancelled : undefined;
  const lockedIds = new Set(garments.filter((garment) => !canEditOrderDetail(garment)).map(({ id }) => id));

  const updateMessages = (change: AmendMessages) => setMessages((current) => ({ ...current, ...change }));

  function show(next: OpenGarment | undefined, nextMessages: AmendMessages = {}) {
    setOpen(next);
    setPane(next ? "garment" : "list");
    setMessages(nextMessages);
  }

  function edit(change: (current: OpenGarment) => OpenGarment) {
    // A new option is written before it is picked, and by then another garment may be open.
    const isSameGarment = (current: OpenGarment) => current.record.orderDetailId === open?.record.orderDetailId;
    setOpen((current) => (current && isSameGarment(current) ? change(current) : current));
    // "Saved" must not be shown above unsaved changes.
    if (messages.done) updateMessages({ done: undefined });
  }

  function refuseUnsaved() {
    setPane("garment");
    updateMessages({ notice: t.orderUnsavedGarment });
  }

  function askForCloth(pending: ClothPending) {
    setPane("garment");
    setPendingFocusFieldId(CLOTH_GROUP_ID);
    updateMessages({ notice: clothPendingText(pending, t) });
  }

  function load(id: string) {
    const stored = storedOf(id);
    if (lockedIds.has(id)) updateMessages({ notice: t.orderGarmentLocked });
    else show(stored && openStored(stored));
  }

  function select(id: string) {
    if (id === selected?.garment.orderDetailId) setPane("garment");
    else if (dirty) refuseUnsaved();
    else load(id);
  }

  function startNew() {
    if (dirty) refuseUnsaved();
    else show(openBlank(defaultGarmentEntries(chain)));
  }

  async function duplicate(): Promise<void> {
    if (dirty) {
      refuseUnsaved();
      return;
    }
    if (!open?.opened || isRunning.current) return;
    const copy = copyOfCommittedGarment(open.opened, pricing);
    // Until the copy is open, a save or a change would still be the original's.
    setRunning(true);
    try {
      const { designSetId, ...drawing } = await designOfCopy(database, open.opened, pricing);
      show(openAddition(copy, designSetId), { notCopied: missingInCopy(copy, open.opened, t), ...drawing });
    } catch (failure) {
      updateMessages({ error: errorText(renderError(failure, t)) });
    }
    setRunning(false);
  }

  function discard() {
    setDiscards(discards + 1);
    const id = open?.opened?.id;
    // Another till may have given the garment out meanwhile. Left open, its edits could be neither saved nor dropped.
    if (!id || lockedIds.has(id)) show(undefined, { notice: id && t.orderGarmentLocked });
    else load(id);
  }

  function goToIssues(issues: readonly GarmentIssue[]) {
    setPendingFocusFieldId(blockingIssuesOf(issues)[0]?.fieldId);
    updateMessages({ notice: t.orderBlockedAnnounce });
  }

  /** Shows what blocks the save, if anything. A lost priced option is left to the writer, which reports it itself. */
  function isReadyToSave({ record, opened }: OpenGarment, { result }: AmendRow): boolean {
    const dropped = droppedPricedOptions(opened?.appliedAttributes ?? [], result.appliedAttributes, record.entries);
    if (record.unreadQuantity !== undefined) {
      setPendingFocusFieldId(QUANTITY_ID);
      updateMessages({ notice: t.moneyRefusedBeforeSave });
    } else if (blocksAmendment(result.issues, dropped)) {
      goToIssues(result.issues);
    } else if (cloth.pending) {
      askForCloth(cloth.pending);
    } else if (cloth.isChanged && cloth.view && lineStopsOrder(cloth.view)) {
      setPendingFocusFieldId(CLOTH_GROUP_ID);
      updateMessages({ notice: cloth.view.state === "unavailable" ? t.orderBlockedAnnounce : t.clothStopOne });
    } else {
      return true;
    }
    return false;
  }

  function report(outcome: AmendOutcome, saved: OpenGarment, { result }: AmendRow): void {
    if (outcome.kind === "blocked") {
      goToIssues(outcome.issues);
    } else if (outcome.kind !== "saved") {
      updateMessages(failureMessages(outcome, result.tierChanged, t));
    } else if (saved.opened) {
      setOpen((current) => current && { ...current, cloth: undefined });
      updateMessages({ done: t.orderGarmentSaved });
    } else {
      show(undefined, { done: t.orderGarmentSaved });
    }
  }

  async function save() {
    if (!open || !selected || isRunning.current || !isReadyToSave(open, selected)) return;
    setRunning(true);
    setMessages(({ notCopied, isRedrawn, isNotCompared }) => ({ notCopied, isRedrawn, isNotCompared }));
    const captureDesign = tillDesignCapturer(database, order.brandId, chain);
    try {
      const outcome = await saveGarment(database, {
        orderId: order.id,
        open,
        context: { ...context, chain, businessLineWorkflow, captureDesign },
        onWritten: (written) =>
          setOpen((current) => (current?.opened?.id === written.id ? { ...current, ...openStored(written) } : current)),
      });
      report(outcome, open, selected);
    } catch (failure) {
      log.warn("orders", "could not amend the garment", { code: toAppError(failure).code });
      updateMessages({ error: errorText(renderError(failure, t)) });
    }
    setRunning(false);
  }

  async function recordSavedSizes(saved: SavedProfile): Promise<void> {
    updateMessages({ notice: undefined, done: t.profileSaved });
    if (!open?.opened) return;
    try {
      await setGarmentSource(database, open.opened.id, saved, context);
    } catch (failure) {
      log.warn("orders", "the profile link could not be recorded on the garment", { code: toAppError(failure).code });
    }
  }

  const changeGarment = (change: GarmentChange) => edit((current) => ({ ...current, record: change(current.record) }));

  return {
    ...sources,
    rows,
    designs,
    designWarnings,
    selected,
    /** The stored garment that is open; `undefined` while one is being added. */
    opened: selected && open?.opened,
    cloth,
    lockedIds,
    closedSale,
    /** Why nothing can be added to the order. */
    closedNote,
    dirty,
    /** Unlike `dirty`, false for a new garment in which nothing is answered yet. */
    hasTyped,
    saving,
    pane,
    messages,
    pendingFocusFieldId,
    /** Changes when what was typed is thrown away, so that the form forgets text that never became a value. */
    discards,
    select,
    startNew,
    duplicate,
    discard,
    save,
    refuseUnsaved,
    recordSavedSizes,
    showList: () => setPane("list"),
    fieldFocused: () => setPendingFocusFieldId(undefined),
    changeGarment,
    setEntry: (entry: GarmentEntry) =>
      changeGarment((record) => ({
        ...record,
        entries: [...record.entries.filter(({ fieldId }) => fieldId !== entry.fieldId), entry],
      })),
    pickDesign: (designSetId: string | undefined) => changeGarment((record) => ({ ...record, designSetId })),
    askForCloth,
    typeCloth: (typedCloth: TypedCloth | undefined) => edit((current) => ({ ...current, typedCloth })),
    chooseCloth: (choice: ClothChoice | undefined) => {
      edit((current) => withCloth(current, choice));
      if (messages.clothRefusals) updateMessages({ clothRefusals: undefined });
    },
  };
}
