import { useRememberedFlag } from "#ui/hooks/useRememberedFlag.ts";

/** Whether the garment's preview column is shown. Taking and amending an order share the choice. */
export const usePreviewOpen = () => useRememberedFlag("korvanest.orders.preview", true);
