/*
 * Works out which cloth the open garment has at present and how it stands against stock. An edit
 * wins over the stored cloth; the result becomes a stock item, which is checked together with the
 * gate for the business line. The screen reads the returned value to block a save and to tell
 * whether the cloth was touched.
 */
import { useMemo } from "react";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import { clothGate } from "#shared/business/stock/inventory-settings.ts";
import { checkStock } from "#shared/business/stock/stock-line.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { clothChoiceOfLine } from "#ui/features/cloth/stored-cloth.ts";
import { useStock } from "#ui/features/goods/useStock.ts";
import { clothItemOf, isClothChanged, type OpenGarment } from "#ui/screens/amend-order/open-garment.ts";

interface Place {
  readonly brand: Brand;
  readonly storeId: string;
  readonly businessLine: BusinessLine;
}

export type AmendCloth = ReturnType<typeof useAmendCloth>;

/** The cloth of the open garment, checked live against the catalogue and the branch's stock. */
export function useAmendCloth(open: OpenGarment | undefined, { brand, storeId, businessLine }: Place) {
  const id = open?.record.orderDetailId;
  const stored = open?.opened?.cloth;
  const edit = open?.cloth;
  // The edit itself is tested, not its choice: an edit whose choice is undefined means that the
  // cloth was removed, and must not fall back to the stored one.
  const value = useMemo(() => (edit ? edit.choice : stored && clothChoiceOfLine(stored)), [edit, stored]);
  const item = useMemo(() => (id && value ? clothItemOf(id, value, stored) : undefined), [id, value, stored]);
  const { catalogue, sources } = useStock(brand, storeId);
  const gate = clothGate(brand, businessLine);
  return {
    enabled: gate === undefined,
    catalogue,
    value,
    view: item && catalogue && checkStock(item, gate, sources),
    /** Stored cloth that is left as it is never stops a save. */
    isChanged: open !== undefined && isClothChanged(open),
    typed: open?.typedCloth,
    pending: clothPendingOf(open?.typedCloth),
  };
}
