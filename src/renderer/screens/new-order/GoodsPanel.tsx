/*
 * Adds goods to the order by scanning, searching or browsing. The box feeds useGoodsPanel, which
 * holds the text, the scan status, the waiting scans and the open dialog, while the browsed
 * category is kept here. Text and category together narrow one search over the catalogue and the
 * stock on hand, and a picked result goes back to the panel, which may open a dialog to ask for
 * more. The status line looks up what was added in the order's own lines, so it shows what the
 * order holds now and not what a scan once reported.
 */
import Check from "lucide-react/icons/check";
import ChevronLeft from "lucide-react/icons/chevron-left";
import CircleAlert from "lucide-react/icons/circle-alert";
import Lock from "lucide-react/icons/lock";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type KeyboardEvent, type ReactNode, useMemo, useRef, useState } from "react";
import { lineNeedsApproval, type StockLine } from "#shared/business/stock/stock-line.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { ProductCategory } from "#shared/collections/product-category/product-category.schema.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { FilterChips } from "#ui/components/FilterChips.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { moveThroughRows } from "#ui/components/row-keys.ts";
import { categoryChildren } from "#ui/db/catalogue/categories.ts";
import { priceOf, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { searchGoods } from "#ui/db/catalogue/goods-search.ts";
import { GoodsMatrixDialog } from "#ui/features/goods/GoodsMatrixDialog.tsx";
import { GoodsLengthDialog } from "#ui/features/goods/LengthDialogs.tsx";
import { goodsIssueText, stateNote } from "#ui/features/goods/line-texts.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import type { Stock } from "#ui/features/goods/useStock.ts";
import { goodsScanBox, SCAN_BOX_ID } from "#ui/screens/new-order/focus.ts";
import { GoodsResults } from "#ui/screens/new-order/GoodsResults.tsx";
import { useDebounced } from "#ui/screens/new-order/useDebounced.ts";
import {
  type AddGoods,
  type ScanMessage,
  type ScanStatus,
  useGoodsPanel,
} from "#ui/screens/new-order/useGoodsPanel.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

interface GoodsPanelProps {
  readonly draftId: string;
  readonly brand: Brand;
  readonly storeId: string;
  readonly stock: Stock;
  /** The goods on the order. */
  readonly lines: readonly StockLine[];
  readonly disabled: boolean;
  readonly onAdd: AddGoods;
}

/**
 * `leaf` is set only together with the `top` it belongs to, and choosing another `top` replaces
 * the whole object. An empty object means that nothing is browsed.
 */
interface CategorySelection {
  readonly top?: string | undefined;
  readonly leaf?: string | undefined;
}

/** One box for the scanner and for searching, above the products that match. */
export function GoodsPanel(props: GoodsPanelProps) {
  const { draftId, stock, lines, disabled, onAdd } = props;
  const { catalogue, onHand } = stock;
  const t = useStrings();
  const panel = useGoodsPanel(draftId, stock, onAdd);
  const list = useRef<HTMLDivElement>(null);
  const [browsed, browse] = useState<CategorySelection>({});
  // The deeper choice wins: a top alone searches that top, a top with a leaf searches the leaf,
  // and an empty selection gives undefined, which sets no category.
  const categoryId = browsed.leaf ?? browsed.top;
  // A scan is typed and gone within a moment, and the list need not follow it.
  const text = useDebounced(panel.text, "");
  // Stays undefined until both the catalogue and the stock have been read. GoodsResults shows that
  // as loading, and the waiting scans cannot be picked until then. The search hangs on the delayed
  // text, so a key press alone does not run it again.
  const results = useMemo(
    () => catalogue && onHand && searchGoods(catalogue, onHand, { text, categoryId }),
    [catalogue, onHand, text, categoryId],
  );

  // Hears the keys of everything inside the section. The dialogs are rendered beside the section
  // and not in it, so their keys do not come through here.
  function handleKey(event: KeyboardEvent) {
    // Escape empties the box only when pressed in the box itself. The length test below tells
    // named keys from characters: "ArrowDown" has nine letters and may move through the rows,
    // while "a" has one and is left to be typed.
    if (event.key === "Escape" && event.target === panel.box.current) panel.type("");
    // Text typed on a row may be a scan: useScannerKeys lets it replace the box's text.
    if (event.key.length > 1) moveThroughRows(event, panel.box.current, list.current);
  }

  return (
    <>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- hears the keys of the controls inside */}
      <section
        aria-label={t.goodsModeGoods}
        className="flex min-h-0 flex-1 flex-col gap-near p-field"
        onKeyDown={handleKey}
      >
        <label id={SCAN_BOX_ID} className="grid gap-tight">
          <span className="text-xs font-label text-muted-foreground">{t.goodsScanLabel}</span>
          <FilterSearch
            autoFocus
            isScanBox
            className="w-full [&_input]:h-target [&_button]:my-auto"
            placeholder={t.goodsScanPlaceholder}
            inputRef={panel.box}
            value={panel.text}
            onChange={panel.type}
            onSubmit={disabled ? undefined : panel.submit}
          />
        </label>
        <ScanStatusLine status={panel.status} lines={lines} />
        {panel.waiting.length > 0 && (
          <WaitingScans codes={panel.waiting} disabled={disabled || !results} onPick={panel.scanWaiting} />
        )}
        {catalogue && <CategoryRow categories={catalogue.categories} browsed={browsed} onBrowse={browse} />}
        <div ref={list} className="-m-tight min-h-0 flex-1 scroll-pb-32 overflow-y-auto p-tight pb-32">
          <GoodsResults
            {...{ results, disabled }}
            hasText={text.trim() !== ""}
            hasCategory={categoryId !== undefined}
            onPick={panel.pick}
          />
        </div>
        <p className="flex items-center gap-tight text-xs text-muted-foreground">
          <Lock className="size-3.5" />
          {t.goodsPriceNote}
        </p>
      </section>
      <OpenGoodsDialog {...props} panel={panel} />
    </>
  );
}

