import { Caption } from "#ui/components/Caption.tsx";
import { Card, CardTitle } from "#ui/components/Card.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { Label } from "#ui/components/Label.tsx";
import { SWITCHED_FIELDS } from "#ui/screens/tags/tag-rows.ts";
import { TagPreview } from "#ui/screens/tags/TagPreview.tsx";
import type { TagsModel } from "#ui/screens/tags/useTagsScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";

const FIELD_LABELS = {
  productName: "tagsFieldName",
  variantLabel: "tagsFieldVariant",
  skuText: "tagsFieldSku",
  price: "tagsFieldPrice",
} as const;

export function PreviewPanel({ fields, switchField, previewed, previewDocument, language }: TagsModel) {
  const t = useStrings();
  return (
    <Card className="min-h-0 gap-field overflow-y-auto p-field">
      <CardTitle render={<h2 />}>{t.tagsPreviewTitle}</CardTitle>
      <fieldset className="grid grid-cols-2 gap-field">
        <legend className="mb-near text-xs font-label text-muted-foreground">{t.tagsFieldsLabel}</legend>
        {SWITCHED_FIELDS.map((field) => (
          <Label key={field} className="flex items-center gap-near">
            <Checkbox checked={fields.includes(field)} onCheckedChange={(isOn) => switchField(field, isOn)} />
            {t[FIELD_LABELS[field]]}
          </Label>
        ))}
      </fieldset>
      <Caption>{t.tagsFieldsNote}</Caption>
      {previewed && previewDocument ? (
        <figure className="grid gap-near">
          <TagPreview key={previewed.variantId} document={previewDocument} language={language} />
          <figcaption className="text-center text-xs wrap-anywhere">
            <bdi>{previewed.product.title}</bdi> · <bdi>{previewed.label ?? t.tagsOneVariant}</bdi>
          </figcaption>
        </figure>
      ) : (
        <p className="rounded-card border border-dashed p-screen text-center text-muted-foreground">
          {t.tagsPreviewPick}
        </p>
      )}
      <Caption>{t.tagsPreviewNote}</Caption>
      <Caption>{language === "fa" ? t.tagsLanguageFa : t.tagsLanguageEn}</Caption>
      <Caption>{t.tagsPriceNote}</Caption>
    </Card>
  );
}
