import { Fragment } from "react";
import type { GoodsStockNote, GoodsStockNoteLine } from "#shared/business/stock/stock-note.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { goodsLineName } from "#ui/features/goods/line-texts.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useGoodsStockNote } from "#ui/features/goods/useGoodsStockNote.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatQuantity } from "#ui/utils/amounts.ts";

/** Shows how an order's goods changed the stock, line by line. Renders nothing for an order without goods. */
export function GoodsStockCard({ note }: { readonly note: GoodsStockNote | null | undefined }) {
  const t = useStrings();
  if (!note) return null;
  return (
    <Card className="shrink-0">
      <CardHeader>
        <CardTitle>{t.goodsStockTitle}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-2 text-sm">
        <ul className="list-disc space-y-1 ps-5">
          {note.lines.map((line) => (
            <li key={line.orderDetailId}>
              <NoteLine line={line} />
            </li>
          ))}
        </ul>
        {note.belowZero && <p className="text-warning">{t.goodsStockBelowZero}</p>}
        {hasMoved(note) && (
          <p className="text-muted-foreground">{note.unsent ? t.goodsStockPendingTill : t.goodsStockSent}</p>
        )}
      </CardContent>
    </Card>
  );
}

/** The same in one line, under the confirmation of an order that was just taken. */
export function GoodsStockInline({ orderId }: { readonly orderId: string }) {
  const t = useStrings();
  const note = useGoodsStockNote(orderId);
  if (!note) return null;
  const inState = (wanted: GoodsStockNoteLine["state"]) => note.lines.filter(({ state }) => state === wanted);
  const moved = [
    [t.goodsStockLineSold, inState("sold")],
    [t.goodsStockLineApproved, note.lines.filter(({ approvedByName }) => approvedByName)],
    [t.goodsStockLinePutBack, inState("put_back")],
    [t.goodsStockLineUntracked, inState("untracked")],
    [t.goodsStockLineNone, inState("none")],
  ] as const;
  return (
    <span data-slot="goods-stock" className="w-full border-t pt-1.5 text-xs">
      <strong className="font-title">{t.goodsStockTitle}</strong>
      {moved.map(
        ([text, lines]) =>
          lines.length > 0 && <Fragment key={text}> · {fill(text, { n: totalOf(lines, t) })}</Fragment>,
      )}
      {hasMoved(note) && (
        <span className="text-muted-foreground"> · {note.unsent ? t.goodsStockPendingTill : t.goodsStockSent}</span>
      )}
      {note.belowZero && <span className="text-warning"> · {t.goodsStockBelowZero}</span>}
    </span>
  );
}

/** Pieces and each unit of length by themselves, as in "4 + 2.5 m". */
function totalOf(lines: readonly GoodsStockNoteLine[], t: Strings): string {
  const units = [...new Set(lines.map(({ unit }) => unit))];
  return units
    .map((unit) => {
      const quantities = lines.filter((line) => line.unit === unit).map(({ quantity }) => quantity);
      return `${formatQuantity(sumStockQuantities(quantities))} ${unitText(unit, t)}`.trim();
    })
    .join(" + ");
}

function NoteLine({ line }: { readonly line: GoodsStockNoteLine }) {
  const t = useStrings();
  const { state, quantity, unit, approvedByName } = line;
  const name = <bdi className="font-title">{goodsLineName(line)}</bdi>;
  const qty = <QuantityText quantity={quantity} unit={unit} />;
  if (state === "untracked") return fillNodes(t.goodsStockUntracked, { name });
  if (state === "none") return fillNodes(t.goodsStockNone, { name });
  if (state === "put_back") return fillNodes(t.goodsStockPutBack, { name, qty });
  if (!approvedByName) return fillNodes(t.goodsStockSold, { name, qty });
  return fillNodes(t.goodsStockSoldApproved, {
    name,
    qty,
    approver: <bdi className="font-title">{approvedByName}</bdi>,
  });
}

const hasMoved = ({ lines }: GoodsStockNote): boolean =>
  lines.some(({ state }) => state === "sold" || state === "put_back");
