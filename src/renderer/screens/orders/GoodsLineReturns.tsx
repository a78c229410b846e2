import Undo2 from "lucide-react/icons/undo-2";
import { useId } from "react";
import { isAllReturned, returnedQuantityOf } from "#shared/business/orders/order-figures.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { RETURN_REASONS } from "#shared/constants/stock.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useIsOnline } from "#ui/features/goods/useStock.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useOpenPage } from "#ui/routes/leaving.ts";
import { returnPathOf } from "#ui/routes/route-table.ts";
import { SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { returnReasonLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

/** What has come back of a goods line, visit by visit. */
export function GoodsLineReturns({ garment, brand }: { readonly garment: OrderDetail; readonly brand: Brand }) {
  const t = useStrings();
  const zone = useStoreZone();
  const { goodsLine, returns = [] } = garment;
  if (!goodsLine || returns.length === 0) return null;
  const quantity = (amount: number) => <QuantityText quantity={amount} unit={goodsLine.unit} />;
  return (
    <div className="grid gap-tight">
      <p className="flex items-center gap-near font-label">
        <Undo2 className="mirrored size-4" />
        {isAllReturned(garment) ? (
          <Badge variant="warning">{t.retTicketAllReturned}</Badge>
        ) : (
          <span>
            {fillNodes(t.retTicketReturned, {
              q: quantity(returnedQuantityOf(returns)),
              sold: quantity(goodsLine.quantity),
            })}
          </span>
        )}
      </p>
      {returns.map((entry) => (
        <p key={entry.id} className="text-xs text-muted-foreground">
          {fillNodes(t.retTicketEntry, {
            q: quantity(entry.quantity),
            date: <Latin>{dayIn(brand, zone, entry.returnedAt)}</Latin>,
            reason: returnReasonLabel(RETURN_REASONS.find((known) => known === entry.reason) ?? "other", t),
            where: entry.disposition === "restock" ? t.retRestock : t.retDamaged,
          })}
          {entry.exchangeForOrderDetailId && ` · ${t.retTicketExchanged}`}
          {entry.windowOverrideReason && (
            <> · {fillNodes(t.retTicketPastOverride, { r: <bdi>{entry.windowOverrideReason}</bdi> })}</>
          )}
        </p>
      ))}
    </div>
  );
}

/** Head office records returns, so they need a connection. */
export function ReturnOrExchangeButton({ orderId }: { readonly orderId: string }) {
  const t = useStrings();
  const online = useIsOnline();
  const openPage = useOpenPage();
  const noteId = useId();
  const go = () => openPage(returnPathOf(orderId));
  // Bound offline too, or the shell's own F6 would leave the order for an empty returns screen.
  useShortcut("returns", online ? go : ignore);
  return (
    <>
      {!online && (
        <p id={noteId} className="text-xs text-muted-foreground">
          {t.retTicketDark}
        </p>
      )}
      <Button
        variant="outline"
        size="sm"
        disabled={!online}
        aria-describedby={online ? undefined : noteId}
        onClick={go}
      >
        <Undo2 className="mirrored" />
        {t.retAction}
        <Kbd className="max-xl:hidden">{SHORTCUTS.returns.label}</Kbd>
      </Button>
    </>
  );
}

const ignore = () => {};
