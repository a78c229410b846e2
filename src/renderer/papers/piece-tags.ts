import { MAX_PIECES, type PrintJob } from "#bridge/print-job.ts";
import { pieceCountOf, ticketPieces } from "#shared/business/orders/order-rules.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { appError } from "#shared/errors.ts";
import { hasArabicScript } from "#shared/utils/bidi.ts";
import { jobOf, type ReceiptContext } from "#ui/papers/context.ts";
import { numberOn } from "#ui/papers/order-facts.ts";
import { weekdayDayText } from "#ui/utils/brand-dates.ts";

const PIECE_TAG_LINES: readonly BusinessLine[] = ["cleaning"];

export const printsPieceTags = (line: BusinessLine): boolean => PIECE_TAG_LINES.includes(line);

export function composePieceTags(context: ReceiptContext): PrintJob | undefined {
  const { brand, language } = context;
  const { order, garments } = context.view;
  const total = pieceCountOf(garments);
  if (!printsPieceTags(order.businessLine) || total === 0) return undefined;
  if (total > MAX_PIECES) throw appError("VALIDATION_FAILED", `${total} tags are too many for one job.`);
  const pieces = ticketPieces(garments);
  return jobOf(language, [
    {
      kind: "piece_tag",
      paper: "tag50x25",
      orderNumber: numberOn(context),
      total,
      readyDay: order.promisedDeliveryDate ? weekdayDayText(order.promisedDeliveryDate, brand, language) : undefined,
      customerName: tagCustomerName(order.customerName) || undefined,
      pieces: pieces.map(({ index, detailNumber }) => ({ index, code: { value: numberOn(context, detailNumber) } })),
    },
  ]);
}

/** An initial and the last name. Names in Arabic script are not abbreviated that way. */
function tagCustomerName(name: string): string {
  const words = name.trim().split(/\s+/);
  if (words.length < 2 || hasArabicScript(name)) return words.join(" ");
  const [initial] = name.trim();
  return `${initial}. ${words.at(-1)}`;
}
