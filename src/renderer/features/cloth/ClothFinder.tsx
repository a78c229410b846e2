import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import type { Money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { type GoodsCatalogue, priceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { searchGoods } from "#ui/db/catalogue/goods-search.ts";
import { type OnHandByVariant, onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { unitPriceText } from "#ui/features/cloth/cloth-text.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

const FINDER_ROWS = 8;

interface ClothFinderProps {
  readonly catalogue: GoodsCatalogue | undefined;
  readonly brandId: string;
  readonly storeId: string;
  readonly disabled: boolean;
  readonly onPick: (variantId: string) => void;
  /** Given when there is a chosen cloth to go back to. */
  readonly onClose: (() => void) | undefined;
}

export function ClothFinder({ catalogue, brandId, storeId, disabled, onPick, onClose }: ClothFinderProps) {
  const t = useStrings();
  const box = useRef<HTMLInputElement>(null);
  const [text, setText] = useState("");
  const onHand = useFreshStream(onHandByVariant$, catalogue && { brandId, storeId });

  function pickExact(typed: string) {
    if (!catalogue || disabled || typed.trim() === "") return;
    // The stock only ranks the hits, so a scan need not wait for it.
    const exact = searchGoods(catalogue, onHand ?? new Map(), { text: typed }).hits.find((hit) => hit.exact)?.exact;
    if (exact) onPick(exact.id);
    // The next scan replaces the text.
    else box.current?.select();
  }

  return (
    <div role="presentation" className="grid grid-cols-1 gap-near" onKeyDown={moveByArrows}>
      <div className="flex items-start gap-near">
        <FilterSearch
          className="min-w-0 flex-1"
          placeholder={t.clothFindLabel}
          hint={t.clothFindHint}
          autoFocus
          shortcut={false}
          inputRef={box}
          value={text}
          onChange={setText}
          onSubmit={pickExact}
        />
        {onClose && (
          <Button variant="outline" size="sm" onClick={onClose}>
            {t.goodsClose}
          </Button>
        )}
      </div>
      {text.trim() !== "" &&
        (catalogue && onHand ? (
          <Matches {...{ catalogue, onHand, text, disabled, onPick }} />
        ) : (
          <p className="text-muted-foreground">{t.loading}</p>
        ))}
    </div>
  );
}

/** Down and Up go from the search box through the rows. */
function moveByArrows(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
  event.preventDefault();
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>("input, li button")];
  stops[stops.indexOf(event.target as HTMLElement) + (event.key === "ArrowDown" ? 1 : -1)]?.focus();
}

interface MatchesProps extends Pick<ClothFinderProps, "disabled" | "onPick"> {
  readonly catalogue: GoodsCatalogue;
  readonly onHand: OnHandByVariant;
  readonly text: string;
}

function Matches({ catalogue, onHand, text, disabled, onPick }: MatchesProps) {
  const t = useStrings();
  const { hits, capped } = useMemo(() => searchGoods(catalogue, onHand, { text }), [catalogue, onHand, text]);
  const found = hits.flatMap(({ product, matched }) => matched.map((variant) => ({ product, variant })));
  const shown = found.slice(0, FINDER_ROWS);
  if (found.length === 0) return <p className="text-muted-foreground">{t.goodsNoMatch}</p>;
  return (
    <>
      <ul className="divide-y rounded-control border">
        {shown.map(({ product, variant }) => (
          <li key={variant.id}>
            <Match
              {...{ product, variant, disabled }}
              price={priceOf(catalogue, variant).price}
              onHand={onHand.get(variant.id) ?? 0}
              onPick={() => onPick(variant.id)}
            />
          </li>
        ))}
      </ul>
      {(capped || found.length > shown.length) && (
        <p className="text-xs text-muted-foreground">
          {fill(capped ? t.goodsCappedMore : t.goodsCapped, { shown: shown.length, total: found.length })}
        </p>
      )}
    </>
  );
}

interface MatchProps {
  readonly product: Product;
  readonly variant: ProductVariant;
  readonly price: Money;
  readonly onHand: number;
  readonly disabled: boolean;
  readonly onPick: () => void;
}

function Match({ product, variant, price, onHand, disabled, onPick }: MatchProps) {
  const t = useStrings();
  return (
    <button
      type="button"
      disabled={disabled}
      className={cn(
        "flex w-full items-center gap-field rounded-control px-field py-1.5 text-start hover:bg-accent disabled:opacity-48",
        variant.tracked && onHand <= 0 && "text-muted-foreground",
      )}
      onClick={onPick}
    >
      <ClothIdentity
        title={product.title}
        variantLabel={variantLabelFor(product, variant)}
        sku={variant.sku}
        price={price}
        unit={product.unit}
      />
      <span className="shrink-0 text-xs">
        {variant.tracked
          ? fillNodes(t.goodsHere, { qty: <QuantityText quantity={onHand} unit={product.unit} /> })
          : t.goodsNotTracked}
      </span>
    </button>
  );
}

interface ClothIdentityProps {
  readonly title: string;
  readonly variantLabel: string | undefined;
  readonly sku: string | undefined;
  readonly price: Money | undefined;
  readonly unit: ProductUnit | undefined;
}

export function ClothIdentity({ title, variantLabel, sku, price, unit }: ClothIdentityProps) {
  const t = useStrings();
  return (
    <span className="min-w-0 flex-1">
      <bdi className="name-fit font-label">{variantLabel ? `${title} · ${variantLabel}` : title}</bdi>
      <span className="block text-xs text-muted-foreground">
        <Latin className="font-mono">{sku}</Latin>
        {price && ` · ${unitPriceText(price, unit, t)}`}
      </span>
    </span>
  );
}
