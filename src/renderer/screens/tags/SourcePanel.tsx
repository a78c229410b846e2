import ChevronRight from "lucide-react/icons/chevron-right";
import Plus from "lucide-react/icons/plus";
import Tag from "lucide-react/icons/tag";
import { type ComponentProps, useRef } from "react";
import { Badge } from "#ui/components/Badge.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { Card } from "#ui/components/Card.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { MAX_DELIVERIES_SHOWN } from "#ui/db/tags/deliveries.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { DeliveryTitle, VariantLine } from "#ui/screens/tags/pieces.tsx";
import { searchTagVariants, TAG_SEARCH_LIMIT } from "#ui/screens/tags/tag-search.ts";
import type { TagsModel } from "#ui/screens/tags/useTagsScreen.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { instantIn } from "#ui/utils/brand-dates.ts";

const LIST = "-mx-field min-h-0 divide-y overflow-y-auto border-y max-xl:max-h-72";

export function SourcePanel(model: TagsModel) {
  const t = useStrings();
  return (
    <Card className="min-h-0 gap-field p-field">
      <h2 className="sr-only">{t.tagsSourceLabel}</h2>
      <Segmented
        label={t.tagsSourceLabel}
        value={model.source}
        onChange={model.setSource}
        options={[
          { value: "delivery", label: t.tagsFromDelivery },
          { value: "search", label: t.tagsSearchProducts, showsScanBox: true },
        ]}
      />
      {model.source === "delivery" ? <Deliveries {...model} /> : <VariantSearch {...model} />}
    </Card>
  );
}

function Deliveries({ deliveries, delivery: shown, pickDelivery, brand }: TagsModel) {
  const t = useStrings();
  const zone = useStoreZone();
  if (!deliveries) return <ScreenLoading />;
  if (deliveries.length === 0)
    return <EmptyNotice icon={Tag} title={t.tagsNoDeliveries} hint={t.tagsNoDeliveriesHint} />;
  return (
    <>
      <ul className={LIST}>
        {deliveries.slice(0, MAX_DELIVERIES_SHOWN).map((delivery) => (
          <ListButton key={delivery.key} aria-pressed={delivery === shown} onClick={() => pickDelivery(delivery.key)}>
            <span className="min-w-0 flex-1">
              <span className="block font-label wrap-anywhere">
                <DeliveryTitle delivery={delivery} />
                {delivery.counterparty && " · "}
                <bdi>{delivery.counterparty}</bdi>
              </span>
              <span className="block text-xs text-muted-foreground">
                <Latin>{instantIn(brand, zone, delivery.at)}</Latin> ·{" "}
                {fill(t.tagsDeliveryVariants, { n: delivery.rows.length })}
              </span>
            </span>
            <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground rtl:-scale-x-100" />
          </ListButton>
        ))}
      </ul>
      {deliveries.length > MAX_DELIVERIES_SHOWN && (
        <Caption>{fill(t.tagsDeliveriesCapped, { n: MAX_DELIVERIES_SHOWN })}</Caption>
      )}
      <Caption>{t.tagsDeliveryNote}</Caption>
    </>
  );
}

function VariantSearch({ catalogue, searchText, setSearchText, add }: TagsModel) {
  const t = useStrings();
  const { hits, capped } = searchTagVariants(catalogue, searchText);
  const hasText = searchText.trim() !== "";
  const box = useRef<HTMLInputElement>(null);

  // Searches again with the box's own text: a scanner is faster than a render.
  function addTyped(text: string): void {
    const found = searchTagVariants(catalogue, text);
    const hit = found.exact ?? (found.hits.length === 1 ? found.hits[0] : undefined);
    if (!hit) {
      // The next scan replaces the text.
      box.current?.select();
      return;
    }
    add(hit.variant.id);
    setSearchText("");
  }

  return (
    <>
      <FilterSearch
        inputRef={box}
        value={searchText}
        onChange={setSearchText}
        onSubmit={addTyped}
        placeholder={t.tagsSearchLabel}
        className="w-full"
        autoFocus
        isScanBox
      />
      {!hasText && <Caption>{t.tagsSearchPrompt}</Caption>}
      {hasText && hits.length === 0 && <EmptyNotice icon={Tag} title={t.tagsSearchNone} hint={t.tagsSearchNoneHint} />}
      {hits.length > 0 && (
        <ul className={LIST}>
          {hits.map(({ product, variant, label }) => (
            <ListButton key={variant.id} onClick={() => add(variant.id)}>
              <span className="min-w-0 flex-1">
                <bdi className="font-label wrap-anywhere">{product.title}</bdi>{" "}
                {product.status === "draft" && <Badge variant="secondary">{t.tagsDraftBadge}</Badge>}
                <VariantLine label={label} variant={variant} />
              </span>
              <Plus aria-hidden className="size-4 shrink-0 text-primary" />
            </ListButton>
          ))}
        </ul>
      )}
      {capped && <Caption>{fill(t.tagsSearchCapped, { n: TAG_SEARCH_LIMIT })}</Caption>}
    </>
  );
}

const ListButton = (props: ComponentProps<"button">) => (
  <li>
    <button
      type="button"
      className="flex w-full items-center gap-near px-field py-near text-start -outline-offset-2 hover:bg-accent aria-pressed:bg-selected"
      {...props}
    />
  </li>
);
