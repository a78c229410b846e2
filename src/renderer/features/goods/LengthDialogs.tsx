import { useState } from "react";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { quickLengthsFor } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import type { Money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { useCountry } from "#ui/components/country.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { GoodsDialog } from "#ui/features/goods/GoodsDialog.tsx";
import { lengthPrecision, parseLength } from "#ui/features/goods/length.ts";
import { LengthField } from "#ui/features/goods/LengthField.tsx";
import { useOtherBranches } from "#ui/features/goods/other-branches.ts";
import { OtherBranchesPanel } from "#ui/features/goods/OtherBranchesPanel.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useStockWrite } from "#ui/features/goods/useStockWrite.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface GoodsLengthDialogProps {
  readonly product: Pick<Product, "id" | "title" | "unit" | "quantityPrecision">;
  readonly variant: Pick<ProductVariant, "id" | "tracked">;
  readonly variantLabel: string;
  readonly unitPrice: Money;
  readonly currencyCode: CurrencyCode;
  readonly brand: Brand;
  /** `null` when untracked, `undefined` while it is being read. */
  readonly onHand: number | null | undefined;
  /** Stop rendering the dialog when it has succeeded. */
  readonly onAdd: (length: number) => Promise<unknown>;
  readonly onClose: () => void;
  readonly finalFocus?: () => HTMLElement | null;
}

/** Adds a length of one variant to the order. */
export function GoodsLengthDialog(props: GoodsLengthDialogProps) {
  const { product, variant, variantLabel, unitPrice, currencyCode, brand, onHand, onAdd, onClose } = props;
  const t = useStrings();
  const { unit } = product;
  const precision = lengthPrecision(product);
  const { field, length, markTried } = useLengthText("", precision);
  const elsewhere = useOtherBranches(product.id, variant.tracked);
  const write = useStockWrite("a length could not be added to the ticket", { variantId: variant.id });
  return (
    <GoodsDialog
      title={product.title}
      description={
        <>
          <VariantAndPrice variantLabel={variantLabel} unitPrice={unitPrice} unit={unit} />
          <StockHere onHand={onHand} unit={unit} />
        </>
      }
      className="sm:max-w-104"
      isSaving={write.isBusy}
      error={write.error}
      onSubmit={() => (length === undefined ? markTried() : void write.run(() => onAdd(length)))}
      onClose={onClose}
      finalFocus={props.finalFocus}
      footer={
        <>
          <Button variant="outline" disabled={write.isBusy} onClick={onClose}>
            {t.goodsClose}
          </Button>
          <Button type="submit" className="min-w-40" disabled={write.isBusy}>
            <span>
              {length === undefined
                ? t.goodsAddToTicket
                : fillNodes(t.goodsAddN, { qty: <QuantityText quantity={length} unit={unit} /> })}
            </span>
          </Button>
        </>
      }
    >
      <LengthField
        id="goods-length"
        autoFocus
        keypad
        unit={unit}
        quick={quickLengthsFor(brand, unit, precision)}
        {...field}
      />
      <LengthAmount length={length} unit={unit} unitPrice={unitPrice} currencyCode={currencyCode} />
      {/* As high as the usual answer, which would push the buttons away. */}
      <div aria-live="polite" className="min-h-17 empty:hidden">
        <OtherBranchesPanel {...elsewhere} variantId={variant.id} unit={unit} brand={brand} />
      </div>
    </GoodsDialog>
  );
}

interface GoodsLengthEditDialogProps {
  readonly title: string;
  readonly variantLabel?: string | undefined;
  readonly unit: ProductUnit;
  readonly precision: number;
  readonly quantity: number;
  readonly unitPrice?: Money | undefined;
  readonly currencyCode: CurrencyCode;
  readonly quick: readonly number[];
  /** Stop rendering the dialog when it has succeeded. */
  readonly onSave: (length: number) => Promise<unknown>;
  readonly onClose: () => void;
}

