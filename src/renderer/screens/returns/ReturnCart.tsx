/*
 * Loads one sale and runs the screen on which its return is put together. ReturnCart waits for the
 * sale and mounts OpenCart once there is one; OpenCart creates the cart through useReturnCart and
 * passes that one object to the scan bar, the piece rows, the details, the money panel and the
 * confirming dialog, so they act on the same state. What OpenCart keeps itself is which piece is
 * having its exchange chosen. A scan goes through the catalogue's barcodes into cart.scan, and the
 * outcome comes back as a toast beside the box.
 */
import { type FormEvent, useRef, useState } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyRefusalScope } from "#ui/components/money-refusals.tsx";
import { Skeleton } from "#ui/components/Skeleton.tsx";
import { leaveTypedWork } from "#ui/components/typed-work.ts";
import { useAskBeforeLeaving } from "#ui/components/useAskBeforeLeaving.ts";
import { resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import { type OrderView, orderView$ } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { swappedQuantityExcept } from "#ui/screens/returns/cart.ts";
import { CartRow } from "#ui/screens/returns/CartRow.tsx";
import { ExchangePicker } from "#ui/screens/returns/ExchangePicker.tsx";
import { LatePanel } from "#ui/screens/returns/LatePanel.tsx";
import { MoneyPanel } from "#ui/screens/returns/MoneyPanel.tsx";
import { PickDetails } from "#ui/screens/returns/PickDetails.tsx";
import { Notice, ScanBox, WindowChip } from "#ui/screens/returns/pieces.tsx";
import { RecordDialog } from "#ui/screens/returns/RecordDialog.tsx";
import { isStocked, type ReturnsShop } from "#ui/screens/returns/shop.ts";
import { type Cart, useReturnCart } from "#ui/screens/returns/useReturnCart.ts";
import type { RecordedVisit } from "#ui/screens/returns/useSlipPrint.ts";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface CartProps {
  readonly shop: ReturnsShop;
  readonly onChangeTicket: () => void;
  /** Asks for a new, empty cart on the same order. */
  readonly onReload: () => void;
  readonly onRecorded: (visit: RecordedVisit) => void;
}

/**
 * Bundles order and currency into one input for useFreshStream. Standing outside the component, it
 * is the same function on each render.
 */
const sale$ = (database: TillDatabase, input: { readonly orderId: string; readonly currencyCode: CurrencyCode }) =>
  orderView$(database, input.orderId, input.currencyCode);

export function ReturnCart({ orderId, ...props }: CartProps & { readonly orderId: string }) {
  const t = useStrings();
  const view = useFreshStream(sale$, { orderId, currencyCode: props.shop.brand.currencyCode });
  // OpenCart starts its hooks with a sale in hand. Should the view go away again, OpenCart
  // unmounts and its own state goes with it.
  if (view) return <OpenCart {...props} view={view} />;
  // null means that there is no such sale here, undefined that no answer has come yet; a looser
  // test would report a sale as absent while it loads.
  if (view === null) {
    return <Notice action={<ChangeTicket onClick={props.onChangeTicket} />}>{t.retSaleNotHere}</Notice>;
  }
  return (
    <div role="status" aria-label={t.loading} className="late grid gap-field">
      <Skeleton className="h-10 rounded-card" />
      <Skeleton className="h-10 rounded-card" />
      <Skeleton className="h-60 rounded-card" />
    </div>
  );
}

function OpenCart({ shop, view, onChangeTicket, onReload, onRecorded }: CartProps & { readonly view: OrderView }) {
  const t = useStrings();
  const cart = useReturnCart(shop, view, onRecorded);
  // Holds the id and not the line, so the line is looked up afresh on each render. An id with no
  // returnable line left closes the picker. Until the shop is stocked, a loading text stands in
  // for the picker.
  const [swappingId, setSwappingId] = useState<string>();
  const swapping = cart.returnable.find(({ orderDetailId }) => orderDetailId === swappingId);
  useShortcut("finish", cart.askConfirm);
  // The quantity is tested and not the mere presence of an entry in picks, so a piece set to 0
  // doesn't count as work to lose.
  const question = useAskBeforeLeaving(
    Object.values(cart.picks).some(({ quantity }) => quantity > 0),
    // Head office may have recorded it.
    cart.unanswered && t.retDropped,
  );

  return (
    <>
      {question}
      <SaleStrip shop={shop} cart={cart} onChangeTicket={() => leaveTypedWork(onChangeTicket)} />
      {/* Side by side, each column scrolls by itself; where there is room for one only, the screen scrolls. */}
      <div className="grid auto-rows-max grid-cols-1 gap-group @4xl:min-h-88 @4xl:flex-1 @4xl:grid-cols-[minmax(0,1fr)_25rem] @4xl:grid-rows-[minmax(0,1fr)]">
        <div className="flex min-h-0 flex-col gap-field">
          <ScanBar shop={shop} cart={cart} />
          <section
            aria-label={t.retComingBack}
            className="relative grid min-h-0 content-start gap-near overflow-y-auto [scrollbar-gutter:stable] in-[[data-sidebar-collapsed]]:pb-24"
          >
            <h2 className="font-title">{t.retComingBack}</h2>
            <ul className="grid gap-near">
              <MoneyRefusalScope refusals={cart.refusals}>
                {cart.returnable.map((line) => (
                  <CartRow key={line.orderDetailId} cart={cart} line={line} />
                ))}
              </MoneyRefusalScope>
            </ul>
            {/* What a quantity adds stands below them all, the latest last: none of their buttons may move. */}
            {cart.lines.length === 0 && <p className="p-field text-center text-muted-foreground">{t.retEmptyCart}</p>}
            <ul className="grid gap-near empty:hidden">
              {Object.keys(cart.picks).map((id) => {
                // Object.keys gives string ids in the order they were added, which puts the latest
                // card last; ids that look like whole numbers would be sorted by number instead.
                // The line comes from returnable and the pick from cart.lines, and an id missing
                // from either draws no card.
                const line = cart.returnable.find(({ orderDetailId }) => orderDetailId === id);
                const pick = cart.lines.find(({ orderDetailId }) => orderDetailId === id);
                return (
                  line && pick && <PickDetails key={id} {...{ cart, line, pick }} onSwap={() => setSwappingId(id)} />
                );
              })}
            </ul>
            {cart.breaches.length > 0 && <LatePanel cart={cart} />}
            {swapping && !isStocked(shop) && <p role="status">{t.loading}</p>}
          </section>
        </div>
        <MoneyPanel shop={shop} cart={cart} />
      </div>
      {swapping && isStocked(shop) && (
        <ExchangePicker
          shop={shop}
          line={swapping}
          quantity={cart.picks[swapping.orderDetailId]?.quantity ?? 0}
          current={cart.picks[swapping.orderDetailId]?.swap}
          alreadyOnTicket={(variantId) => swappedQuantityExcept(cart.lines, variantId, swapping.orderDetailId)}
          onPick={(choice) => {
            // Stores the choice on the piece the picker was opened for; clearing the id then
            // closes the picker. Closing without a choice clears the id alone and leaves an
            // earlier swap as it was.
            cart.setSwap(swapping.orderDetailId, choice);
            setSwappingId(undefined);
          }}
          onClose={() => setSwappingId(undefined)}
        />
      )}
      {cart.confirmation && (
        <RecordDialog cart={cart} confirmation={cart.confirmation} brand={shop.brand} onReload={onReload} />
      )}
    </>
  );
}

/**
 * Calls onClick without asking. SaleStrip gets a handler wrapped in leaveTypedWork, since there is
 * a cart to lose; the notice for an absent sale passes its handler plain.
 */
function ChangeTicket({ onClick }: { readonly onClick: () => void }) {
  return (
    <Button variant="outline" size="sm" className="ms-auto" onClick={onClick}>
      {useStrings().retChangeTicket}
    </Button>
  );
}

function SaleStrip({
  shop,
  cart,
  onChangeTicket,
}: Pick<CartProps, "shop" | "onChangeTicket"> & { readonly cart: Cart }) {
  const t = useStrings();
  const { order } = cart.view;
  const { paid, orderDiscountBefore } = cart.preview;
  const { brand, zone } = shop;
  // Read from the first returnable line for the whole strip; with nothing returnable both chips
  // are left out.
  const windows = cart.returnable[0]?.windows;
  const amount = (minorUnits: number) => ({ amt: formatAmount(minorUnits, brand.currencyCode) });
  return (
    <div className="flex items-center gap-near">
      <div className="me-near min-w-0">
        <p className="truncate text-lg font-title">
          <Latin>{formatOrderNumber(order)}</Latin> · <bdi>{order.customerName}</bdi>
        </p>
        <p className="text-xs text-muted-foreground">
          {fillNodes(t.retSoldOn, { date: <Latin>{dayIn(brand, zone, order.createdAt)}</Latin> })} ·{" "}
          {fill(t.retPaid, amount(paid))}
          {orderDiscountBefore > 0 && ` · ${fill(t.retOrderDisc, amount(orderDiscountBefore))}`}
        </p>
      </div>
      {windows && <WindowChip verdict={windows.return} label={t.retReturnsWin} />}
      {windows && <WindowChip verdict={windows.exchange} label={t.retExchWin} />}
      <ChangeTicket onClick={onChangeTicket} />
    </div>
  );
}

const TOAST_TONE = { success: "text-success", warning: "text-warning", destructive: "text-destructive" } as const;

function ScanBar({ shop: { catalogue }, cart }: { readonly shop: ReturnsShop; readonly cart: Cart }) {
  const t = useStrings();
  const box = useRef<HTMLInputElement>(null);
  const [code, setCode] = useState("");
  const { toast } = cart;

  function submit(event: FormEvent) {
    event.preventDefault();
    // The return comes before the box is cleared, so the code survives; selecting it lets the next
    // scan overwrite it.
    if (!catalogue) {
      // The scan stays in the box, for Enter to try it again.
      box.current?.select();
      cart.setToast({ tone: "warning", text: t.loading });
      return;
    }
    // Emptied at once for the next scan. The code constant keeps its value for the rest of this
    // call, because a state update shows up in the next render.
    setCode("");
    // Blank input changes nothing, not even the last toast. Otherwise the result of cart.scan
    // replaces the toast, with an undo button if it offers one.
    if (code.trim()) cart.setToast(cart.scan(resolveBarcode(catalogue.barcodes, code)));
  }

  function undo() {
    // Runs before the toast is cleared, which takes the undo button away and so prevents a second
    // undo. Focus then returns to the box, as the pressed button is going and the next scan has to
    // land there.
    toast?.undo?.();
    cart.setToast(undefined);
    box.current?.focus();
  }

  return (
    <form noValidate className="flex items-center gap-field" onSubmit={submit}>
      <ScanBox
        ref={box}
        className="w-72 shrink-0"
        aria-label={t.retScanCart}
        placeholder={t.retScanCart}
        value={code}
        onValueChange={setCode}
      />
      <p role="status" className={cn("min-w-0 text-xs font-label", toast && TOAST_TONE[toast.tone])}>
        {toast?.text}
      </p>
      {toast?.undo && (
        <Button variant="ghost" size="sm" onClick={undo}>
          {t.retUndo}
        </Button>
      )}
    </form>
  );
}
