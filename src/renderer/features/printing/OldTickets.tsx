/*
 * Turns the stream of outdated work tickets into a warning with two actions, print and dismiss.
 * Both work on the same filtered rows: printing goes through the order printer one ticket at a
 * time, and dismissing forgets the rows in the database. The component keeps no list of its own,
 * so what it shows follows the stream.
 */
import Printer from "lucide-react/icons/printer";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { forgetOldTickets, oldTickets$ } from "#ui/db/orders/old-tickets.ts";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { usePrintOrder } from "#ui/features/printing/usePrintOrder.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * With eight rows, six numbers are shown and then "+ 2". The limit is for display only: both
 * buttons still act on all eight.
 */
const NUMBERS_SHOWN = 6;

/**
 * Names the garments that were changed since their work ticket was printed, or the workshop would cut from the old one.
 * Every screen where a garment or its days can be changed shows it, in its `NoticeArea`.
 */
export function OldTickets({ orderId }: { readonly orderId?: string }) {
  const t = useStrings();
  const { database } = useBoot();
  const printer = usePrintOrder(useBrand());
  // Until the stream has a value the list is empty, so nothing is shown.
  const old = useTolerantStream("the old work tickets", oldTickets$, true) ?? [];
  const rows = old.filter(({ order }) => orderId === undefined || order.id === orderId);

  async function printAll(): Promise<void> {
    // Stops at the first ticket that does not print, so that the rest are not tried on a printer
    // that has just failed. The loop keeps the rows of the render in which the button was pressed,
    // even if the list changes meanwhile.
    for (const { order, garment } of rows) if (!(await printer.printTicket(order.id, garment.id))) return;
  }

  const dismiss = () =>
    forgetOldTickets(
      database,
      rows.map(({ garment }) => garment.id),
    );

  if (rows.length === 0) return null;
  return (
    <Alert role="presentation" variant="warning" className="items-center py-tight [&>svg]:row-span-1 [&>svg]:mt-0">
      <TriangleAlert />
      <div className="flex flex-wrap items-center gap-near">
        <div className="flex-1">
          <p className="flex flex-wrap gap-x-near">
            {t.printTicketsOld}
            {rows.slice(0, NUMBERS_SHOWN).map(({ order, garment }) => (
              <OrderNumber key={garment.id} {...{ order, garment }} className="font-title" />
            ))}
            {rows.length > NUMBERS_SHOWN && <Latin>+ {rows.length - NUMBERS_SHOWN}</Latin>}
          </p>
        </div>
        <Button
          variant="outline"
          size="sm"
          disabled={printer.printing || printer.halted}
          onClick={() => void printAll()}
        >
          <Printer />
          {t.orderPrintTicket}
        </Button>
        <Button variant="ghost" size="sm" disabled={printer.printing} onClick={dismiss}>
          {t.dismiss}
        </Button>
      </div>
    </Alert>
  );
}
