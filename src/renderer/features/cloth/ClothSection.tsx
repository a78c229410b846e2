import { type ReactNode, useId, useState } from "react";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import { quickLengthsFor } from "#shared/business/stock/inventory-settings.ts";
import { lineNeedsApproval } from "#shared/business/stock/stock-line.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_STOCK_NOTE_LENGTH } from "#shared/constants/stock.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Field, FieldError } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { priceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { clothIssueText, newPriceNote, stockNote } from "#ui/features/cloth/cloth-notes.tsx";
import { ClothFinder, ClothIdentity } from "#ui/features/cloth/ClothFinder.tsx";
import { type ClothEditing, type ClothEditor, useClothEditor } from "#ui/features/cloth/useClothEditor.ts";
import { LengthField } from "#ui/features/goods/LengthField.tsx";
import { NOTE_TONES } from "#ui/features/goods/line-texts.tsx";
import { ForbiddenDiscount } from "#ui/features/order-rail/ForbiddenDiscount.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ClothSectionProps extends ClothEditing {
  readonly garmentId: string;
  /** How many pieces are cut from the cloth. */
  readonly pieces: number;
  readonly brand: Brand;
  readonly storeId: string;
  /** In an amendment: the cloth that the garment has now. */
  readonly stored?: OrderCloth | undefined;
  readonly disabled: boolean;
  readonly canDiscount: boolean;
  /** A discount that the user may not give must be removed before saving, also one that was there before. */
  readonly refusesDiscount?: boolean | undefined;
  /** Why the last save refused this cloth. */
  readonly refusals?: readonly StockIssue[] | undefined;
  readonly onApprove?: (() => void) | undefined;
}

/** Where one garment's cloth comes from. Every finished choice goes to the host at once. */
export const ClothSection = (props: ClothSectionProps) => <GarmentCloth key={props.garmentId} {...props} />;

function GarmentCloth(props: ClothSectionProps) {
  const { view, catalogue, brand, storeId, disabled, refusals = [] } = props;
  const t = useStrings();
  const editor = useClothEditor(props);
  // The length takes the focus when the finder closes, not when a garment with cloth is opened.
  const [hasUsedFinder, setUsedFinder] = useState(false);
  if (editor.isSearching && !hasUsedFinder) setUsedFinder(true);
  const codes = new Set([...(view?.issues ?? []), ...refusals].map(({ code }) => code));
  const showsChosen = editor.mode === "stock" && !editor.isSearching;
  const messages = (
    <FieldError className="empty:hidden">
      {[...codes].map((code) => (
        <p key={code}>{clothIssueText({ code }, view, t)}</p>
      ))}
    </FieldError>
  );

  return (
    <div className="@container grid grid-cols-1 gap-field">
      <Segmented
        label={t.clothModeLabel}
        options={[
          { value: "stock", label: t.clothModeStock },
          { value: "own", label: t.clothModeOwn },
          { value: "none", label: t.clothModeNone },
        ]}
        value={editor.mode}
        onChange={editor.setMode}
        disabled={disabled}
      />
      {editor.mode === "none" && <p className="text-muted-foreground">{t.clothNoneBody}</p>}
      {editor.mode === "own" && <OwnCloth editor={editor} disabled={disabled} />}
      {editor.isSearching && (
        <div {...attentionIf(editor.pending === "fabric")}>
          <ClothFinder
            {...{ catalogue, storeId, disabled }}
            brandId={brand.id}
            onPick={editor.pick}
            onClose={editor.variantId === undefined ? undefined : () => editor.setFinderOpen(false)}
          />
        </div>
      )}
      {showsChosen && (
        <ChosenCloth
          {...props}
          editor={editor}
          messages={messages}
          autoFocus={hasUsedFinder}
          isDiscountInvalid={codes.has("discount_exceeds_amount") || codes.has("discount_shape")}
        />
      )}
      {!showsChosen && messages}
    </div>
  );
}

/** Where the focus goes when an unfinished choice stops the order. */
const attentionIf = (isPending: boolean) => ({ "data-needs-attention": isPending ? "" : undefined });

