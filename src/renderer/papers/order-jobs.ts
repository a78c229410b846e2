import type { PrintJob } from "#bridge/print-job.ts";
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import { type BillContext, jobOf, printedDate, type ReceiptContext } from "#ui/papers/context.ts";
import { preBillFor, receiptFor } from "#ui/papers/customer-receipt.ts";
import { garmentsToPrint, type OrderGarment, orderHeadingFor } from "#ui/papers/order-facts.ts";
import { workTicketFor, type WorkTicket, ticketCopies } from "#ui/papers/work-ticket.ts";

export const composeCustomerReceipt = (context: ReceiptContext): PrintJob =>
  jobOf(context.language, [receiptFor(context)]);

/** The receipt, then the work tickets of every live garment. */
export function composeOrderBundle(context: ReceiptContext): PrintJob {
  const live = garmentsToPrint(context).filter(({ isCancelled }) => !isCancelled);
  return jobOf(context.language, [receiptFor(context), ...stacksOf(live, context)]);
}

/** The papers of an order that is not taken yet. */
export const composeDraftBundle = (context: BillContext): PrintJob =>
  jobOf(context.language, [preBillFor(context), ...stacksOf(garmentsToPrint(context), context)]);

/** One garment's work tickets, as many as in the bundle. */
export function composeGarmentTicket(context: BillContext, orderDetailId: string): PrintJob | undefined {
  const tickets = stacksOf(
    garmentsToPrint(context).filter(({ id }) => id === orderDetailId),
    context,
  );
  return tickets.length > 0 ? jobOf(context.language, tickets) : undefined;
}

function stacksOf(printed: readonly OrderGarment[], context: BillContext): WorkTicket[] {
  const { order, totals } = context.view;
  const { businessLine, promisedDeliveryDate } = order;
  if (!hasDesignerTicket(businessLine)) return [];
  return printed.flatMap((garment) => {
    const heading = {
      ...orderHeadingFor(context, garment.detailNumber),
      promisedDate: printedDate(promisedDeliveryDate, context),
      trialDate: printedDate(garment.trialDate, context),
    };
    const described = {
      ...garment,
      embroidery: context.embroidery?.get(garment.id),
      workNotes: context.workNotes?.get(garment.id),
    };
    return ticketCopies(workTicketFor(described, { businessLine, heading, totals }, context), garment.quantity);
  });
}
