import { Latin } from "#ui/components/Latin.tsx";
import type { Delivery } from "#ui/db/tags/deliveries.ts";
import type { TagHit } from "#ui/screens/tags/tag-search.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function DeliveryTitle({ delivery: { reference, kind } }: { readonly delivery: Delivery }) {
  const t = useStrings();
  if (reference) return <Latin>{reference}</Latin>;
  return kind === "opening" ? t.tagsDeliveryOpening : t.tagsDeliveryUnnamed;
}

export function VariantLine({ label, variant }: Pick<TagHit, "label" | "variant">) {
  const t = useStrings();
  return (
    <span className="block text-xs text-muted-foreground">
      <bdi>{label ?? t.tagsOneVariant}</bdi> · <Latin className="inline-block">{variant.sku}</Latin>
    </span>
  );
}
