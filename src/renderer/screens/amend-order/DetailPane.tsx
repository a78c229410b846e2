import Shirt from "lucide-react/icons/shirt";
import { type ReactNode, useState } from "react";
import { losesVariableAmounts, toProfileValues } from "#shared/business/customers/profile-values.ts";
import { mayBeAnothers } from "#shared/business/customers/provenance.ts";
import { calculateClothTotal } from "#shared/business/orders/order-figures.ts";
import { lineNeedsApproval, lineStopsOrder } from "#shared/business/stock/stock-line.ts";
import { supportsRushPricing } from "#shared/business/workshop/business-line-workflow.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Empty, EmptyDescription, EmptyHeader } from "#ui/components/Empty.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { customerOfOrder$ } from "#ui/db/customers/same-customer.ts";
import { clothAmountText, clothSummaryText } from "#ui/features/cloth/cloth-text.tsx";
import { ClothSection } from "#ui/features/cloth/ClothSection.tsx";
import type { ClothRow } from "#ui/features/garment-form/form-props.ts";
import { GarmentForm } from "#ui/features/garment-form/GarmentForm.tsx";
import { blockingIssuesOf, visibleIssues } from "#ui/features/garment-form/issues.ts";
import { OverForm } from "#ui/features/garment-form/OverForm.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import { SaveProfileDialog } from "#ui/features/profiles/SaveProfileDialog.tsx";
import { GoodsApprovalDialog } from "#ui/features/stock-approval/GoodsApprovalDialog.tsx";
import { useCustomerProfiles } from "#ui/hooks/order-form.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import type { AmendModel } from "#ui/screens/amend-order/useAmendOrder.ts";
import type { AmendRow } from "#ui/screens/amend-order/useAmendRows.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function DetailPane({ model }: { readonly model: AmendModel }) {
  const t = useStrings();
  const { selected, dirty, saving, messages } = model;
  const done = !messages.notice && messages.done && (
    <Alert role="presentation" variant="success">
      {messages.done}
    </Alert>
  );
  return (
    <div className={cn("flex min-w-0 flex-1 flex-col", model.pane !== "garment" && "max-lg:hidden")}>
      <Button variant="outline" size="sm" className="mx-field mt-near self-start lg:hidden" onClick={model.showList}>
        {t.orderBackToGarments}
      </Button>
      <div className="relative flex min-h-0 flex-1 flex-col">
        {selected ? (
          <Editor key={model.discards} model={model} row={selected} />
        ) : (
          <Empty className="my-auto">
            <EmptyHeader>
              <Shirt />
              {!model.closedNote && <EmptyDescription>{t.orderAmendPick}</EmptyDescription>}
            </EmptyHeader>
          </Empty>
        )}
        <OverForm>{done}</OverForm>
      </div>
      {/* Between the form and its buttons, where they move neither. */}
      <div className="px-field *:my-near">
        <ErrorRegion error={messages.error} />
        <Notices messages={messages}>
          <OldTickets orderId={model.view.order.id} />
        </Notices>
      </div>
      {selected && (
        <div className="flex justify-end gap-near border-t bg-card px-field py-near">
          <Button variant="outline" disabled={saving || !dirty} onClick={model.discard}>
            {t.orderDiscardChanges}
          </Button>
          <Button disabled={saving} onClick={() => void model.save()}>
            {saving ? t.paymentWorking : t.orderSaveGarment}
          </Button>
        </div>
      )}
    </div>
  );
}

interface NoticesProps extends Pick<AmendModel, "messages"> {
  readonly children: ReactNode;
}

function Notices({ messages: { notice, notCopied = [], isRedrawn, isNotCompared }, children }: NoticesProps) {
  const t = useStrings();
  return (
    <div role="status" className="grid gap-near empty:hidden">
      {notice && (
        <Alert role="presentation" variant="warning">
          {notice}
        </Alert>
      )}
      {children}
      {notCopied.length > 0 && (
        <Alert role="presentation" variant="warning">
          {t.orderCopyDropped}
          <ul className="list-disc ps-5">
            {notCopied.map((label) => (
              <li key={label}>
                <bdi>{label}</bdi>
              </li>
            ))}
          </ul>
        </Alert>
      )}
      {(isRedrawn || isNotCompared) && (
        <Alert role="presentation" variant="warning">
          {isRedrawn ? t.orderDuplicateRedrawn : t.orderDuplicateNotCompared}
        </Alert>
      )}
    </div>
  );
}

interface EditorProps {
  readonly model: AmendModel;
  readonly row: AmendRow;
}

