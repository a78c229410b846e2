import { type FormEvent, useState } from "react";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { composeExchangePiece } from "#shared/business/returns/exchange-piece.ts";
import type { ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import { money } from "#shared/utils/money.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogMessage,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { FIXED_TOP } from "#ui/components/modals.tsx";
import { SCAN_BOX } from "#ui/components/scans.ts";
import { resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import { saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { GoodsApprovalDialog } from "#ui/features/stock-approval/GoodsApprovalDialog.tsx";
import { sourceLabel, type SwapChoice } from "#ui/screens/returns/cart.ts";
import { OtherProducts, SameProductGrid } from "#ui/screens/returns/ExchangeOptions.tsx";
import { Notice, PriceDifference } from "#ui/screens/returns/pieces.tsx";
import type { StockedShop } from "#ui/screens/returns/shop.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatQuantity } from "#ui/utils/amounts.ts";

interface ExchangePickerProps {
  readonly shop: StockedShop;
  readonly line: ReturnableLine;
  /** The quantity of the returned line, and so of the exchange piece. */
  readonly quantity: number;
  readonly current: SwapChoice | undefined;
  /** How much of a variant goes out on the visit's other lines. */
  readonly alreadyOnTicket: (variantId: string) => number;
  readonly onPick: (choice: SwapChoice) => void;
  readonly onClose: () => void;
}

/** Chooses what the customer takes instead, with an approval where the stock is short. It writes nothing. */
export function ExchangePicker(props: ExchangePickerProps) {
  const t = useStrings();
  const { shop, line, current, onPick, onClose } = props;
  const canApproveSelf = useSession().can("inventory.adjust");
  const [choice, setChoice] = useState(current);
  const [code, setCode] = useState("");
  const [scanMessage, setScanMessage] = useState<string>();
  const [isApproving, setApproving] = useState(false);
  const composed = choice && composeChoice(choice, props);

  function choose(variantId: string) {
    setScanMessage(undefined);
    // An approval belongs to one piece.
    if (variantId !== choice?.variantId) setChoice({ variantId });
  }

  function scan(event: FormEvent) {
    event.preventDefault();
    setCode("");
    if (!code.trim()) return;
    const scanned = resolveBarcode(shop.catalogue.barcodes, code);
    if (scanned.kind === "found" && scanned.product.unit === line.unit && scanned.variant.id !== line.variantId) {
      choose(scanned.variant.id);
    } else setScanMessage(scanned.kind === "unknown" ? t.retUnknownCode : t.retPickNotOnSale);
  }

  const options = { shop, line, chosenId: choice?.variantId, onChoose: choose };
  const approve = (
    <Button variant="outline" size="sm" onClick={() => setApproving(true)}>
      {canApproveSelf ? t.goodsApproveSelf : t.goodsNeedsManager}
    </Button>
  );
  return (
    <Dialog open onOpenChange={onClose}>
      {/* Always as high: its buttons stay where they are when pieces are found, or one of them has a message. */}
      <DialogContent className={cn(FIXED_TOP, "h-140 sm:max-w-200")}>
        <DialogHeader>
          <DialogTitle>{fill(t.retPickTitle, { piece: pieceLabel(line) })}</DialogTitle>
          <DialogDescription>{t.retPickSub}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid auto-rows-max gap-field">
          <form noValidate onSubmit={scan}>
            <Field label={t.retPickScan}>
              <Input {...SCAN_BOX} dir="ltr" autoFocus autoComplete="off" value={code} onValueChange={setCode} />
            </Field>
          </form>
          <SameProductGrid {...options} />
          <OtherProducts {...options} />
        </DialogScrollBody>
        <DialogMessage className="grid gap-near pb-field">
          {scanMessage && <Notice role="presentation">{scanMessage}</Notice>}
          {composed?.state === "blocked" && (
            <Notice role="presentation" action={approve}>
              {t.retPickBlocked}
            </Notice>
          )}
          {composed?.state === "unusable" && <Notice role="presentation">{t.retPickNotOnSale}</Notice>}
          {composed?.state === "ready" && composed.warning && (
            <Notice role="presentation">
              {fill(t.retPickWarn, { after: formatQuantity(composed.warning.after) })}
            </Notice>
          )}
        </DialogMessage>
        <DialogFooter className="flex-nowrap items-center">
          {composed?.state === "ready" && (
            <p className="me-auto whitespace-nowrap">
              {fillNodes(t.retPickDiff, { d: <PriceDifference difference={composed.difference} /> })}
            </p>
          )}
          <Button variant="outline" onClick={onClose}>
            {t.urCancel}
          </Button>
          {/* As wide before a piece is chosen: the button beside it stays where it is. */}
          <Button
            className="w-80 min-w-0 shrink"
            disabled={composed?.state !== "ready"}
            onClick={() => choice && onPick(choice)}
          >
            <span className="truncate">
              {composed?.state === "ready" ? fill(t.retPickBtn, { v: composed.label }) : t.retPickNone}
            </span>
          </Button>
        </DialogFooter>
        {isApproving && composed?.state === "blocked" && (
          <GoodsApprovalDialog
            line={composed.toApprove}
            onApprove={async (override) => {
              setChoice({ variantId: composed.toApprove.variantId, override });
              setApproving(false);
            }}
            onClose={() => setApproving(false)}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

function composeChoice({ variantId, override }: SwapChoice, picker: ExchangePickerProps) {
  const { shop, line, quantity } = picker;
  const { currencyCode } = shop.brand;
  const source = saleSourceOf(shop.catalogue, variantId);
  if (!source) return { state: "unusable" } as const;
  const onHand = shop.onHand.get(variantId) ?? 0;
  const alreadyOnTicket = picker.alreadyOnTicket(variantId);
  const verdict = composeExchangePiece({ source, quantity, onHand, alreadyOnTicket, override, currencyCode });
  if (verdict.ok) {
    const { unitAmount, notes } = verdict.exchange;
    const difference = money(unitAmount.amount - goodsLineAmount(line.unitPrice, quantity).amount, currencyCode);
    return { state: "ready", label: sourceLabel(source), difference, warning: notes[0] } as const;
  }
  if (!verdict.issues.some(({ code }) => code === "out_of_stock_blocked")) return { state: "unusable" } as const;

  const { product, variant } = source;
  const toApprove = {
    variantId,
    title: product.title,
    variantLabel: variantLabelFor(product, variant),
    sku: variant.sku,
    unit: product.unit,
    onHand,
    onTicket: sumStockQuantities([alreadyOnTicket, quantity]),
  };
  return { state: "blocked", toApprove } as const;
}
