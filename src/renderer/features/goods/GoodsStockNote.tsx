import { Fragment } from "react";
import type { GoodsStockNote, GoodsStockNoteLine } from "#shared/business/stock/stock-note.ts";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useGoodsStockNote } from "#ui/features/goods/useGoodsStockNote.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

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
  const count = (wanted: GoodsStockNoteLine["state"]) => note.lines.filter(({ state }) => state === wanted).length;
  const counts = [
    [t.goodsStockLineSold, count("sold")],
    [t.goodsStockLineApproved, note.lines.filter(({ approvedByName }) => approvedByName).length],
    [t.goodsStockLinePutBack, count("put_back")],
    [t.goodsStockLineUntracked, count("untracked")],
    [t.goodsStockLineNone, count("none")],
  ] as const;
  return (
    <span data-slot="goods-stock" className="block mt-1.5 border-t pt-1.5 text-xs">
      <strong className="font-title">{t.goodsStockTitle}</strong>
      {counts.map(([text, n]) => n > 0 && <Fragment key={text}> · {fill(text, { n: String(n) })}</Fragment>)}
      {hasMoved(note) && (
        <span className="text-muted-foreground"> · {note.unsent ? t.goodsStockPendingTill : t.goodsStockSent}</span>
      )}
      {note.belowZero && <span className="text-warning"> · {t.goodsStockBelowZero}</span>}
    </span>
  );
}

function NoteLine({ line }: { readonly line: GoodsStockNoteLine }) {
  const t = useStrings();
  const { state, quantity, unit, approvedByName } = line;
  const name = <bdi className="font-title">{lineName(line)}</bdi>;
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

const lineName = ({ title, sku, variantLabel }: GoodsStockNoteLine): string =>
  [title || sku, variantLabel].filter(Boolean).join(" ");

const hasMoved = ({ lines }: GoodsStockNote): boolean =>
  lines.some(({ state }) => state === "sold" || state === "put_back");