function Editor({ model, row }: EditorProps) {
  const { brand, closedSale } = model;
  const { garment, result } = row;
  const { detailNumber } = row.row;
  const cloth = useClothRow({ model, row });
  const measurements = useSavedMeasurements({ model, row });
  const wasTried = model.triedIds.includes(garment.orderDetailId);
  const issues = visibleIssues(result.issues, wasTried);
  const pricesRush = supportsRushPricing(brand.businessLineWorkflow, model.view.order.businessLine);
  return (
    <>
      <GarmentForm
        garment={garment}
        number={detailNumber}
        chain={model.chain}
        applied={result.appliedAttributes}
        storeId={model.context.storeId}
        currencyCode={brand.currencyCode}
        supportsRush={pricesRush || model.opened?.pricingTier === "rush"}
        goodsLine={closedSale}
        tierRepricesLine={result.tierChanged}
        showsMissing={wasTried && !model.opened}
        issues={issues}
        blockingIssues={blockingIssuesOf(issues)}
        disabled={model.saving}
        cloth={cloth.row}
        pendingFocusFieldId={model.pendingFocusFieldId}
        onFieldFocused={model.fieldFocused}
        onEntry={model.setEntry}
        onGarment={model.changeGarment}
        onSaveAsProfile={measurements.save}
        onDuplicate={model.opened && !model.closedNote ? () => void model.duplicate() : undefined}
      />
      {cloth.dialog}
      {measurements.dialog}
    </>
  );
}

/** Otherwise the customer's next order would be cut to the sizes from before the change. */
function useSavedMeasurements({ model, row: { result } }: EditorProps) {
  const { can } = useSession();
  const { opened, view } = model;
  const { brandId, customerId, customerPhone, businessLine } = view.order;
  const named = { brandId, customerId, customerPhone };
  const customer = useTolerantStream("the record of an amended order's customer", customerOfOrder$, named);
  const { profiles } = useCustomerProfiles(customer?.id, businessLine);
  const [isSaving, setSaving] = useState(false);
  // The opened garment does not know what its sizes were last saved as.
  const stored = view.garments.find(({ id }) => id === opened?.id);

  const save = () => (model.dirty ? model.refuseUnsaved() : setSaving(true));
  const dialog = isSaving && opened && customer && (
    <SaveProfileDialog
      values={toProfileValues(result.appliedAttributes)}
      customerId={customer.id}
      businessLine={businessLine}
      source={profiles.find(({ id }) => id === stored?.sourceProfileId)}
      mayBeAnothers={stored && mayBeAnothers(stored, view.garments)}
      measuredFrom={stored?.sourceProfileMeasurementId}
      existing={profiles}
      losesVariableAmounts={losesVariableAmounts(result.appliedAttributes)}
      onSaved={(saved) => {
        setSaving(false);
        void model.recordSavedSizes(saved);
      }}
      onClose={() => setSaving(false)}
    />
  );
  const maySave = can("customer.update") && opened && customer?.deletedAt === "";
  return { save: maySave ? save : undefined, dialog };
}

function useClothRow({ model, row: { garment } }: EditorProps) {
  const t = useStrings();
  const { can } = useSession();
  const { cloth } = model;
  const { value, view, isChanged } = cloth;
  const stored = model.opened?.cloth;
  const [isApproving, setApproving] = useState(false);
  const approving = isApproving && value?.kind === "stock" && view && lineNeedsApproval(view) && { value, view };
  // Stock that arrives can end the need. The dialog must not come back by itself later.
  if (isApproving && !approving) setApproving(false);

  const row: ClothRow = {
    summary: clothSummaryText(view, value, t),
    amount: clothAmountText(
      isChanged ? view : stored && { ...stored, amount: calculateClothTotal({ cloth: stored, isCancelled: false }) },
    ),
    blocking: isChanged && view && lineStopsOrder(view) ? 1 : 0,
    holdOpen() {
      if (cloth.pending) model.askForCloth(cloth.pending);
      return cloth.pending !== undefined;
    },
    content: (
      <ClothSection
        garmentId={garment.orderDetailId}
        pieces={garment.quantity}
        stored={stored}
        value={value}
        view={view}
        catalogue={cloth.catalogue}
        brand={model.brand}
        storeId={model.context.storeId}
        disabled={model.saving}
        canDiscount={can("order.discount")}
        refusals={model.messages.clothRefusals}
        typed={cloth.typed}
        onChoose={model.chooseCloth}
        onType={model.typeCloth}
        onApprove={() => setApproving(true)}
      />
    ),
  };
  const dialog = approving && (
    <GoodsApprovalDialog
      line={approving.view}
      onApprove={async (override) => {
        model.chooseCloth({ ...approving.value, override });
        setApproving(false);
      }}
      onClose={() => setApproving(false)}
    />
  );
  return { row: cloth.enabled || value ? row : undefined, dialog };
}