function OwnCloth({ editor, disabled }: { readonly editor: ClothEditor; readonly disabled: boolean }) {
  const t = useStrings();
  return (
    <>
      <p className="text-muted-foreground">{t.clothOwnBody}</p>
      <Field label={t.clothOwnNote}>
        <Input
          autoComplete="off"
          maxLength={MAX_STOCK_NOTE_LENGTH}
          value={editor.note}
          onChange={(event) => editor.setNote(event.currentTarget.value)}
          disabled={disabled}
        />
      </Field>
    </>
  );
}

interface ChosenClothProps extends ClothSectionProps {
  readonly editor: ClothEditor;
  /** Shown beside the length: under its keypad they would be out of sight. */
  readonly messages: ReactNode;
  readonly autoFocus: boolean;
  readonly isDiscountInvalid: boolean;
}

function ChosenCloth({ editor, messages, autoFocus, isDiscountInvalid, ...section }: ChosenClothProps) {
  const { catalogue, brand, disabled, canDiscount, onApprove } = section;
  const { source, measure, stock, isChosen } = editor;
  const t = useStrings();
  const lengthId = useId();
  // While a pick waits for its length, the view is still that of the cloth before it.
  const view = isChosen ? section.view : undefined;
  const title = source?.product.title ?? view?.title ?? "";
  const note = view && stockNote(view, t);
  const { currencyCode } = brand;
  const discount =
    section.typed?.discount ?? (stock?.discountAmount ? { amount: stock.discountAmount, currencyCode } : undefined);

  return (
    <>
      <div className="flex items-center gap-field rounded-control bg-muted px-field py-near">
        <ClothIdentity
          title={title}
          variantLabel={source ? variantLabelFor(source.product, source.variant) : view?.variantLabel}
          sku={source?.variant.sku ?? view?.sku}
          price={view?.unitPrice ?? (source && catalogue && priceOf(catalogue, source.variant).price)}
          unit={source?.product.unit ?? view?.unit}
        />
        <Button
          variant="outline"
          size="sm"
          aria-label={fill(t.clothChangeOf, { name: title })}
          disabled={disabled}
          onClick={() => editor.setFinderOpen(true)}
        >
          {t.clothChange}
        </Button>
      </div>
      <div className="grid items-start gap-field @sm:grid-cols-2 @lg:gap-x-screen">
        {measure && (
          <div {...attentionIf(editor.pending === "length")}>
            <LengthField
              id={lengthId}
              unit={measure.unit}
              precision={measure.precision}
              purpose={section.pieces > 1 ? fill(t.clothForPieces, { n: section.pieces }) : undefined}
              quick={quickLengthsFor(brand, measure.unit, measure.precision)}
              keypad
              value={editor.lengthText}
              onChange={editor.setLength}
              invalid={editor.isLengthInvalid}
              autoFocus={autoFocus}
              disabled={disabled}
            />
          </div>
        )}
        {/* The messages come last: they appear as the length is entered. */}
        <div className="grid gap-field">
          {canDiscount && stock && isChosen && (
            <div {...attentionIf(editor.pending === "discount")}>
              <Field label={t.clothDiscount} hint={t.clothDiscountHint}>
                <MoneyInput
                  label={`${t.clothDiscount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`}
                  currencyCode={currencyCode}
                  value={stock.discountAmount}
                  unread={section.typed?.discount}
                  onChange={editor.setDiscount}
                  invalid={isDiscountInvalid}
                  disabled={disabled}
                />
              </Field>
            </div>
          )}
          <p role="status" className={cn("font-label empty:hidden", note && NOTE_TONES[note.tone])}>
            {note?.text}
          </p>
          <p role="status" className={cn("empty:hidden", NOTE_TONES.warning)}>
            {view && newPriceNote(view, section.stored, t)}
          </p>
          {view && lineNeedsApproval(view) && onApprove && (
            <Button variant="secondary" className="justify-self-start" disabled={disabled} onClick={() => onApprove()}>
              {t.goodsApproveSelf}
            </Button>
          )}
          {messages}
          {section.refusesDiscount && discount && isChosen && (
            <ForbiddenDiscount discount={discount} disabled={disabled} onRemove={() => editor.setDiscount(undefined)} />
          )}
        </div>
      </div>
    </>
  );
}