/**
 * Draws the dialog that the panel has open. The state holds ids only, and the product is looked up
 * in the present catalogue on each render, so the dialog works with current data.
 */
function OpenGoodsDialog({
  brand,
  storeId,
  stock: { catalogue, onHand },
  panel,
}: GoodsPanelProps & { readonly panel: ReturnType<typeof useGoodsPanel> }) {
  const { open } = panel;
  // A dialog can be wanted before the stock is read, or after the catalogue changes. It then shows
  // nothing until the data is there.
  if (!open || !catalogue || !onHand) return null;
  // Both dialogs hand the focus back to the scan box, so that the next scan has somewhere to land.
  const shared = { brand, onClose: panel.closeDialog, finalFocus: goodsScanBox };
  if (open.kind === "matrix") {
    // A product that has left the catalogue draws nothing. Inactive variants are filtered out
    // before the grid gets them, and a product without a variant list counts as having none.
    const product = catalogue.products.get(open.productId);
    return (
      product && (
        <GoodsMatrixDialog
          {...shared}
          storeId={storeId}
          product={product}
          variants={(catalogue.variantsByProduct.get(product.id) ?? []).filter(({ active }) => active)}
          branchPrices={catalogue.branchPrices}
          onHand={onHand}
          onAdd={(items) => panel.addFromDialog(product, items)}
        />
      )
    );
  }
  const source = saleSourceOf(catalogue, open.variantId);
  if (!source) return null;
  const { product, variant } = source;
  // `onHand` keeps two cases apart: null for a variant whose stock is not tracked, and 0 for a
  // tracked one with no entry. Falling back to 0 for both would make untracked goods look sold
  // out.
  return (
    <GoodsLengthDialog
      {...shared}
      product={product}
      variant={variant}
      variantLabel={variantLabelFor(product, variant) ?? ""}
      unitPrice={priceOf(catalogue, variant).price}
      currencyCode={brand.currencyCode}
      onHand={variant.tracked ? (onHand.get(variant.id) ?? 0) : null}
      onAdd={(quantity) => panel.addFromDialog(product, [{ variantId: variant.id, quantity }])}
    />
  );
}

interface WaitingScansProps {
  readonly codes: readonly string[];
  readonly disabled: boolean;
  /**
   * Takes the position and not the code, because the same code may wait twice. With codes A, B, A
   * the third button passes 2, where the code alone would not say which A was meant.
   */
  readonly onPick: (at: number) => void;
}

/**
 * Lists the scans that have not been dealt with as buttons, in the order of `codes`. They are
 * disabled while the order is being saved or the search has no data yet.
 */
function WaitingScans({ codes, disabled, onPick }: WaitingScansProps) {
  const t = useStrings();
  return (
    <div role="group" aria-label={t.goodsScansWaiting} className="grid gap-tight">
      <p role="status" className="font-label text-warning">
        {t.goodsScansWaiting} <Latin>{codes.length}</Latin>
      </p>
      <div className="flex max-h-24 flex-wrap gap-tight overflow-y-auto">
        {codes.map((code, at) => (
          // oxlint-disable-next-line react/no-array-index-key -- the same code can be scanned twice
          <Button key={at} variant="outline" size="xs" disabled={disabled} onClick={() => onPick(at)}>
            <bdi>{code}</bdi>
          </Button>
        ))}
      </div>
    </div>
  );
}

/**
 * Looked up by the tone of a message, so a new tone in ScanMessage needs an entry here before
 * ScanStatusLine type-checks.
 */
