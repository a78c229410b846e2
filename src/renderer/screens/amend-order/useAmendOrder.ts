/*
 * Holds the state of the amend-order screen and the actions that change it. The stored garments
 * and the one open garment are priced together into rows; from the selected row follow the cloth
 * check and the dirty flag that guards selecting, adding and copying. Edits to the garment stay in
 * local state until save, which looks for obstacles, hands the garment to the writers and turns
 * their outcome into messages. Live changes from other tills are merged into the open garment
 * during render.
 */
import { useMemo, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { copyOfCommittedGarment } from "#shared/business/pricing/copy-garment.ts";
import { defaultGarmentEntries } from "#shared/business/pricing/default-entries.ts";
import type { ClothPending } from "#shared/business/stock/draft-stock.ts";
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
import type { GarmentChange } from "#ui/features/garment-form/form-props.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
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
import { blockedBy, clothMissing, firstObstacle, type SaveObstacle } from "#ui/screens/amend-order/save-obstacles.ts";
import { useAmendCloth } from "#ui/screens/amend-order/useAmendCloth.ts";
import { useAmendDesigns } from "#ui/screens/amend-order/useAmendDesigns.ts";
import { type AmendRow, useAmendRows } from "#ui/screens/amend-order/useAmendRows.ts";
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
  const [triedId, setTriedId] = useState("");
  const write = useWrite("orders");

  const storedOf = (id: string | undefined) => garments.find((garment) => garment.id === id);
  const open = held && followStored(held, storedOf(held.record.orderDetailId));
  // Setting state during render makes React render again at once with the merged garment. This
  // ends only because followStored returns the same object when there is nothing to take over; a
  // fresh object each time would loop.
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
  // A garment being added is dirty from the start, since isRecordChanged holds whenever there is
  // no stored garment. One whose row has gone is not dirty, so it cannot keep the user from
  // opening another.
  const dirty = open !== undefined && selected !== undefined && (isRecordChanged(open) || isClothTouched);
  // Compares by identity: a blank garment keeps its first record object until an edit replaces it.
  // A copy has no blank, so it counts as typed at once.
  const hasTyped = dirty && (isClothTouched || open.record !== open.blank);
  const closedSale = !isProductionLine(businessLine);
  const closedNote = closedSale ? t.retClosedSale : order.cancelledAt ? t.errorAlreadyCancelled : undefined;
  const lockedIds = new Set(garments.filter((garment) => !canEditOrderDetail(garment)).map(({ id }) => id));

  const updateMessages = (change: AmendMessages) => setMessages((current) => ({ ...current, ...change }));

  function show(next: OpenGarment | undefined, nextMessages: AmendMessages = {}) {
    setOpen(next);
    setPane(next ? "garment" : "list");
    setMessages(nextMessages);
    write.forgetError();
  }

  function edit(change: (current: OpenGarment) => OpenGarment) {
    // A new option is written before it is picked, and by then another garment may be open.
    const isSameGarment = (current: OpenGarment) => current.record.orderDetailId === open?.record.orderDetailId;
    setOpen((current) => (current && isSameGarment(current) ? change(current) : current));
    // "Saved" must not be shown above unsaved changes.
    if (messages.done) updateMessages({ done: undefined });
  }

  function stopAt({ notice, fieldId }: SaveObstacle) {
    setPane("garment");
    setPendingFocusFieldId(fieldId);
    updateMessages({ notice });
  }
  const refuseUnsaved = () => stopAt({ notice: t.orderUnsavedGarment });

  // A locked garment leaves the present one open and only adds a notice. An id that is no longer
  // in the order closes the form, because show then gets undefined.
  function load(id: string) {
    const stored = storedOf(id);
    if (lockedIds.has(id)) updateMessages({ notice: t.orderGarmentLocked });
    else show(stored && openStored(stored));
  }

  function select(id: string) {
    // Choosing the open garment again only brings its pane forward; loading it would throw away
    // what was typed.
    if (id === selected?.garment.orderDetailId) setPane("garment");
    else if (dirty) refuseUnsaved();
    else load(id);
  }

  function startNew() {
    if (dirty) refuseUnsaved();
    else show(openBlank(defaultGarmentEntries(chain)));
  }

  async function duplicate(): Promise<void> {
    const original = open?.opened;
    if (dirty) refuseUnsaved();
    else if (original) {
      await write.run("could not copy the garment", async () => {
        const copy = copyOfCommittedGarment(original, pricing);
        // Awaited before show, so that the copy opens with its design in place and a failed read
        // leaves the present garment open. What is returned besides the design id goes into the
        // messages.
        const { designSetId, ...drawing } = await designOfCopy(database, original, pricing);
        show(openAddition(copy, designSetId), { notCopied: missingInCopy(copy, original, t), ...drawing });
      });
    }
  }

  function discard() {
    setDiscards(discards + 1);
    // A garment being added has no stored id, so it is closed without a notice. A stored one is
    // loaded afresh from the order.
    const id = open?.opened?.id;
    // Another till may have given the garment out meanwhile. Left open, its edits could be neither saved nor dropped.
    if (!id || lockedIds.has(id)) show(undefined, { notice: id && t.orderGarmentLocked });
    else load(id);
  }

  function report(outcome: AmendOutcome, saved: OpenGarment, { result }: AmendRow): void {
    if (outcome.kind === "blocked") {
      stopAt(blockedBy(outcome.issues, t));
    } else if (outcome.kind !== "saved") {
      updateMessages(failureMessages(outcome, result.tierChanged, t));
    } else if (saved.opened) {
      // Written answers were already taken over by onWritten, so only the cloth edit is left to
      // drop. After a refusal this line is not reached, and the cloth edit stays for another try.
      setOpen((current) => current && { ...current, cloth: undefined });
      updateMessages({ done: t.orderGarmentSaved });
    } else {
      show(undefined, { done: t.orderGarmentSaved });
    }
  }

  async function save(): Promise<void> {
    if (!open || !selected) return;
    // Set before the check, so that missing answers in a new garment show as errors even when an
    // obstacle stops the save.
    setTriedId(selected.garment.orderDetailId);
    const obstacle = firstObstacle(open, selected, cloth, t);
    if (obstacle) {
      stopAt(obstacle);
      return;
    }
    await write.run("could not amend the garment", async () => {
      // Keeps only these three, so that a notice or error from an earlier attempt is gone before
      // the new outcome arrives.
      setMessages(({ notCopied, isRedrawn, isNotCompared }) => ({ notCopied, isRedrawn, isNotCompared }));
      const captureDesign = tillDesignCapturer(database, order.brandId, chain);
      const outcome = await saveGarment(database, {
        orderId: order.id,
        open,
        context: { ...context, chain, businessLineWorkflow, captureDesign },
        // Runs after a write, before the outcome is reported. The cloth edit survives the spread,
        // since openStored sets only the record and the stored garment. The id check keeps a late
        // write from replacing another garment opened meanwhile.
        onWritten: (written) =>
          setOpen((current) => (current?.opened?.id === written.id ? { ...current, ...openStored(written) } : current)),
      });
      report(outcome, open, selected);
    });
  }

  async function recordSavedSizes(saved: SavedProfile): Promise<void> {
    updateMessages({ notice: undefined, done: t.profileSaved });
    // A garment being added has no stored line yet that could carry the link.
    if (!open?.opened) return;
    try {
      await setGarmentSource(database, open.opened.id, saved, context);
    } catch (failure) {
      // The profile itself is saved by now, so a failed link is only logged and the done message
      // stays.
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
    /** What is still missing in a garment that is being added is no error before somebody has tried to save it. */
    triedIds: [...garments.map(({ id }) => id), triedId],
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
    saving: write.isBusy,
    pane,
    messages: { ...messages, error: messages.error ?? write.error },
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
    // Clears the request; otherwise asking for the same field twice would leave the state
    // unchanged and cause no new focus.
    fieldFocused: () => setPendingFocusFieldId(undefined),
    changeGarment,
    // The earlier answer to the field is removed first, so that the field is not answered twice.
    // The new one goes to the end: answering a in [a, b] gives [b, a].
    setEntry: (entry: GarmentEntry) =>
      changeGarment((record) => ({
        ...record,
        entries: [...record.entries.filter(({ fieldId }) => fieldId !== entry.fieldId), entry],
      })),
    pickDesign: (designSetId: string | undefined) => changeGarment((record) => ({ ...record, designSetId })),
    askForCloth: (pending: ClothPending) => stopAt(clothMissing(pending, t)),
    typeCloth: (typedCloth: TypedCloth | undefined) => edit((current) => ({ ...current, typedCloth })),
    chooseCloth: (choice: ClothChoice | undefined) => {
      edit((current) => withCloth(current, choice));
      // The refusals were about the choice that has just been replaced.
      if (messages.clothRefusals) updateMessages({ clothRefusals: undefined });
    },
  };
}
