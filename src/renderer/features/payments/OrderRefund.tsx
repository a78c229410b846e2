import { log } from "#bridge/page/client.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { type PartialSave, partialSaveOf, type RefundRow } from "#ui/db/payments/outcome.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { RefundDialog } from "#ui/features/payments/RefundDialog.tsx";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";

interface OrderRefundProps {
  readonly view: OrderView;
  readonly brand: Brand;
  /** Every row was recorded. Stop rendering it then. */
  readonly onRefunded: () => void;
  readonly onDiscountFirst?: (() => void) | undefined;
  readonly onClose: () => void;
}

/** The refund dialog of an order that exists. A refusal or a partial save stays in it. */
export function OrderRefund({ view, brand, onRefunded, onDiscountFirst, onClose }: OrderRefundProps) {
  const orderId = view.order.id;
  const context = useActing();
  const { database } = useBoot();
  const write = useWrite("payments");

  async function refund(rows: readonly RefundRow[]): Promise<PartialSave | undefined> {
    if (!context) return undefined;
    let partial: PartialSave | undefined;
    await write.run("could not record the refund", async () => {
      const outcome = await recordRefunds(database, orderId, rows, context);
      const [first] = outcome.failed;
      if (!first) {
        onRefunded();
        return;
      }
      const counts = { written: outcome.written.length, failed: outcome.failed.length };
      log.error("payments", "some refund rows were not recorded", { orderId, ...counts });
      partial = partialSaveOf(outcome);
      if (!partial) throw first.failure;
    });
    return partial;
  }

  return (
    <RefundDialog
      {...{ view, brand, onDiscountFirst, onClose }}
      saving={write.isBusy}
      error={write.error}
      onConfirm={refund}
    />
  );
}
