import { useMemo } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { Screen, ScreenHeader } from "#ui/components/Screen.tsx";
import { useAskBeforeLeaving } from "#ui/components/useAskBeforeLeaving.ts";
import { type PreviewOpen, usePreviewOpen } from "#ui/features/order-rail/usePreviewOpen.ts";
import { PreviewPane, PreviewToggle } from "#ui/features/tappe/preview/PreviewPane.tsx";
import { BackLink } from "#ui/routes/ButtonLink.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { DetailPane } from "#ui/screens/amend-order/DetailPane.tsx";
import { ListPane } from "#ui/screens/amend-order/ListPane.tsx";
import type { AmendModel } from "#ui/screens/amend-order/useAmendOrder.ts";
import type { AmendRow } from "#ui/screens/amend-order/useAmendRows.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function AmendOrderView({ model }: { readonly model: AmendModel }) {
  const t = useStrings();
  const { order } = model.view;
  const preview = usePreviewOpen(order.businessLine);
  const question = useAskBeforeLeaving(model.hasTyped);
  const backLink = <BackLink to={pathTo(ROUTES.orderSummary, { orderId: order.id })}>{t.orderBackToOrder}</BackLink>;
  return (
    <Screen>
      <ScreenHeader title={t.orderAmendTitle}>
        <Latin className="px-near font-mono font-title">{formatOrderNumber(order)}</Latin>
        <PreviewToggle isOpen={preview.isOpen} onChange={preview.setOpen} />
        {backLink}
      </ScreenHeader>
      <div ref={preview.columns} className="relative flex min-h-0 flex-1">
        <ListPane model={model} />
        <div className="contents" onFocus={preview.onFormFocus}>
          <DetailPane model={model} />
        </div>
        {preview.isKept && model.selected && <PreviewColumn model={model} row={model.selected} preview={preview} />}
      </div>
      {model.rows.length === 0 && <div className="flex justify-end border-t bg-card p-near">{backLink}</div>}
      {question}
    </Screen>
  );
}

interface PreviewColumnProps {
  readonly model: AmendModel;
  readonly row: AmendRow;
  readonly preview: PreviewOpen;
}

function PreviewColumn({ model, row, preview }: PreviewColumnProps) {
  const { chain, designs, opened, saving } = model;
  const { entries, designSetId } = row.garment;
  const { order } = model.view;
  const design = opened && designs?.get(opened.id)?.[0];
  const ordered = useMemo(() => opened && { design, garment: opened }, [opened, design]);

  const orderNo = formatOrderNumber(order);
  const exportName = {
    fileBase: opened ? `${orderNo}-${opened.detailNumber}-tappe` : `${orderNo}-tappe`,
    orderNo,
    ...(order.customerName && { customerName: order.customerName }),
    ...(opened && { garmentNumber: formatOrderNumber({ ...order, detailNumber: opened.detailNumber }) }),
  };
  // Until the designs are read, the pane would draw today's set in place of the one that was ordered.
  if (!designs) return null;
  return (
    <PreviewPane
      garment={{ businessLine: order.businessLine, chain, entries, pickedSetId: designSetId, ordered }}
      answering={saving ? undefined : { onEntry: model.setEntry, onPick: model.pickDesign }}
      exportName={exportName}
      preview={preview}
    />
  );
}
