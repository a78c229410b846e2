import { useMemo, useState } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { clothChoiceOfLine } from "#ui/features/cloth/stored-cloth.ts";
import type { ClothPending } from "#ui/features/cloth/useClothEditor.ts";
import { useClothLines } from "#ui/features/cloth/useClothLines.ts";
import { clothItemOf, isClothChanged, type OpenGarment } from "#ui/screens/amend-order/open-garment.ts";

interface Place {
  readonly brand: Brand;
  readonly storeId: string;
  readonly businessLine: BusinessLine;
}

/** The cloth of the open garment, checked live against the catalogue and the branch's stock. */
export function useAmendCloth(open: OpenGarment | undefined, place: Place) {
  const id = open?.record.orderDetailId;
  const stored = open?.opened?.cloth;
  const edit = open?.cloth;
  const value = useMemo(() => (edit ? edit.choice : stored && clothChoiceOfLine(stored)), [edit, stored]);
  const items = useMemo(() => (id && value ? [clothItemOf(id, value, stored)] : []), [id, value, stored]);
  const { enabled, catalogue, lines } = useClothLines({ ...place, items, offered: open !== undefined });
  const [pending, setPending] = useState<ClothPending>(null);
  const [nudges, setNudges] = useState(0);
  return {
    enabled,
    catalogue,
    lines,
    value,
    view: id ? lines.get(id) : undefined,
    /** Stored cloth that is left as it is never stops a save. */
    isChanged: open !== undefined && isClothChanged(open),
    /** What the cloth section still needs before its choice is complete. */
    pending: open ? pending : null,
    setPending,
    nudges,
    nudge: () => setNudges((count) => count + 1),
  };
}
