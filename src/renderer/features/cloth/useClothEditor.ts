import { useState } from "react";
import type { DraftCloth } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { useCountry } from "#ui/components/country.ts";
import { type GoodsCatalogue, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { lengthPrecision, parseLength } from "#ui/features/goods/length.ts";
import { usePendingEdits } from "#ui/hooks/usePendingEdits.ts";

type ClothMode = "stock" | "own" | "none";

/** What the editor still needs before it has a complete choice. */
export type ClothPending = "fabric" | "length" | null;

/** What the editor reads of a draft's cloth or of a `ClothChoice`. */
type ClothValue = Pick<DraftCloth, "kind" | "variantId" | "quantity" | "discountAmount" | "note">;

export interface ClothEditing {
  readonly value: ClothValue | undefined;
  readonly catalogue: GoodsCatalogue | undefined;
  /** If the host's `value` updates only after a write, return that write's promise. */
  readonly onChoose: (choice: ClothChoice | undefined) => Promise<unknown> | void;
}

/** What has been typed and picked; it may be ahead of the choice, or no choice yet. */
interface Inputs {
  /** The choice that the inputs were filled from, or that they last produced. */
  readonly seedKey: string;
  readonly mode: ClothMode;
  /** Chosen in the finder, and waiting for a length. */
  readonly picked: string | undefined;
  readonly isFinderOpen: boolean;
  readonly lengthText: string;
  readonly keypadReplaces: boolean;
  readonly note: string;
}

export type ClothEditor = ReturnType<typeof useClothEditor>;

export function useClothEditor({ value, catalogue, onChoose }: ClothEditing) {
  const country = useCountry();
  const [choice, showUntilWritten] = usePendingEdits(value);
  const [inputs, setInputs] = useState(() => inputsFor(value));
  // Refill the inputs only for a choice made elsewhere. Otherwise typing "12." would come back as 12 and lose the
  // point.
  if (inputs.seedKey !== seedKeyOf(choice)) setInputs(inputsFor(choice));
  const update = (changes: Partial<Inputs>) => setInputs((current) => ({ ...current, ...changes }));

  function choose(next: ClothChoice | undefined) {
    update({ seedKey: seedKeyOf(next), picked: undefined });
    showUntilWritten(() => next, onChoose(next));
  }

  const { mode, picked, lengthText } = inputs;
  const stock = choice?.kind === "stock" ? choice : undefined;
  const variantId = picked ?? stock?.variantId;
  const sourceOf = (id: string | undefined) => (catalogue && id ? saleSourceOf(catalogue, id) : undefined);
  const source = sourceOf(variantId);

  function lengthIn(text: string, ofVariantId: string | undefined): number | undefined {
    const product = sourceOf(ofVariantId)?.product;
    return product && parseLength(text, lengthPrecision(product), country);
  }

  // Without its product a cloth has no length field, so no length can be asked for.
  const lengthValid = !source || lengthIn(lengthText, variantId) !== undefined;
  const typedLength = lengthText.trim();

  return {
    ...inputs,
    stock,
    source,
    variantId,
    isSearching: mode === "stock" && (inputs.isFinderOpen || variantId === undefined),
    isLengthInvalid: !lengthValid && typedLength !== "" && !/[.\u066B]$/.test(typedLength),
    pending: clothPendingOf({ mode, storedKind: choice?.kind, variantId, picked: picked !== undefined, lengthValid }),

    setMode: (next: ClothMode) => {
      if (next === mode) return;
      update({ mode: next, picked: undefined, isFinderOpen: false });
      if (next !== "stock") choose(next === "own" ? ownChoice(inputs.note) : undefined);
      else if (!stock) update({ lengthText: "", keypadReplaces: false });
    },
    setNote: (note: string) => {
      update({ note });
      choose(ownChoice(note));
    },
    setFinderOpen: (isFinderOpen: boolean) => update({ isFinderOpen }),
    pick: (id: string) => {
      const isStored = id === stock?.variantId;
      const quantity = lengthIn(lengthText, id);
      // The text may have been typed for another cloth, which was picked but got no length.
      const text = isStored ? String(stock.quantity ?? "") : lengthText;
      update({
        isFinderOpen: false,
        picked: isStored ? undefined : id,
        lengthText: text,
        keypadReplaces: text !== "",
      });
      if (!isStored && quantity !== undefined) choose(stockChoice(id, quantity, undefined));
    },
    setLength: (text: string) => {
      update({ lengthText: text, keypadReplaces: false });
      const quantity = lengthIn(text, variantId);
      if (variantId === undefined || quantity === undefined) return;
      choose(stockChoice(variantId, quantity, picked === undefined ? stock?.discountAmount : undefined));
    },
    setDiscount: (amount: number | undefined) => {
      if (stock?.variantId && stock.quantity) choose(stockChoice(stock.variantId, stock.quantity, amount));
    },
  };
}

function clothPendingOf(form: {
  readonly mode: ClothMode;
  readonly storedKind: DraftCloth["kind"] | undefined;
  readonly variantId: string | undefined;
  readonly picked: boolean;
  readonly lengthValid: boolean;
}): ClothPending {
  if (form.mode !== "stock") return null;
  if (form.storedKind !== "stock" && !form.picked) return "fabric";
  if (form.variantId === undefined) return null;
  return form.picked || !form.lengthValid ? "length" : null;
}

const inputsFor = (choice: ClothValue | undefined): Inputs => ({
  seedKey: seedKeyOf(choice),
  mode: choice?.kind ?? "none",
  picked: undefined,
  isFinderOpen: false,
  lengthText: choice?.quantity ? String(choice.quantity) : "",
  keypadReplaces: choice?.kind === "stock",
  note: choice?.note ?? "",
});

const seedKeyOf = (choice: ClothValue | undefined): string =>
  JSON.stringify([choice?.kind, choice?.variantId, choice?.quantity, choice?.note]);

const ownChoice = (note: string): ClothChoice => ({ kind: "own", ...(note.trim() && { note: note.trim() }) });

const stockChoice = (variantId: string, quantity: number, discountAmount: number | undefined): ClothChoice => ({
  kind: "stock",
  variantId,
  quantity,
  ...(discountAmount ? { discountAmount } : {}),
});