const STATUS_TONES = {
  ok: { Icon: Check, colour: "text-success" },
  warn: { Icon: TriangleAlert, colour: "text-warning" },
  bad: { Icon: CircleAlert, colour: "text-destructive" },
} as const;

/**
 * Has the parts that ScanStatusLine reads from a scan message, so both are drawn the same way.
 * `fix` is the lighter text after the main one.
 */
interface StatusText {
  readonly tone: ScanMessage["tone"];
  readonly text: ReactNode;
  readonly fix?: ReactNode;
}

/**
 * Shows the last scan's outcome, or the hint when there is none to show. The paragraph stays
 * mounted either way, so that its status role can announce the change of text.
 */
function ScanStatusLine({
  status,
  lines,
}: {
  readonly status: ScanStatus | undefined;
  readonly lines: readonly StockLine[];
}) {
  const t = useStrings();
  // An "added" status carries no finished text and is worded again on each render, so it follows
  // the line when its quantity or stock state changes. Other statuses are shown as they come.
  const shown = status?.kind === "added" ? addedText(status, lines, t) : status;
  const tone = shown && STATUS_TONES[shown.tone];
  return (
    <p id="goods-scan-status" role="status" className={cn("flex gap-near", tone?.colour ?? "text-muted-foreground")}>
      {tone && <tone.Icon className="mt-tight size-4 shrink-0" />}
      {shown ? (
        <span>
          <span className="font-label">{shown.text}</span> {shown.fix}
        </span>
      ) : (
        t.goodsScanHint
      )}
    </p>
  );
}

/** `undefined` once the line has been removed again: "added" would no longer be true. */
function addedText(
  { variantId, name }: ScanStatus & { kind: "added" },
  lines: readonly StockLine[],
  t: Strings,
): StatusText | undefined {
  const line = lines.find((one) => one.variantId === variantId);
  if (!line) return undefined;
  const { quantity, unit } = line;
  // One piece is announced by name alone. Two pieces, or 1 of another unit, also get the quantity,
  // because the number or the unit then says something. It is the quantity of the whole line and
  // not of the last scan.
  const text =
    quantity === 1 && unit === "pcs"
      ? fillNodes(t.goodsAdded, { name })
      : fillNodes(t.goodsAddedCount, { name, qty: <QuantityText quantity={quantity} unit={unit} /> });
  // Tested before the warning state, so a line that needs approval is red even if it would also
  // qualify for a warning. The text still says "added", as the goods are on the order in all three
  // cases.
  if (lineNeedsApproval(line))
    return { tone: "bad", text, fix: goodsIssueText({ code: "out_of_stock_blocked" }, line, t) };
  // A warning may come without a note, in which case only the main text is shown.
  return line.state === "warn" ? { tone: "warn", text, fix: stateNote(line, t)?.text } : { tone: "ok", text };
}

interface CategoryRowProps {
  readonly categories: readonly ProductCategory[];
  readonly browsed: CategorySelection;
  readonly onBrowse: (browsed: CategorySelection) => void;
}

/** One level at a time. */
function CategoryRow({ categories, browsed: { top, leaf }, onBrowse }: CategoryRowProps) {
  const t = useStrings();
  // Without a parent id this gives the top level. A `top` that is not among these leaves
  // `topCategory` undefined, and the row falls back to the top level.
  const roots = categoryChildren(categories);
  const topCategory = roots.find(({ id }) => id === top);
  const children = topCategory ? categoryChildren(categories, top) : [];
  if (roots.length === 0) return null;
  // Makes a single choice out of chips that report a list. With "a" chosen, tapping "b" reports a
  // and b, and the one that is not "a" is picked. Tapping "a" again reports an empty list, so
  // `choose` gets undefined and the choice is cleared.
  const chips = (
    label: string,
    options: readonly ProductCategory[],
    chosen: string | undefined,
    choose: (id?: string) => void,
  ) => (
    <FilterChips
      label={label}
      options={options.map(({ id, name }) => ({ value: id, label: name }))}
      value={chosen ? [chosen] : []}
      onChange={(ids) => choose(ids.find((id) => id !== chosen))}
    />
  );
  // A top category without children has no second level to go to, so the top level stays and shows
  // it as chosen. Tapping it again clears the category.
  if (!topCategory || children.length === 0) return chips(t.goodsBrowse, roots, top, (id) => onBrowse({ top: id }));
  // The second level. The button drops both choices, while clearing a leaf keeps `top`, so the
  // search widens to the whole top category and the row stays where it is.
  return (
    <div className="flex items-center gap-near">
      <Button variant="outline" className="rounded-full" onClick={() => onBrowse({})}>
        <ChevronLeft className="mirrored" />
        {t.goodsAllCategories}
      </Button>
      {chips(topCategory.name, children, leaf, (id) => onBrowse({ top, leaf: id }))}
    </div>
  );
}
