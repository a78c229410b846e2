import { useState } from "react";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import type { StockLine } from "#shared/business/stock/stock-line.ts";
import type { DraftCloth, TypedCloth } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { useCountry } from "#ui/components/country.ts";
import { type GoodsCatalogue, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { lengthPrecision, parseLength } from "#ui/features/goods/length.ts";

type ClothMode = "stock" | "own" | "none";

/** What the editor reads of a draft's cloth or of a `ClothChoice`. */
type ClothValue = Pick<DraftCloth, "kind" | "variantId" | "quantity" | "discountAmount" | "note">;

/** The host shows every edit by the next render. */
export interface ClothEditing {
  readonly value: ClothValue | undefined;
  /** Kept with the garment, so that an unfinished choice outlives this form and still stops the order. */
  readonly typed: TypedCloth | undefined;
  readonly catalogue: GoodsCatalogue | undefined;
  /** Knows the unit of cloth that the catalogue no longer has. */
  readonly view: StockLine | undefined;
  readonly onChoose: (choice: ClothChoice | undefined) => void;
  readonly onType: (typed: TypedCloth | undefined) => void;
}

/** Ends with what may be a decimal sign. Marking 2,5 while it is typed would move the keypad. */
const UNFINISHED = /[.,/\u060C\u066B]$/;

export type ClothEditor = ReturnType<typeof useClothEditor>;

export function useClothEditor({ value, typed, catalogue, view, onChoose, onType }: ClothEditing) {
  const country = useCountry();
  const [isFinderOpen, setFinderOpen] = useState(false);
  // A length and a note are stored without the zeros and spaces that somebody is about to type behind.
  const [lastLength, setLastLength] = useState("");
  const [lastNote, setLastNote] = useState("");

  const mode: ClothMode = typed ? "stock" : (value?.kind ?? "none");
  const stock = value?.kind === "stock" ? value : undefined;
  const variantId = typed ? typed.variantId : stock?.variantId;
  const isChosen = stock !== undefined && variantId === stock.variantId;
  const sourceOf = (id: string | undefined) => (catalogue && id ? saleSourceOf(catalogue, id) : undefined);

  /** How a length of this cloth is written. */
  function measureOf(id: string | undefined) {
    const product = sourceOf(id)?.product;
    if (product) return { unit: product.unit, precision: lengthPrecision(product) };
    return view?.unitPrice && id === view.variantId ? view : undefined;
  }

  function lengthIn(text: string, ofVariantId: string | undefined): number | undefined {
    const measure = measureOf(ofVariantId);
    return measure && parseLength(text, measure.precision, country);
  }

  function textOfStored(): string {
    if (!isChosen || stock.quantity === undefined) return "";
    return lengthIn(lastLength, variantId) === stock.quantity ? lastLength : String(stock.quantity);
  }
  const lengthText = typed?.length ?? textOfStored();

  /** The length is the last part of a choice. */
  function chooseLength(id: string, text: string, discountAmount: number | undefined) {
    const quantity = lengthIn(text, id);
    if (quantity === undefined) {
      onType({ ...typed, variantId: id, length: text.slice(0, MAX_SHORT_TEXT_LENGTH) });
      return;
    }
    onChoose({ kind: "stock", variantId: id, quantity, ...(discountAmount && { discountAmount }) });
    onType(typed?.discount && id === stock?.variantId ? { variantId: id, discount: typed.discount } : undefined);
  }

  function chooseOwn(note: string) {
    setLastNote(note);
    onChoose({ kind: "own", ...(note.trim() && { note: note.trim() }) });
  }

  const storedNote = value?.note ?? "";
  const note = lastNote.trim() === storedNote ? lastNote : storedNote;

  return {
    mode,
    pending: clothPendingOf(typed),
    stock,
    variantId,
    isChosen,
    source: sourceOf(variantId),
    measure: measureOf(variantId),
    isSearching: mode === "stock" && (isFinderOpen || variantId === undefined),
    lengthText,
    isLengthInvalid: typed?.length !== undefined && typed.length.trim() !== "" && !UNFINISHED.test(typed.length),
    note,

    setFinderOpen,
    setMode: (next: ClothMode) => {
      if (next === mode) return;
      setFinderOpen(false);
      if (next === "stock") {
        onType({});
        return;
      }
      if (next === "own") chooseOwn(note || lastNote);
      else onChoose(undefined);
      onType(undefined);
    },
    setNote: chooseOwn,
    pick: (id: string) => {
      setFinderOpen(false);
      if (id === stock?.variantId) onType(undefined);
      else chooseLength(id, lengthText, undefined);
    },
    setLength: (text: string) => {
      setLastLength(text);
      if (variantId) chooseLength(variantId, text, isChosen ? stock.discountAmount : undefined);
    },
    setDiscount: (discountAmount: number | undefined, discount?: string) => {
      if (!stock?.variantId || !stock.quantity) return;
      const { variantId: id, quantity } = stock;
      onChoose({ kind: "stock", variantId: id, quantity, ...(discountAmount && { discountAmount }) });
      if (discount || typed?.length !== undefined) onType({ ...typed, variantId: id, discount });
      else if (typed) onType(undefined);
    },
  };
}
