import { useState } from "react";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { useMeasuredSize } from "#ui/hooks/useMeasuredSize.ts";
import { useRememberedFlag } from "#ui/hooks/useRememberedFlag.ts";

/** What the rail, a garment's form and its preview need side by side, in pixels. */
const ROOM_FOR_COLUMNS = 960;
/** With less than this, the preview takes room that the form can use. */
const ROOM_TO_SPARE = 1100;

export type PreviewOpen = ReturnType<typeof usePreviewOpen>;

/**
 * Whether the garment's preview is shown. Taking and amending an order share the choice. Until somebody chooses, it is open
 * where there is room to spare, and for garments that carry a pattern. Where its column has no room, as beside an open menu
 * in a small window, it lies over the form until somebody goes on there: what is typed or missing must be seen.
 */
export function usePreviewOpen(businessLine: BusinessLine | undefined) {
  /** The ref is for the element that holds the columns. */
  const [{ width }, columns] = useMeasuredSize();
  const drawsPatterns = TAPPE_SET_BUSINESS_LINES.some((line) => line === businessLine);
  const [hasColumn, setHasColumn] = useRememberedFlag(
    "korvanest.orders.preview",
    drawsPatterns || width >= ROOM_TO_SPARE,
  );
  const [isOver, setOver] = useState(false);
  const liesOverForm = width < ROOM_FOR_COLUMNS;
  const [isOpen, setOpen] = liesOverForm ? [isOver, setOver] : [hasColumn, setHasColumn];
  /** Its dialog may be open when the window gets smaller, so the pane is hidden then, and stays. */
  const isKept = hasColumn || isOver;
  return { isOpen, isKept, setOpen, liesOverForm, columns, onFormFocus: () => setOver(false) };
}
