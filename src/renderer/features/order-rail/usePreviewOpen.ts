import { useState } from "react";
import { useMeasuredSize } from "#ui/hooks/useMeasuredSize.ts";
import { useRememberedFlag } from "#ui/hooks/useRememberedFlag.ts";

/** What the rail, a garment's form and its preview need side by side, in pixels. */
const ROOM_FOR_COLUMNS = 960;

/**
 * Whether the garment's preview is shown. Taking and amending an order share the choice. Where its column has no room, as
 * beside an open menu in a small window, it lies over the form, and only while somebody wants to see it.
 */
export function usePreviewOpen() {
  /** The ref is for the element that holds the columns. */
  const [{ width }, columns] = useMeasuredSize();
  const [hasColumn, setHasColumn] = useRememberedFlag("korvanest.orders.preview", true);
  const [isOver, setOver] = useState(false);
  const liesOverForm = width < ROOM_FOR_COLUMNS;
  const [isOpen, setOpen] = liesOverForm ? [isOver, setOver] : [hasColumn, setHasColumn];
  return { isOpen, setOpen, liesOverForm, columns };
}
