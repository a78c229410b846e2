import { useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { log } from "#bridge/page/client.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";
import { selectUnlessCovered } from "#ui/components/focus/modal-focus.tsx";
import { type BarcodeVerdict, resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import type { GoodsCatalogue } from "#ui/db/catalogue/goods-catalogue.ts";
import { type GoodsHit, searchGoods } from "#ui/db/catalogue/goods-search.ts";
import type { GoodsItem } from "#ui/db/orders/draft-goods.ts";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";
import type { Stock } from "#ui/features/goods/useStock.ts";
import { setWaitingScans, useWaitingScans, waitingScansOf } from "#ui/screens/new-order/waiting-scans.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

const BARCODE_SHAPE = /^[0-9]{8,14}$/;

export interface ScanMessage {
  readonly kind: "message";
  readonly tone: "ok" | "warn" | "bad";
  readonly text: string;
  readonly fix?: string;
}

/** An added line's status follows the live line, so it holds only what names that line. */
export type ScanStatus = ScanMessage | { readonly kind: "added"; readonly variantId: string; readonly name: string };

type OpenDialog =
  | { readonly kind: "matrix"; readonly productId: string }
  | { readonly kind: "length"; readonly variantId: string };

/** Adds all items or none. Calls land in the order in which they are made. */
export type AddGoods = (items: readonly GoodsItem[]) => Promise<unknown>;

export function useGoodsPanel(draftId: string, { catalogue, onHand }: Stock, addGoods: AddGoods) {
  const t = useStrings();
  const waiting = useWaitingScans(draftId);
  const box = useRef<HTMLInputElement>(null);
  const [text, setText] = useState("");
  const [status, setStatus] = useState<ScanStatus>();
  const [open, setOpen] = useState<OpenDialog>();
  /** Counts Enters and picks: a slow add must not report success over the refusal of a later scan. */
  const turn = useRef(0);

  function type(typed: string) {
    setText(typed);
    setStatus(undefined);
  }

  /** The text is left selected, so that the next scan replaces it. */
  function refuse(text: string, fix: string) {
    setStatus({ kind: "message", tone: "bad", text, fix });
    box.current?.focus();
    box.current?.select();
  }

  async function choose(product: Product, variant: ProductVariant) {
    if (product.unit !== "pcs") {
      setOpen({ kind: "length", variantId: variant.id });
      return;
    }
    // The box is emptied before the write, because the next scan does not wait for it.
    const typed = box.current?.value ?? "";
    const ownTurn = turn.current;
    setText("");
    box.current?.focus();
    try {
      await addGoods([{ variantId: variant.id, quantity: 1 }]);
      if (ownTurn === turn.current) setStatus(addedStatus(product, variant));
    } catch (failure) {
      log.warn("stock", "goods could not be added to the ticket");
      // A failure is never hidden, not even by the success of a scan that was made meanwhile.
      turn.current += 1;
      const reason = errorText(renderError(failure, t));
      setStatus({
        kind: "message",
        tone: "bad",
        text: fill(t.goodsNotAdded, { name: nameOf(product, variant) }),
        fix: reason,
      });
      // Selected, or the next scan would be typed behind it.
      flushSync(() => setText((current) => current || typed));
      if (box.current?.value === typed) selectUnlessCovered(box.current);
    }
  }

  function pick({ product, matched: [variant, ...others] }: GoodsHit) {
    turn.current += 1;
    setStatus(undefined);
    if (variant && others.length === 0) void choose(product, variant);
    else setOpen({ kind: "matrix", productId: product.id });
  }

  function submit(boxText: string) {
    const typed = boxText.trim();
    if (typed === "") {
      box.current?.select();
      return;
    }
    if (!catalogue || !onHand) {
      setWaitingScans(draftId, [...waitingScansOf(draftId), typed]);
      type("");
      return;
    }
    turn.current += 1;
    const meaning = meaningOf(typed, catalogue, onHand);
    if (meaning.kind === "found") void choose(meaning.product, meaning.variant);
    else if (meaning.kind === "not_on_sale") refuse(...notOnSaleTexts(meaning, t));
    else followSearch(meaning.hits, typed, meaning.scanned);
  }

  /**
   * Returns what to say about it. Scans that need an answer stay in the list: a message or dialog for each would hide the
   * one before.
   */
  async function addWaiting(): Promise<ScanStatus | undefined> {
    if (!catalogue || !onHand) return undefined;
    const codes = waitingScansOf(draftId);
    const pieces = codes.flatMap((code) => {
      const meaning = meaningOf(code, catalogue, onHand);
      return meaning.kind === "found" && meaning.product.unit === "pcs" ? { code, ...meaning } : [];
    });
    const last = pieces.at(-1);
    if (!last) return undefined;
    const added = new Set(pieces.map(({ code }) => code));
    setWaitingScans(
      draftId,
      codes.filter((code) => !added.has(code)),
    );
    const ownTurn = turn.current;
    try {
      await addGoods(pieces.map(({ variant }) => ({ variantId: variant.id, quantity: 1 })));
      return ownTurn === turn.current ? addedStatus(last.product, last.variant) : undefined;
    } catch (failure) {
      log.warn("stock", "goods that were scanned early could not be added to the ticket");
      setWaitingScans(draftId, [...pieces.map(({ code }) => code), ...waitingScansOf(draftId)]);
      turn.current += 1;
      return { kind: "message", tone: "bad", text: errorText(renderError(failure, t)) };
    }
  }
  const isReady = catalogue !== undefined && onHand !== undefined;
  const onReady = useEffectEvent(addWaiting);
  useEffect(() => {
    if (isReady) void onReady().then((said) => said && setStatus(said));
  }, [isReady]);

  /** As if it were scanned now. */
  function scanWaiting(at: number) {
    const code = waiting[at];
    if (code === undefined) return;
    setWaitingScans(draftId, waiting.toSpliced(at, 1));
    flushSync(() => type(code));
    submit(code);
  }

  function followSearch(hits: readonly GoodsHit[], typed: string, code: string) {
    if (hits.length > 1) setStatus({ kind: "message", tone: "warn", text: t.goodsSeveralMatch });
    else if (hits[0]) pick(hits[0]);
    else if (!BARCODE_SHAPE.test(foldDigitsToAscii(typed))) refuse(t.goodsNoMatch, t.goodsNoMatchHint);
    else refuse(fill(t.goodsUnknownBarcode, { code }), t.goodsUnknownBarcodeHint);
  }

  /** Rejects for the dialog to show. */
  async function addFromDialog(product: Product, items: readonly GoodsItem[]) {
    const known = items.filter(({ variantId }) => catalogue?.variants.has(variantId));
    await addGoods(known);
    const first = known[0] && catalogue?.variants.get(known[0].variantId);
    if (known.length > 1) setStatus({ kind: "message", tone: "ok", text: fill(t.goodsAdded, { name: product.title }) });
    else if (first) setStatus(addedStatus(product, first));
    setText("");
    setOpen(undefined);
  }

  /** What opened the dialog is left selected, so that the next scan replaces it. */
  function closeDialog() {
    box.current?.setSelectionRange(0, text.length);
    setOpen(undefined);
  }

  return { box, text, status, open, waiting, type, submit, scanWaiting, pick, addFromDialog, closeDialog };
}

/** The hits are of the whole catalogue, whatever category is being browsed. */
function meaningOf(typed: string, catalogue: GoodsCatalogue, onHand: OnHandByVariant) {
  const verdict = resolveBarcode(catalogue.barcodes, typed);
  if (verdict.kind !== "unknown") return verdict;
  const { hits } = searchGoods(catalogue, onHand, { text: typed });
  const exactHit = hits.find(({ exact }) => exact);
  if (exactHit?.exact) return { kind: "found", product: exactHit.product, variant: exactHit.exact } as const;
  return { ...verdict, hits };
}

const nameOf = (product: Product, variant: ProductVariant): string =>
  [product.title, variantLabelFor(product, variant)].filter(Boolean).join(" ");

const addedStatus = (product: Product, variant: ProductVariant): ScanStatus => ({
  kind: "added",
  variantId: variant.id,
  name: nameOf(product, variant),
});

function notOnSaleTexts({ product, variant }: BarcodeVerdict & { kind: "not_on_sale" }, t: Strings) {
  const text = fill(t.goodsNotOnSale, { name: product ? nameOf(product, variant) : variant.sku });
  return [text, product?.status === "draft" ? t.goodsNotOnSaleDraftHint : t.goodsNotOnSaleRetiredHint] as const;
}
