import Printer from "lucide-react/icons/printer";
import Tag from "lucide-react/icons/tag";
import X from "lucide-react/icons/x";
import { memo, useEffect, useId, useState } from "react";
import { MAX_PRODUCT_TAG_COUNT } from "#shared/constants/companion.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { Card, CardTitle } from "#ui/components/Card.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { MoneyRefusalScope } from "#ui/components/money-refusals.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { QuantityText, unitWord } from "#ui/features/goods/QuantityText.tsx";
import { MAX_STICKERS_PER_PRINT } from "#ui/papers/product-tags.ts";
import { DeliveryTitle, VariantLine } from "#ui/screens/tags/pieces.tsx";
import type { ResolvedRow, TagsModel } from "#ui/screens/tags/useTagsScreen.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

const ROWS_PER_FRAME = 25;

export function RowsPanel(model: TagsModel) {
  const t = useStrings();
  const { source, delivery, missing, rows } = model;
  const shownRows = useRowsByFrames(rows, `${source} ${delivery?.key}`);
  const deliveryTitle = delivery ? <DeliveryTitle delivery={delivery} /> : t.tagsFromDelivery;
  return (
    <Card className="min-h-0 gap-0 py-0 max-xl:overflow-clip lg:max-xl:row-span-2">
      <div className="flex flex-wrap items-baseline justify-between gap-x-group p-field">
        <CardTitle render={<h2 />}>{source === "search" ? t.tagsChosenProducts : deliveryTitle}</CardTitle>
        {source === "delivery" && <Caption>{t.tagsQuantitiesNote}</Caption>}
        {missing > 0 && <p className="w-full text-xs text-warning">{fill(t.tagsRowsMissing, { n: missing })}</p>}
      </div>
      <div className="min-h-0 flex-1 max-xl:*:overflow-visible">
        {rows.length === 0 ? (
          <EmptyNotice icon={Tag} title={t.tagsEmpty} hint={t.tagsEmptyHint} />
        ) : (
          <Table>
            <TableHeader className="max-xl:-top-group">
              <TableRow>
                <TableHead className="w-full">{t.tagsColVariant}</TableHead>
                <TableHead className="text-end">{t.tagsColReceived}</TableHead>
                <TableHead className="text-end">{t.tagsColTags}</TableHead>
                <TableHead>
                  <span className="sr-only">{t.tagsColRemove}</span>
                </TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              <MoneyRefusalScope refusals={model.refusals}>
                {shownRows.map(({ facts, zeroPrice, ...row }) => (
                  <VariantRow
                    key={row.variantId}
                    {...row}
                    hasBarcode={facts !== undefined}
                    printsZero={zeroPrice && model.fields.includes("price")}
                    isPreviewed={row.variantId === model.previewed?.variantId}
                    previewRow={model.previewRow}
                    setCount={model.setCount}
                    remove={model.remove}
                  />
                ))}
              </MoneyRefusalScope>
            </TableBody>
          </Table>
        )}
      </div>
      <PrintBar {...model} />
    </Card>
  );
}

/** A long list grows over several frames: laid out at once, hundreds of rows stop the screen. */
function useRowsByFrames(rows: readonly ResolvedRow[], listKey: string): readonly ResolvedRow[] {
  const [grown, setGrown] = useState({ listKey, count: ROWS_PER_FRAME });
  const count = grown.listKey === listKey ? grown.count : ROWS_PER_FRAME;
  const isWhole = count >= rows.length;
  useEffect(() => {
    const frame = requestAnimationFrame(() => setGrown({ listKey, count: isWhole ? count : count + ROWS_PER_FRAME }));
    return () => cancelAnimationFrame(frame);
  }, [listKey, count, isWhole]);
  return rows.slice(0, count);
}

interface VariantRowProps
  extends Omit<ResolvedRow, "facts" | "zeroPrice">, Pick<TagsModel, "previewRow" | "setCount" | "remove"> {
  readonly hasBarcode: boolean;
  readonly printsZero: boolean;
  readonly isPreviewed: boolean;
}

const VariantRow = memo(function VariantRow(props: VariantRowProps) {
  const t = useStrings();
  const { variantId, product, variant, label, received, count, hasBarcode, printsZero, isPreviewed } = props;
  const name = label ? `${product.title} ${label}` : product.title;
  return (
    <TableRow data-state={isPreviewed ? "selected" : undefined}>
      <TableCell>
        <button
          type="button"
          aria-pressed={isPreviewed}
          className="block w-full text-start"
          onClick={() => props.previewRow(variantId)}
        >
          <bdi className="font-label wrap-anywhere">{product.title}</bdi>
          <VariantLine label={label} variant={variant} />
        </button>
        {product.unit !== "pcs" && <Caption>{fill(t.tagsSoldByLength, { unit: unitWord(product.unit, t) })}</Caption>}
        {!variant.tracked && <Badge variant="secondary">{t.goodsNotTracked}</Badge>}
        {!hasBarcode && <p className="text-xs text-destructive">{t.tagsNoBarcode}</p>}
        {hasBarcode && printsZero && <p className="text-xs text-warning">{t.tagsZeroPrice}</p>}
      </TableCell>
      <TableCell className="text-end">
        {received === undefined ? "—" : <QuantityText quantity={received} unit={product.unit} />}
      </TableCell>
      <TableCell className="px-0">
        <NumberStepper
          value={count}
          min={0}
          max={MAX_PRODUCT_TAG_COUNT}
          disabled={!hasBarcode}
          label={fill(t.tagsCountFor, { name })}
          onChange={(next) => props.setCount(variantId, next)}
        />
      </TableCell>
      <TableCell className="px-near">
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={fill(t.tagsRemoveRow, { name })}
          onClick={() => props.remove(variantId)}
        >
          <X />
        </Button>
      </TableCell>
    </TableRow>
  );
});

function PrintBar({ total, refusals, isOverLimit, halted, printing, sent, print }: TagsModel) {
  const t = useStrings();
  const noteId = useId();
  const overLimit = fill(t.tagsOverLimit, { n: formatNumber(total), max: formatNumber(MAX_STICKERS_PER_PRINT) });
  const obstacle =
    (halted && t.tagsPrintingOff) || (refusals.anyRefused && t.moneyRefusedBeforeSave) || (isOverLimit && overLimit);
  return (
    <div className="sticky -bottom-screen z-10 grid gap-near border-t bg-card p-field">
      <div className="flex items-center justify-end gap-group">
        <p id={noteId} role="status" className={obstacle ? "text-warning" : "text-success"}>
          {obstacle || (sent && fill(t.tagsSent, { n: formatNumber(sent) }))}
        </p>
        <Button
          size="lg"
          disabled={Boolean(obstacle) || printing || total === 0}
          focusableWhenDisabled={printing}
          aria-describedby={obstacle ? noteId : undefined}
          onClick={() => void print()}
        >
          {printing ? <Spinner aria-label={t.phoneRequestPrinting} /> : <Printer />}
          {fill(t.tagsPrintButton, { n: formatNumber(total) })}
        </Button>
      </div>
    </div>
  );
}
