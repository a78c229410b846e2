import type { LayoutProps } from "#print/layouts/props.ts";
import { type Price, priceLineFor, tagTypeFor, WEIGHT, type TagLine, type TagType } from "#print/layouts/tag-type.ts";
import { BidiValue } from "#print/primitives/Bidi.tsx";
import { TagBarcode } from "#print/primitives/Symbols.tsx";
import type { PrintDirection } from "#shared/printing/print-strings.ts";
import { hasArabicScript } from "#shared/utils/bidi.ts";

type Props = LayoutProps<"product_tag">;

/** The price stickers of one variant, all alike. */
export function ProductTag(props: Props) {
  const type = tagTypeFor(props.document);
  const length = Math.max(1, Math.trunc(props.document.count));
  return Array.from({ length }, (_, place) => <ProductTagSheet key={place} {...props} {...type} />);
}

function ProductTagSheet({ document, baseMm, twoLineName, language, direction }: Props & TagType) {
  const { brandName, skuText, price, barcode } = document;
  // Letter spacing would break the joins of Arabic script.
  const isWordmark = language === "en" && !hasArabicScript(brandName ?? "");
  const line = { document, direction };
  return (
    <section className="sheet sheet-tag">
      <div className="tag-face" dir={direction}>
        <div className="tag-text" style={{ fontSize: `${baseMm}mm` }}>
          <TextLine {...line} name="brandName" className={isWordmark ? "tag-bold tag-wordmark" : "tag-bold"} />
          <TextLine {...line} name="productName" className={twoLineName ? "tag-bold tag-two-lines" : "tag-bold"} />
          <TextLine {...line} name="variantLabel" className="tag-medium" />
          <TextLine {...line} name="label" />
          {skuText && (
            <div className="tag-line" dir="ltr" style={sizeOf("skuText")}>
              {skuText}
            </div>
          )}
          {price && <PriceLine price={price} baseMm={baseMm} />}
          <TextLine {...line} name="taxNote" />
        </div>
        <div className="tag-code" dir="ltr">
          <TagBarcode code={barcode} />
          <TagDigits value={barcode.value} />
        </div>
      </div>
    </section>
  );
}

function PriceLine({ price, baseMm }: Pick<TagType, "baseMm"> & { readonly price: Price }) {
  const { sizeEm, was } = priceLineFor(price, baseMm);
  return (
    <div className="tag-line tag-price" style={{ fontSize: `${sizeEm}em` }}>
      <bdi className="tag-bold">{price.now}</bdi>
      {was && <bdi className="tag-was">{was}</bdi>}
    </div>
  );
}

interface TextLineProps extends Pick<Props, "document" | "direction"> {
  readonly name: Exclude<TagLine, "price">;
  readonly className?: string;
}

function TextLine({ document, direction, name, className = "" }: TextLineProps) {
  const text = document[name];
  if (!text) return null;
  return (
    <div className={`tag-line ${className}`} dir={lineDirection(text, direction)} style={sizeOf(name)}>
      <BidiValue value={text} direction={direction} />
    </div>
  );
}

/** The first digit before the start guard, and six under each half of the symbol. */
function TagDigits({ value }: { readonly value: string }) {
  const cells = (digits: string) => digits.split("").map((digit, place) => <span key={place}>{digit}</span>);
  return (
    <div className="tag-digits" aria-hidden>
      <div className="tag-first-digit">{value.slice(0, 1)}</div>
      <div className="tag-half tag-left-half">{cells(value.slice(1, 7))}</div>
      <div className="tag-half tag-right-half">{cells(value.slice(7, 13))}</div>
    </div>
  );
}

const sizeOf = (line: TagLine) => ({ fontSize: `${WEIGHT[line]}em` });

const lineDirection = (text: string, direction: PrintDirection) => (hasArabicScript(text) ? "rtl" : direction);
