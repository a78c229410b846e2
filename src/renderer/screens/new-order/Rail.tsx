/*
 * Lays out the column of the new-order screen: the summary, then the lines, then the closing part.
 * The middle shows either the parked orders or the goods lines, the garments and the notices. All
 * of it reads one model, and the components here keep no more than which dialog is open. Changes
 * to goods lines go to the draft through the model's writer, and the lines shown are read from the
 * model again.
 */
import { useState } from "react";
import { chainIsEmpty } from "#shared/business/pricing/attribute-chain.ts";
import { isGoodsGarment } from "#shared/business/stock/draft-stock.ts";
import { quickLengthsFor } from "#shared/business/stock/inventory-settings.ts";
import { lineNeedsApproval } from "#shared/business/stock/stock-line.ts";
import { cn } from "#ui/components/cn.ts";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { removeGarment } from "#ui/db/orders/draft-garments.ts";
import { setGoodsOverride, setGoodsQuantity, withGoodsQuantity } from "#ui/db/orders/draft-goods.ts";
import { clothRailEntries } from "#ui/features/cloth/cloth-text.tsx";
import { GoodsTicketEmpty, GoodsTicketLines } from "#ui/features/goods/GoodsTicketLines.tsx";
import { GoodsLengthEditDialog } from "#ui/features/goods/LengthDialogs.tsx";
import { goodsLineName } from "#ui/features/goods/line-texts.tsx";
import { OrderFinder } from "#ui/features/order-finder/OrderFinder.tsx";
import { GarmentList, RAIL_LINES } from "#ui/features/order-rail/GarmentList.tsx";
import { GoodsApprovalDialog } from "#ui/features/stock-approval/GoodsApprovalDialog.tsx";
import { focusGoodsScan } from "#ui/screens/new-order/focus.ts";
import { StartNotices } from "#ui/screens/new-order/Notices.tsx";
import { OrderClosing, OrderSummary } from "#ui/screens/new-order/OrderTotalsPanel.tsx";
import { ParkedOrders } from "#ui/screens/new-order/ParkedOrders.tsx";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface RailProps {
  readonly model: NewOrderModel;
}

/**
 * The total and the last step stay in sight. Above them the summary takes the room it needs, and the lines scroll in the
 * rest. In a low window both scroll together, so that the lines keep a usable height.
 */
export function Rail({ model }: RailProps) {
  const { draft } = model.order;
  // The switch swaps the whole content of the list. Goods lines and garments unmount while the
  // parked orders show, so a dialog that was open in them does not come back afterwards.
  const { showParked } = model.editor;
  return (
    <div data-order-rail="new" className="flex w-(--order-rail-width) shrink-0 flex-col border-e">
      <div
        className={cn(
          "grid min-h-28 flex-1 grid-cols-1 overflow-x-hidden overflow-y-auto [container-type:size]",
          // A piece of goods or two parked orders; a garment's card below its button.
          "grid-rows-[auto_minmax(9rem,1fr)] has-[#add-garment]:grid-rows-[auto_minmax(7.5rem,1fr)]",
          "[&:has(form,[data-slot=alert])_[data-slot=empty]]:hidden scroll-pt-16 has-[form]:scroll-pb-12",
        )}
      >
        <OrderSummary model={model} />
        <div ref={scrollStop} className={RAIL_LINES}>
          {showParked ? (
            <ParkedOrders currentDraftId={draft.id} onRecall={model.recall} />
          ) : (
            <>
              <GoodsLines model={model} />
              <Garments model={model} />
              <StartNotices model={model} />
            </>
          )}
        </div>
      </div>
      <OrderClosing model={model} />
    </div>
  );
}

