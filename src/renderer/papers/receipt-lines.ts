import { type DescriptionRow, MAX_ROW_VALUES, type PrintDocumentOf } from "#bridge/print-job.ts";
import { typedCode } from "#pattern/design/answers.ts";
import { storedAnswers } from "#pattern/design/garment-set.ts";
import { sameDesignName } from "#pattern/design/set-choice.ts";
import { measurementStyleFor } from "#shared/business/customers/measurements.ts";
import {
  calculateClothGross,
  calculateLineGross,
  type GarmentContribution,
  goodsLineAmount,
  keptGoodsOf,
} from "#shared/business/orders/order-figures.ts";
import type { AppliedAttribute, GoodsLine, OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { type PrintStrings, printStringsFor } from "#shared/printing/print-strings.ts";
import { money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { GarmentPaperContext, PaperContext, PrintedEmbroidery } from "#ui/papers/context.ts";
import { customerPaperStrings, fillPlaceholders, goodsQuantityText, rowAmountText } from "#ui/papers/wording.ts";
import { describeGarment } from "#ui/utils/garment-description.ts";

export type ReceiptLine = PrintDocumentOf<"customer_receipt">["lines"][number];

export type PrintedGoods = Pick<
  GoodsLine,
  "title" | "variantLabel" | "unit" | "quantity" | "unitPrice" | "compareAtPrice"
>;

/** A line of an order or of a draft. Both go through here, so that the pre-bill prints what the receipt will. */
export interface PrintedGarment extends GarmentContribution {
  readonly applied: readonly AppliedAttribute[];
  readonly goodsLine?: PrintedGoods;
  readonly cloth?: OrderCloth;
}

interface Placement {
  readonly position: number;
  readonly detailNumber: string;
  /** Printed under the garment's description. */
  readonly extraRows?: readonly DescriptionRow[];
}

/** The garment's line, followed by that of its stock cloth. Both are at list price: discounts show once, in the totals. */
export function receiptLinesFor(
  garment: PrintedGarment,
  { position, detailNumber, extraRows = [] }: Placement,
  context: GarmentPaperContext,
): ReceiptLine[] {
  const { goodsLine: sold, returns, cloth, isCancelled } = garment;
  const goodsLine = sold && keptGoodsOf(sold, returns);
  const { currencyCode } = context.brand;
  const t = customerPaperStrings(context);
  const place = { position, detailNumber, cancelled: isCancelled };
  const own: ReceiptLine = {
    ...place,
    description: [
      ...(goodsLine ? goodsDescriptionFor(goodsLine, t) : attributeRows(garment, context)),
      ...extraRows,
      ...(cloth?.kind === "own" ? [ownClothRow(cloth, t)] : []),
    ],
    quantity: goodsLine ? goodsQuantityText(goodsLine, t) : formatNumber(garment.quantity),
    unitAmount: rowAmountText(goodsLine?.unitPrice ?? money(garment.unitAmount, currencyCode)),
    lineTotal: lineTotalText(garment, context),
  };
  if (cloth?.kind !== "stock") return [own];

  const goods = clothAsGoods(cloth, context);
  const clothLine: ReceiptLine = {
    ...place,
    description: goodsDescriptionFor(goods, t, t.cloth),
    quantity: goodsQuantityText(goods, t),
    unitAmount: rowAmountText(goods.unitPrice),
    lineTotal: rowAmountText(money(calculateClothGross(garment), currencyCode)),
  };
  return [own, clothLine];
}

export const lineTotalText = (garment: PrintedGarment, { brand }: PaperContext): string =>
  rowAmountText(money(calculateLineGross(garment), brand.currencyCode));

/** The customer's groups of the order form; with `workTicketLine`, all of them, as that line's artisan gets them. */
export function attributeRows(
  { applied }: PrintedGarment,
  { brand, gridGroups }: GarmentPaperContext,
  workTicketLine?: BusinessLine,
): DescriptionRow[] {
  const style = measurementStyleFor(brand.countryCode);
  return describeGarment(applied, workTicketLine === undefined, gridGroups, workTicketLine, style).flatMap((row) =>
    // Only work tickets draw the boxes.
    rowsWithinLimit(row, (workTicketLine && row.grid) ?? row.values),
  );
}

/** The job would cut a long row, and the artisan miss a measurement: the rest continues in rows without a label. */
function rowsWithinLimit(
  {
    label,
    values,
    grid,
  }: {
    readonly label?: string | undefined;
    readonly values: readonly string[];
    readonly grid?: ReturnType<typeof describeGarment>[number]["grid"];
  },
  { length }: readonly unknown[],
): DescriptionRow[] {
  return Array.from({ length: Math.max(1, Math.ceil(length / MAX_ROW_VALUES)) }, (_, place) => {
    const part = [place * MAX_ROW_VALUES, (place + 1) * MAX_ROW_VALUES] as const;
    return { label: place === 0 ? label : undefined, values: values.slice(...part), grid: grid?.slice(...part) };
  });
}

/** Each piece has a ticket of its own, but the cloth is one length for all of them. */
export function clothTicketRows({ cloth, quantity }: PrintedGarment, context: PaperContext): DescriptionRow[] {
  if (!cloth) return [];
  const t = printStringsFor(context.language);
  if (cloth.kind === "own") return [ownClothRow(cloth, t)];
  const { title, variantLabel, sku } = cloth;
  const names = title ? [title, variantLabel, sku] : [sku, variantLabel];
  const length = goodsQuantityText(clothAsGoods(cloth, context), t);
  const use = quantity > 1 ? fillPlaceholders(t.clothForPieces, { length, n: String(quantity) }) : length;
  return [{ label: t.cloth, values: [...names.flatMap((name) => name || []), use, t.clothFromStock] }];
}

/** The design is named once: where an answer names it, that row does. */
export function embroideryRows(
  { design, codes }: PrintedEmbroidery,
  { applied }: PrintedGarment,
  { language }: Pick<PaperContext, "language">,
): DescriptionRow[] {
  const t = printStringsFor(language);
  const answers = storedAnswers({ appliedAttributes: applied });
  const isAnswered = answers.fields.some((question) => sameDesignName(typedCode(question, answers) ?? "", design));
  return [
    ...(isAnswered ? [] : [{ label: t.designTitle, values: [design] }]),
    ...rowsWithinLimit({ label: t.designCodes, values: [...codes] }, codes),
  ];
}

function goodsDescriptionFor(goods: PrintedGoods, t: PrintStrings, label?: string): DescriptionRow[] {
  const { title, variantLabel, compareAtPrice, unitPrice, quantity } = goods;
  const rows: DescriptionRow[] = [{ label, values: [title] }];
  if (variantLabel) rows.push({ values: [variantLabel] });
  if (compareAtPrice && compareAtPrice.amount > unitPrice.amount) {
    rows.push({ label: t.goodsWas, values: [rowAmountText(goodsLineAmount(compareAtPrice, quantity))] });
  }
  return rows;
}

const ownClothRow = ({ note }: OrderCloth, t: PrintStrings): DescriptionRow => ({
  label: t.cloth,
  values: note ? [t.clothOwn, note] : [t.clothOwn],
});

/** Stock cloth has all of these fields; its type shares them with own cloth, which has none. */
const clothAsGoods = (cloth: OrderCloth, { brand }: PaperContext): PrintedGoods => ({
  ...cloth,
  title: cloth.title ?? "",
  unit: cloth.unit ?? "pcs",
  quantity: cloth.quantity ?? 0,
  unitPrice: cloth.unitPrice ?? money(0, brand.currencyCode),
});
