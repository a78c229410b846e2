/*
 * Connects the selected garment to its form and turns what is done there into writes on the draft.
 * GarmentEditor leaves two parts to hooks: useClothRow builds the cloth row with its approval
 * dialog, and useProfiles builds the saved-measurement actions with theirs. The garment itself
 * lives in the draft and comes back through the props after a write, while the state kept here is
 * just which dialog is open. Writes name the garment by its orderDetailId, so one that finishes
 * late still lands on the garment it was started for.
 */
import { useState } from "react";
import { applyProfileToGarment } from "#shared/business/customers/apply-profile.ts";
import { withoutProfile } from "#shared/business/customers/from-profile.ts";
import { losesVariableAmounts, rowsReplacedBy, toProfileValues } from "#shared/business/customers/profile-values.ts";
import { mayBeAnothers } from "#shared/business/customers/provenance.ts";
import type { DraftLine } from "#shared/business/orders/price-draft.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { garmentIsUntouched } from "#shared/business/pricing/default-entries.ts";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import { lineNeedsApproval, lineStopsOrder } from "#shared/business/stock/stock-line.ts";
import { isProductionLine, offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { SavedProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { trialChangesByMeasurement$ } from "#ui/db/customer-profiles/trial-changes.ts";
import { setDraftClothOverride } from "#ui/db/orders/draft-cloth.ts";
import {
  clearProfileNotices,
  removeGarment,
  seedGarmentFromProfile,
  setGarmentProfileSource,
  undoProfileApply,
} from "#ui/db/orders/draft-garments.ts";
import { readDraft } from "#ui/db/orders/drafts.ts";
import { clothPendingText } from "#ui/features/cloth/cloth-notes.tsx";
import { clothAmountText, clothSummaryText } from "#ui/features/cloth/cloth-text.tsx";
import { ClothSection } from "#ui/features/cloth/ClothSection.tsx";
import type { ClothRow } from "#ui/features/garment-form/form-props.ts";
import { GarmentForm } from "#ui/features/garment-form/GarmentForm.tsx";
import { blockingIssuesOf, visibleIssues } from "#ui/features/garment-form/issues.ts";
import { ProfilePickerDialog } from "#ui/features/profiles/ProfilePickerDialog.tsx";
import { SaveProfileDialog } from "#ui/features/profiles/SaveProfileDialog.tsx";
import { GoodsApprovalDialog } from "#ui/features/stock-approval/GoodsApprovalDialog.tsx";
import { useCustomerProfiles, useProfilePrompt } from "#ui/hooks/order-form.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { focusAddGarment } from "#ui/screens/new-order/focus.ts";
import { trialDayErrorOf } from "#ui/screens/new-order/OrderDetails.tsx";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface GarmentEditorProps {
  readonly model: NewOrderModel;
  readonly selected: DraftLine;
  readonly chain: AttributeChain;
  readonly businessLine: BusinessLine;
}

/** Joins the garment form, its cloth and the saved measurements to the draft. */
export function GarmentEditor(props: GarmentEditorProps) {
  const { model, selected, chain, businessLine } = props;
  const { brand, store, zone, order, editor, writer, saving } = model;
  const { garment, result } = selected;
  const lineId = garment.orderDetailId;
  // One flag decides both which issues are visible and whether missing fields are marked, so the
  // two cannot disagree. It turns true once the garment's id is among the tried ones.
  const wasTried = editor.triedIds.includes(lineId);
  const issues = visibleIssues(result.issues, wasTried);
  const profiles = useProfiles(props);
  const cloth = useClothRow(props);
  const { calendarSystem, countryCode } = brand;
  const t = useStrings();
  // The garment's own date wins over the order's, and the trial day is checked against the result.
  // With the garment promised for the 12th and the order for the 15th, the trial is held against
  // the 12th.
  const promised = garment.promisedDeliveryDate ?? order.draft.promisedDeliveryDate;
  return (
    <>
      <GarmentForm
        {...profiles.formProps}
        garment={garment}
        number={selected.row.detailNumber}
        chain={chain}
        applied={result.appliedAttributes}
        storeId={store.id}
        currencyCode={brand.currencyCode}
        supportsRush={order.supportsRush}
        goodsLine={!isProductionLine(businessLine)}
        showsMissing={wasTried}
        issues={issues}
        blockingIssues={blockingIssuesOf(issues)}
        disabled={saving}
        cloth={cloth.row}
        trial={
          offersTrial(brand.businessLineWorkflow, businessLine)
            ? { calendarSystem, countryCode, zone, error: trialDayErrorOf(order, garment.trialDate, promised, t) }
            : undefined
        }
        // The picker may have opened by itself, and keeps the keys until it is closed.
        pendingFocusFieldId={profiles.isPicking ? undefined : editor.pendingFocusFieldId}
        onFieldFocused={editor.fieldFocused}
        onEntry={(entry) => writer.setEntry(lineId, entry)}
        onGarment={(change) => writer.changeGarment(lineId, change)}
        onDuplicate={() => void model.duplicate(lineId)}
        onRemove={() =>
          void writer.write("a garment could not be removed", (database, id) =>
            removeGarment(database, id, lineId).then(focusAddGarment),
          )
        }
      />
      {profiles.dialogs}
      {cloth.dialog}
    </>
  );
}

/**
 * Builds the cloth row for the form and, apart from it, the approval dialog, which GarmentEditor
 * renders beside the form and not inside it.
 */
function useClothRow({ model, selected: { garment, cloth: view } }: GarmentEditorProps) {
  const t = useStrings();
  const { brand, store, order, editor, writer, notices, saving } = model;
  const lineId = garment.orderDetailId;
  // Keeps the id of the garment and not a yes or no, so that selecting another garment cannot
  // carry the open dialog over to it.
  const [approvingId, setApprovingId] = useState<string>();
  // Either the cloth line to approve or something falsy, worked out again on each render. When the
  // cloth changes and the line no longer needs approval, the dialog goes away without being closed
  // by hand.
  const approving = approvingId === lineId && view && lineNeedsApproval(view) && view;
  // Clears a leftover id during the render. It cannot repeat, because the condition is false once
  // the id is undefined. Without it, going back to the first garment would open its dialog again.
  if (approvingId && !approving) setApprovingId(undefined);

  const row: ClothRow = {
    summary: clothSummaryText(view, garment.cloth, t),
    amount: clothAmountText(view),
    blocking: view && lineStopsOrder(view) ? 1 : 0,
    // Answers whether typed cloth is still unsettled. If it is, a notice says what is needed, the
    // editor is sent to this garment's cloth, and the caller gets true. With nothing pending it
    // returns false and has no effect.
    holdOpen() {
      const need = clothPendingOf(garment.typedCloth);
      if (!need) return false;
      notices.show({ text: clothPendingText(need, t) });
      editor.goTo({ kind: "cloth", lineId });
      return true;
    },
    content: (
      <ClothSection
        garmentId={lineId}
        pieces={garment.quantity}
        value={garment.cloth}
        view={view}
        catalogue={order.stock.catalogue}
        brand={brand}
        storeId={store.id}
        disabled={saving}
        canDiscount={order.canDiscount}
        refusesDiscount={!order.canDiscount}
        refusals={notices.current?.refusals?.find(({ garmentId }) => garmentId === lineId)?.clothIssues}
        typed={garment.typedCloth}
        onChoose={(choice) => writer.chooseCloth(lineId, choice)}
        onType={(typedCloth) => writer.changeGarment(lineId, (line) => ({ ...line, typedCloth }))}
        onApprove={() => setApprovingId(lineId)}
      />
    ),
  };
  const dialog = approving && (
    <GoodsApprovalDialog
      line={approving}
      onApprove={async (approval) => {
        // Awaited before the id is cleared, so the dialog stays up until the approval has been
        // dealt with.
        await writer.attempt((database, id) => setDraftClothOverride(database, id, lineId, approval));
        setApprovingId(undefined);
      }}
      onClose={() => setApprovingId(undefined)}
    />
  );
  // Cloth already chosen or typed keeps the row in view even when the order no longer offers
  // cloth. Otherwise the garment would carry cloth that the form gives no way to see or change.
  const isShown = order.offersCloth || garment.cloth !== undefined || garment.typedCloth !== undefined;
  return { row: isShown ? row : undefined, dialog };
}

/**
 * Works out which profile actions the garment allows and which dialog is open. `formProps` is
 * spread into GarmentForm, and `dialogs` is rendered after it.
 */
function useProfiles({ model, selected, chain, businessLine }: GarmentEditorProps) {
  const t = useStrings();
  const { can } = useSession();
  const { brand, store, zone, order, editor, writer, notices } = model;
  const { customerId } = order.draft;
  const { garment, result } = selected;
  const lineId = garment.orderDetailId;
  const { profiles, failed } = useCustomerProfiles(customerId, businessLine);
  // The condition is falsy without a customer or without profiles, so the trials are asked for
  // only when the picker has something to set them beside.
  const trialChanges = useTolerantStream(
    "the trials of earlier garments",
    trialChangesByMeasurement$,
    customerId && profiles.length > 0 && { brandId: brand.id, customerId },
  );
  const prompt = useProfilePrompt(businessLine);
  // One value for both dialogs, so the picker and the save dialog can never be open together.
  const [open, setOpen] = useState<"picker" | "save">();

  // Also decides the count that the form gets: without an offer it is undefined and not 0.
  const hasOffer = can("customer.view") && prompt !== "off" && profiles.length > 0;
  // Stricter than an offer. With two profiles and a prompt that is neither "off" nor "auto_open",
  // the form is told of 2 but the picker stays shut. A garment with entries of its own is left
  // alone too, since nobody asked to replace them.
  const isPromptable = hasOffer && prompt === "auto_open" && garmentIsUntouched(garment.entries, chain);
  // Set during the render, and stops by itself because `open` is then filled. After closing, only
  // the mark on the garment keeps this condition false, so each way out of the picker has to go
  // through `close`.
  if (!open && isPromptable && !garment.isProfileOffered) setOpen("picker");

  /** Marks the garment, because the picker opens by itself only once for each. */
  function close() {
    if (!garment.isProfileOffered) writer.changeGarment(lineId, (line) => ({ ...line, isProfileOffered: true }));
    setOpen(undefined);
  }

  // Closes as the last step inside the write, so a profile that could not be applied leaves the
  // picker open for another try. The promise is returned to the dialog and not dropped.
  const applyChosenProfile = (profile: CustomerProfile) =>
    writer.write("a profile could not be applied", async (database, id) => {
      const { businessLineWorkflow } = brand;
      // Starts from the entries that `withoutProfile` gives and not from the garment's present
      // ones, so that a second profile takes the place of the first and is not laid on top of it.
      const context = {
        chain,
        storeId: store.id,
        businessLineWorkflow,
        businessLine,
        pricingTier: garment.pricingTier,
        entries: withoutProfile(garment).entries,
      };
      await seedGarmentFromProfile(database, id, lineId, applyProfileToGarment(profile, context));
      close();
    });

  // Runs when the profile itself is already saved, so the dialog closes at once. A failure here
  // concerns only the link from the garment to that profile.
  function recordProfileSource(saved: SavedProfile) {
    close();
    void writer.write("the profile link could not be recorded on the garment", async (database, id) => {
      await setGarmentProfileSource(database, id, lineId, saved);
      // Reads the draft again after the link is written, so the notice goes out with the draft as
      // it now stands and not with the one from the last render.
      notices.show({ text: t.profileSaved, tone: "success" }, await readDraft(database, id));
    });
  }

  const undo = () =>
    void writer.write("a profile apply could not be undone", (database, id) => undoProfileApply(database, id, lineId));
  /** A size that cannot be read would be missing from what is saved. */
  function openSave() {
    // Searches the full list of issues and not the visible ones, so it also stops on a number that
    // the form has not complained about yet. The user is taken to that field and no dialog opens.
    const unread = result.issues.find(({ code }) => code === "number_unreadable");
    if (unread) editor.goTo({ kind: "garment", lineId, fieldId: unread.fieldId });
    else setOpen("save");
  }
  // An action that is not allowed is left undefined. Choosing a profile needs "customer.view";
  // saving one needs "customer.update" and a customer on the order, since the comparison fails
  // when there is none. Undo exists only while the garment still holds its entries from before the
  // profile.
  const formProps = {
    onApplyProfile: can("customer.view") ? () => setOpen("picker") : undefined,
    onSaveAsProfile: can("customer.update") && order.customer?.deletedAt === "" ? openSave : undefined,
    onUndoProfile: garment.entriesBeforeProfile && undo,
    onDismissProfileNotices: () =>
      void writer.write("profile notices could not be dismissed", (database, id) =>
        clearProfileNotices(database, id, lineId),
      ),
    sourceProfileLabel: garment.sourceProfileLabel,
    profileNotices: garment.profileNotices,
    savedProfileCount: hasOffer ? profiles.length : undefined,
    profilesUnavailable: failed,
  };
  // Closing the picker goes through `close` and marks the garment as offered, while cancelling the
  // save dialog only clears `open`. The picker gives the focus back only if no field is waiting
  // for it; otherwise the two would compete for it.
  const dialogs = (
    <>
      {open === "picker" && (
        <ProfilePickerDialog
          profiles={profiles}
          isUnavailable={failed}
          replacing={(profile) => rowsReplacedBy(profile, garment.entries, chain)}
          hasCustomer={customerId !== undefined}
          trialChanges={trialChanges}
          calendar={brand}
          zone={zone}
          onApply={applyChosenProfile}
          onClose={close}
          returnsFocus={() => editor.pendingFocusFieldId === undefined}
        />
      )}
      {open === "save" && (
        <SaveProfileDialog
          values={toProfileValues(result.appliedAttributes)}
          customerId={customerId ?? ""}
          businessLine={businessLine}
          source={profiles.find(({ id }) => id === garment.sourceProfileId)}
          mayBeAnothers={mayBeAnothers(garment, order.draft.garments)}
          measuredFrom={garment.sourceProfileMeasurementId}
          existing={profiles}
          losesVariableAmounts={losesVariableAmounts(result.appliedAttributes)}
          onSaved={recordProfileSource}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
  // GarmentEditor holds back the pending field focus while `isPicking` is true, and passes it on
  // once the picker has closed.
  return { formProps, dialogs, isPicking: open === "picker" };
}