/** Changes the length of a line that is on the order. */
export function GoodsLengthEditDialog(props: GoodsLengthEditDialogProps) {
  const { title, variantLabel, unit, precision, quantity, unitPrice, currencyCode, quick, onSave, onClose } = props;
  const t = useStrings();
  const { field, length, markTried } = useLengthText(String(quantity), precision);
  const write = useStockWrite("a length on the ticket could not be changed");
  function submit() {
    if (length === undefined) markTried();
    else if (length === quantity) onClose();
    else void write.run(() => onSave(length));
  }
  return (
    <GoodsDialog
      title={title}
      description={
        <>
          <VariantAndPrice variantLabel={variantLabel} unitPrice={unitPrice} unit={unit} />
          {fillNodes(t.goodsOnTicketNow, { qty: <QuantityText quantity={quantity} unit={unit} /> })}
        </>
      }
      className="sm:max-w-104"
      isSaving={write.isBusy}
      error={write.error}
      onSubmit={submit}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" disabled={write.isBusy} onClick={onClose}>
            {t.goodsClose}
          </Button>
          <Button type="submit" className="min-w-40" disabled={write.isBusy}>
            <span>
              {length === undefined
                ? t.goodsLengthEdit
                : fillNodes(t.goodsLengthChangeTo, { qty: <QuantityText quantity={length} unit={unit} /> })}
            </span>
          </Button>
        </>
      }
    >
      <LengthField id="goods-length-edit" autoFocus keypad unit={unit} quick={quick} {...field} />
      {unitPrice && <LengthAmount length={length} unit={unit} unitPrice={unitPrice} currencyCode={currencyCode} />}
    </GoodsDialog>
  );
}

/** The text is marked invalid only from a refused submit until its next change. */
function useLengthText(initial: string, precision: number) {
  const [typed, setTyped] = useState<string>();
  const [isTried, setTried] = useState(false);
  const country = useCountry();
  const value = typed ?? initial;
  function onChange(text: string) {
    setTyped(text);
    setTried(false);
  }
  return {
    field: { value, onChange, precision, invalid: isTried },
    length: parseLength(value, precision, country),
    markTried: () => setTried(true),
  };
}

interface LengthAmountProps {
  readonly length: number | undefined;
  readonly unit: ProductUnit;
  /** `undefined` while no variant is chosen. */
  readonly unitPrice: Money | undefined;
  readonly currencyCode: CurrencyCode;
}

/** Shown before there is a length too, so that nothing moves when one is typed. */
export const LengthAmount = ({ length = 0, unit, unitPrice, currencyCode }: LengthAmountProps) => (
  <p className="flex min-h-11 items-baseline justify-between gap-field rounded-control bg-muted px-field py-near">
    {unitPrice && (
      <>
        <span className="text-muted-foreground">
          <QuantityText quantity={length} unit={unit} /> × <MoneyText money={unitPrice} />
        </span>
        <MoneyText className="text-lg" money={{ amount: goodsLineAmount(unitPrice, length).amount, currencyCode }} />
      </>
    )}
  </p>
);

function VariantAndPrice({
  variantLabel,
  unitPrice,
  unit,
}: Pick<GoodsLengthEditDialogProps, "variantLabel" | "unitPrice" | "unit">) {
  const t = useStrings();
  return (
    <>
      {variantLabel && (
        <>
          <bdi>{variantLabel}</bdi> ·{" "}
        </>
      )}
      {unitPrice && (
        <>
          <MoneyText money={unitPrice} /> / {unitText(unit, t)} ·{" "}
        </>
      )}
    </>
  );
}

function StockHere({ onHand, unit }: Pick<GoodsLengthDialogProps, "onHand"> & { readonly unit: ProductUnit }) {
  const t = useStrings();
  if (onHand === null) return t.goodsNotTracked;
  if (onHand === undefined) return t.loading;
  if (onHand <= 0) return t.goodsNoneHere;
  return fillNodes(t.goodsHere, { qty: <QuantityText quantity={onHand} unit={unit} /> });
}
