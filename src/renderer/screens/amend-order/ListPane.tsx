import { orderBill } from "#shared/business/orders/order-bill.ts";
import { keptGoodsOf } from "#shared/business/orders/order-figures.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { requiresDesignerStep } from "#shared/business/workshop/business-line-workflow.ts";
import { canSizeOrderDetail, isWorkDone } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { clothRailEntries, storedClothRailEntry } from "#ui/features/cloth/cloth-text.tsx";
import { GoodsLineIdentity } from "#ui/features/goods/QuantityText.tsx";
import { GarmentValue } from "#ui/features/order-actions/order-pieces.tsx";
import { GarmentList, RAIL_LINES } from "#ui/features/order-rail/GarmentList.tsx";
import { BillRows } from "#ui/features/payments/BillRows.tsx";
import type { AmendModel } from "#ui/screens/amend-order/useAmendOrder.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/** The totals are those of the stored garments, so they change after a save and not during an edit. */
export function ListPane({ model }: { readonly model: AmendModel }) {
  const t = useStrings();
  const { order, garments, totals } = model.view;
  const { computedOverpaidAmount: overpaid } = totals;
  const { isChanged, view } = model.cloth;
  const selectedId = model.selected?.garment.orderDetailId;
  const live = garmentsAsCounted(order, garments).filter(({ status }) => status !== "cancelled");
  // Cloth that was left as it is keeps the price it was sold at.
  const storedCloth = live.flatMap(({ id, cloth }) =>
    cloth && !(isChanged && id === selectedId) ? [[id, storedClothRailEntry(cloth, t)] as const] : [],
  );
  const changedCloth = isChanged ? clothRailEntries([{ cloth: view }], t) : [];
  // What no artisan works on is never under "Garments".
  const isUnderGarments = requiresDesignerStep(model.brand.businessLineWorkflow, order.businessLine);
  const locked = isUnderGarments ? live.filter(({ id }) => model.lockedIds.has(id)) : [];
  const lockNotes = new Map(locked.map((garment) => [garment.id, lockNote(garment, t)]));
  const soldGoods = live.filter(({ goodsLine }) => goodsLine);
  return (
    <div
      data-order-rail="amend"
      className={cn(
        "flex w-full shrink-0 flex-col lg:w-(--order-rail-width) lg:border-e",
        model.pane !== "list" && "max-lg:hidden",
      )}
    >
      <div className={cn(RAIL_LINES, "min-h-36 flex-1")}>
        <GarmentList
          composed={model.rows}
          selectedId={selectedId}
          cloth={new Map([...storedCloth, ...changedCloth])}
          currencyCode={model.brand.currencyCode}
          triedIds={model.triedIds}
          disabled={model.saving}
          lockedIds={model.lockedIds}
          warnings={new Map([...model.designWarnings, ...lockNotes])}
          closedNote={model.closedNote}
          onSelect={model.select}
          onAdd={model.startNew}
        />
        {soldGoods.length > 0 && (
          <>
            <ul className="grid gap-near">
              {soldGoods.map((garment) => (
                <SoldGoods key={garment.id} garment={garment} />
              ))}
            </ul>
            <p className="text-xs text-muted-foreground">{t.retAmendGoodsNote}</p>
          </>
        )}
      </div>
      <div className="grid gap-near border-t bg-card p-field">
        {model.dirty && <p className="text-xs text-muted-foreground">{t.orderTotalsAsSaved}</p>}
        <Rows>
          <BillRows bill={orderBill(model.view)} />
          <Row label={t.orderPayable} value={<MoneyText money={totals.computedTotal} />} />
          {totals.computedAmountPaid.amount > 0 && (
            <Row label={t.orderAmountPaid} value={<MoneyText money={totals.computedAmountPaid} />} />
          )}
          <Row strong label={t.orderBalanceDue} value={<MoneyText money={totals.computedBalanceDue} />} />
          {overpaid.amount > 0 && (
            <Row strong label={t.orderOverpaid} value={<MoneyText money={overpaid} />} tone="warning" />
          )}
        </Rows>
      </div>
    </div>
  );
}

/** Why the garment is locked, and what can still be done. */
function lockNote(garment: OrderDetail, t: Strings): string {
  if (!canSizeOrderDetail(garment.status)) return "";
  return garment.status === "with_designer" && !isWorkDone(garment) ? t.orderCancelHeldGarment : t.orderWorkHasBegun;
}

const SoldGoods = ({ garment }: { readonly garment: OrderDetail }) => (
  <li className="flex items-center justify-between gap-near rounded-card border bg-card p-near text-sm">
    {garment.goodsLine && <GoodsLineIdentity goodsLine={keptGoodsOf(garment.goodsLine, garment.returns)} />}
    <GarmentValue garment={garment} />
  </li>
);
