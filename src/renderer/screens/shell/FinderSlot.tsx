import { Suspense, useEffect } from "react";
import { screen } from "#ui/routes/screen-loading.ts";

const OrderFinder = screen(
  "orderFinder",
  async () => (await import("#ui/features/order-finder/OrderFinder.tsx")).OrderFinder,
);

/** The finder is a chunk of its own, loaded ahead: a scan follows F2 at once, and its first keys must not be lost. */
export function FinderSlot({ open, onClose }: { readonly open: boolean; readonly onClose: () => void }) {
  // A failure is reported when the finder is opened.
  useEffect(() => void OrderFinder.fetch().catch(() => {}), []);
  return <Suspense>{open && <OrderFinder onClose={onClose} />}</Suspense>;
}
