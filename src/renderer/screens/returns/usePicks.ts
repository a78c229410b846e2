import { useState } from "react";
import type { ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import type { BarcodeVerdict } from "#ui/db/catalogue/barcodes.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { type Picks, type ReturnPick, scanMeaning, type SwapChoice } from "#ui/screens/returns/cart.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatQuantity } from "#ui/utils/amounts.ts";

export interface CartToast {
  readonly tone: "success" | "warning" | "destructive";
  readonly text: string;
  readonly undo?: () => void;
}

/** What the cashier enters for the order's lines, by hand or by scanning. */
export function usePicks(returnable: readonly ReturnableLine[]) {
  const t = useStrings();
  const [picks, setPicks] = useState<Picks>({});

  function changePick(orderDetailId: string, change: Partial<ReturnPick>): void {
    const untouched: ReturnPick = { entryId: newClientId(), quantity: 0, note: "" };
    setPicks((all) => ({ ...all, [orderDetailId]: { ...(all[orderDetailId] ?? untouched), ...change } }));
  }

  function setSwap(orderDetailId: string, choice: SwapChoice | undefined): void {
    const clientOrderDetailId = picks[orderDetailId]?.swap?.clientOrderDetailId ?? newId();
    changePick(orderDetailId, { swap: choice && { ...choice, clientOrderDetailId } });
  }

  /** The old ids belong to a body that head office may hold. */
  function renewIds(): void {
    for (const [orderDetailId, { swap }] of Object.entries(picks)) {
      changePick(orderDetailId, { entryId: newClientId(), swap: swap && { ...swap, clientOrderDetailId: newId() } });
    }
  }

  function scan(scanned: BarcodeVerdict): CartToast {
    const meaning = scanMeaning(scanned, returnable, picks);
    if (meaning.kind === "add") {
      const { line, before, quantity } = meaning;
      changePick(line.orderDetailId, { quantity });
      const text = fill(t.retAddedBack, { piece: line.title, q: formatQuantity(quantity) });
      return { tone: "success", text, undo: () => changePick(line.orderDetailId, { quantity: before }) };
    }
    if (meaning.kind === "swap") {
      const { line, source } = meaning;
      setSwap(line.orderDetailId, { variantId: source.variant.id });
      const text = fill(t.retSwappedIn, { neu: source.product.title, old: line.title });
      return { tone: "success", text, undo: () => setSwap(line.orderDetailId, undefined) };
    }
    if (meaning.kind === "all_back")
      return { tone: "warning", text: fill(t.retAllBack, { piece: meaning.line.title }) };
    if (meaning.kind === "unknown") return { tone: "destructive", text: t.retUnknownCode };
    return { tone: "warning", text: meaning.kind === "not_on_sale" ? t.retPickNotOnSale : t.retNotOnTicket };
  }

  return { picks, changePick, setSwap, renewIds, scan };
}