function Garments({ model }: RailProps) {
  const t = useStrings();
  const { brand, order, editor, saving } = model;
  const { draft, work, chain } = order;
  const { can } = useSession();
  // This hook has to stay above the early returns below, or the number of hooks would change
  // between renders.
  const [repeatOpen, setRepeatOpen] = useState(false);
  const { businessLine } = draft;
  // Goods mode without priced garments needs no garment list. The hint appears only if the draft
  // holds no line at all; otherwise this returns false, which renders nothing. The check stands
  // before the one for prices, so that an empty ticket shows its hint without waiting for them.
  if (editor.goodsMode && work.length === 0) return draft.garments.length === 0 && <GoodsTicketEmpty />;
  if (!order.isPriced) return null;
  // Adding stays disabled while an order is being saved and until there is a chain that is not
  // empty. Repeating needs a chosen business line and the right to view orders, otherwise onRepeat
  // is undefined. The line is tested again at the finder, because the draft can change while the
  // finder is open.
  return (
    <>
      <GarmentList
        composed={work}
        selectedId={editor.goodsMode ? undefined : editor.selected?.garment.orderDetailId}
        cloth={clothRailEntries(work, t)}
        warnings={model.designWarnings}
        currencyCode={brand.currencyCode}
        triedIds={editor.triedIds}
        disabled={saving || !chain || chainIsEmpty(chain)}
        onSelect={editor.show}
        onPrintGarment={model.printGarment}
        printDisabled={model.printer.halted}
        onAdd={() => void model.addGarment()}
        onRepeat={businessLine && can("order.view") ? () => setRepeatOpen(true) : undefined}
      />
      {repeatOpen && businessLine && (
        <OrderFinder
          mode={{ kind: "copy", businessLine, onPick: (garments) => void model.pullIn(garments) }}
          onClose={() => setRepeatOpen(false)}
        />
      )}
    </>
  );
}

function GoodsLines({ model: { brand, order, writer, notices, saving } }: RailProps) {
  const t = useStrings();
  const { draft, goods: lines, isPriced } = order;
  // Both states hold ids, not lines. The line is looked up at each render, so an open dialog gets
  // the current figures and goes away with its line.
  const [approvingId, setApprovingId] = useState<string>();
  const [editingId, setEditingId] = useState<string>();
  // Nothing is found when the line has been removed or no longer needs an approval; either way the
  // dialog is not rendered.
  const approving = lines.find((line) => line.orderDetailId === approvingId && lineNeedsApproval(line));
  const editing = lines.find((line) => line.orderDetailId === editingId);
  // Stock that arrives can end the need. The dialog must not come back by itself later.
  if (approvingId && !approving) setApprovingId(undefined);
  // Without a notice, or with one that carries no refusals, the map built from this is empty. A
  // refused garment without goods issues gets an empty list.
  const refusals = notices.current?.refusals ?? [];

  // The loading text shows only if the unpriced draft holds goods. Both maps are keyed by the id
  // of the order line, so that the ticket can find what belongs to a line. After a removal the
  // focus moves to the scan box once the delete has resolved, not before.
  return (
    <>
      {!isPriced && draft.garments.some(isGoodsGarment) && <p className="text-muted-foreground">{t.loading}</p>}
      <GoodsTicketLines
        lines={lines}
        currencyCode={brand.currencyCode}
        disabled={saving}
        refusals={new Map(refusals.map(({ garmentId, goodsIssues = [] }) => [garmentId, goodsIssues]))}
        canApproveSelf={useSession().can("inventory.adjust")}
        unread={new Map(draft.garments.map(({ orderDetailId, unreadQuantity }) => [orderDetailId, unreadQuantity]))}
        onQuantity={({ orderDetailId }, quantity, unread) =>
          writer.changeGarment(orderDetailId, (line) => withGoodsQuantity(line, quantity, unread))
        }
        onRemove={({ orderDetailId }) =>
          void writer.write("a goods line could not be removed", (database, id) =>
            removeGarment(database, id, orderDetailId).then(focusGoodsScan),
          )
        }
        onApprove={(line) => setApprovingId(line.orderDetailId)}
        onEditLength={(line) => setEditingId(line.orderDetailId)}
      />
      {approving && (
        <GoodsApprovalDialog
          line={approving}
          onApprove={async (approval) => {
            // If the attempt rejects, the two steps below are skipped and the dialog stays open.
            await writer.attempt((database, id) => setGoodsOverride(database, id, approving.orderDetailId, approval));
            setApprovingId(undefined);
            // A focus move gives up when it finds a modal still open, so the dialog is closed
            // first.
            focusGoodsScan();
          }}
          onClose={() => setApprovingId(undefined)}
        />
      )}
      {editing && (
        <GoodsLengthEditDialog
          {...editing}
          title={editing.title || goodsLineName(editing)}
          currencyCode={brand.currencyCode}
          quick={quickLengthsFor(brand, editing.unit, editing.precision)}
          onSave={async (length) => {
            // The length is the quantity of the line: cutting 2.5 down to 1.25 stores 1.25 on the
            // same line. Here too a rejected attempt keeps the dialog open, so the length can be
            // sent again.
            await writer.attempt((database, id) => setGoodsQuantity(database, id, editing.orderDetailId, length));
            setEditingId(undefined);
          }}
          onClose={() => setEditingId(undefined)}
        />
      )}
    </>
  );
}
