import Tag from "lucide-react/icons/tag";
import type { ReactNode } from "react";
import { Empty, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { Delivery } from "#ui/db/tags/deliveries.ts";
import type { TagHit } from "#ui/screens/tags/tag-search.ts";
import { useStrings } from "#ui/strings/language.tsx";

export const Note = ({ children }: { readonly children: ReactNode }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
);

export function EmptyNotice({ title, hint }: { readonly title: string; readonly hint: string }) {
  return (
    <Empty>
      <EmptyHeader>
        <Tag />
        <EmptyTitle>{title}</EmptyTitle>
        <EmptyDescription>{hint}</EmptyDescription>
      </EmptyHeader>
    </Empty>
  );
}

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
