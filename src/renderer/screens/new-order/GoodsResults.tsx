/*
 * Shows what the goods search found as a list of buttons, and passes the picked result to
 * `onPick`. GoodsResults chooses between loading, nothing found and the list, and HitSummary draws
 * the inside of one row. The first rows are drawn at once and the others follow a moment later, so
 * the list is complete only after a second render.
 */
import { memo } from "react";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { GoodsHit, GoodsSearchResult } from "#ui/db/catalogue/goods-search.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useDebounced } from "#ui/screens/new-order/useDebounced.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** In a window of the usual height. */
const ROWS_IN_SIGHT = 8;

interface GoodsResultsProps {
  readonly results: GoodsSearchResult | undefined;
  readonly disabled: boolean;
  readonly hasText: boolean;
  readonly hasCategory: boolean;
  readonly onPick: (hit: GoodsHit) => void;
}

export function GoodsResults({ results, disabled, hasText, hasCategory, onPick }: GoodsResultsProps) {
  const t = useStrings();
  // Every new order mounts this list, and must not wait for the rows that are out of sight.
  const rowLimit = useDebounced(Infinity, ROWS_IN_SIGHT);
  // No results means that the search could not run yet. An empty list of hits is a real answer and
  // is dealt with below.
  if (!results) return <p className="text-muted-foreground">{t.loading}</p>;
  const { hits, total, capped } = results;
  // Typed text explains an empty list before the category does: with text the message is about the
  // match, even inside a category. Without text the hint depends on whether a category is chosen
  // or there is nothing on sale at all.
  if (hits.length === 0) {
    return (
      <div className="rounded-card border border-dashed border-input p-screen text-center">
        <p className="font-label">{hasText ? t.goodsNoMatch : t.goodsCategoryEmpty}</p>
        <p className="text-xs text-muted-foreground">
          {hasText ? t.goodsNoMatchHint : hasCategory ? t.goodsCategoryEmptyHint : t.goodsNoneOnSaleHint}
        </p>
      </div>
    );
  }
  // `slice(0, 8)` gives the first rows, and `slice(0, Infinity)` later gives the whole list. The
  // note under a capped list counts the hits and not the rows drawn, so its number does not jump
  // in between. Rows out of view are skipped by the browser and hold about 3.5rem each until they
  // have been measured, which keeps the scroll bar steady.
  return (
    <>
      <ul className="divide-y rounded-card border bg-card">
        {hits.slice(0, rowLimit).map((hit) => (
          <li key={hit.product.id} className="[contain-intrinsic-size:auto_3.5rem] [content-visibility:auto]">
            <button
              type="button"
              disabled={disabled}
              className="flex w-full items-center gap-group rounded-card px-group py-near text-start -outline-offset-3 hover:bg-accent disabled:opacity-48"
              onClick={() => onPick(hit)}
            >
              <HitSummary hit={hit} />
            </button>
          </li>
        ))}
      </ul>
      {capped && (
        <p className="mt-near text-xs text-muted-foreground">{fill(t.goodsCapped, { shown: hits.length, total })}</p>
      )}
    </>
  );
}

/**
 * Memoised on the hit, so the rows already drawn are not worked out again when the rest of the
 * list is added or `disabled` changes.
 */
const HitSummary = memo(function HitSummary({ hit }: { readonly hit: GoodsHit }) {
  const t = useStrings();
  // The second price appears only when the amounts differ, so 20 to 20 reads as a single 20. Of
  // the stock states, "in" shows the quantity, "out" says there is none here, and the remaining
  // one says that it is not tracked.
  const { product, variants, matched, priceFrom, priceTo, stock } = hit;
  // A search that comes down to one variant names it by label and SKU. Otherwise the count of all
  // the product's variants is shown: with 3 of 12 matching, it says 12.
  const only = matched.length === 1 ? matched[0] : undefined;
  const label = only && variantLabelFor(product, only);
  return (
    <>
      <span className="grid min-w-0 flex-1">
        <bdi className={cn("name-fit font-label", stock === "out" && "text-muted-foreground")}>{product.title}</bdi>
        <span className="truncate text-xs text-muted-foreground">
          {label && (
            <>
              <bdi>{label}</bdi> ·{" "}
            </>
          )}
          {only ? <Latin>{only.sku}</Latin> : fill(t.goodsVariantCount, { n: variants.length })}
        </span>
      </span>
      <span className="grid justify-items-end">
        <span>
          <MoneyText money={priceFrom} />
          {priceTo.amount !== priceFrom.amount && (
            <>
              {" – "}
              <MoneyText money={priceTo} />
            </>
          )}
        </span>
        {stock === "in" ? (
          <span className="text-xs text-muted-foreground">
            {fillNodes(t.goodsHere, { qty: <QuantityText quantity={hit.onHand ?? 0} unit={product.unit} /> })}
          </span>
        ) : (
          <Badge variant="outline">{stock === "out" ? t.goodsNoneHere : t.goodsNotTracked}</Badge>
        )}
      </span>
    </>
  );
});
