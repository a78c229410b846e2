import { firstValueFrom } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { keptQuantityOf } from "#shared/business/orders/order-figures.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { isValidEan13 } from "#shared/utils/codes.ts";
import { normalizePhoneForMatching } from "#shared/utils/phone.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import { type GoodsCatalogue, goodsCatalogue$, variantBySku } from "#ui/db/catalogue/goods-catalogue.ts";
import { type TicketLookup, ticketLookup$ } from "#ui/db/orders/ticket-lookup.ts";
import { goodsSalesOf } from "#ui/db/returns/online-reads.ts";
import { type PhoneTickets, ticketsForPhone } from "#ui/db/returns/sales.ts";
import { unansweredReturnsOf } from "#ui/db/returns/sending.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

export interface TagAnswer {
  readonly kind: "tag";
  readonly piece: string;
  readonly unit: ProductUnit;
  readonly read: Awaited<ReturnType<typeof goodsSalesOf>>;
}

export type FindAnswer =
  | { readonly kind: "open"; readonly orderId: string }
  | { readonly kind: "message"; readonly tone: "warning" | "destructive"; readonly text: string }
  | TagAnswer
  | { readonly kind: "phone"; readonly result: PhoneTickets };

interface FindContext {
  readonly database: TillDatabase;
  readonly branch: Branch;
  readonly deviceId: string | undefined;
  readonly online: boolean;
}

const MIN_PHONE_DIGITS = 7;

const warning = (text: string): FindAnswer => ({ kind: "message", tone: "warning", text });
const notFound = (text: string): FindAnswer => ({ kind: "message", tone: "destructive", text });

/** Tries the term as an order number, then as the code of a piece, then as a phone. Never rejects. */
export async function findForReturn(context: FindContext, term: string, t: Strings): Promise<FindAnswer> {
  const { database, branch, deviceId, online } = context;
  try {
    const ticket = await firstValueFrom(ticketLookup$(database, { ...branch, thisDeviceId: deviceId, term }));
    if (ticket.kind !== "not_a_ticket") return ticketAnswer(ticket, t);

    const catalogue = await firstValueFrom(goodsCatalogue$(database, branch));
    const variant = variantForCode(catalogue, term);
    if (variant) {
      const product = catalogue.products.get(variant.productId);
      const piece = [product?.title, variant.sku].filter(Boolean).join(" · ");
      const read = online ? await goodsSalesOf(variant.id) : ({ status: "offline" } as const);
      return { kind: "tag", piece, unit: product?.unit ?? "pcs", read };
    }

    if (normalizePhoneForMatching(term).length < MIN_PHONE_DIGITS) return notFound(t.retCodeNotGoods);
    const result = await ticketsForPhone(database, branch, term);
    if (result) return { kind: "phone", result };
    // The tag of a deleted piece has as many digits as a phone.
    const scanned = resolveBarcode(catalogue.barcodes, term);
    return notFound(scanned.kind === "unknown" && isValidEan13(scanned.scanned) ? t.retUnknownCode : t.retNoPhone);
  } catch (error) {
    log.warn("returns", "the find step could not look the term up", { reason: shortReason(error) });
    return notFound(errorText(renderError(error, t)));
  }
}

/** By barcode, or else by SKU; on sale or not. */
export function variantForCode(catalogue: GoodsCatalogue, code: string): ProductVariant | undefined {
  const scanned = resolveBarcode(catalogue.barcodes, code);
  return scanned.kind === "unknown" ? variantBySku(catalogue, code) : scanned.variant;
}

function ticketAnswer(ticket: Exclude<TicketLookup, { kind: "not_a_ticket" }>, t: Strings): FindAnswer {
  const code = ticket.label;
  if (ticket.kind === "no_such_ticket") return notFound(fill(t.retNotFound, { code }));
  if (ticket.kind === "unsure") return warning(fill(t.retUnsure, { code }));
  if (ticket.kind === "this_branch_other_till") return warning(fill(t.retOtherTill, { code }));
  if (ticket.kind === "other_branch") {
    const branch = ticket.storeName;
    return warning(branch ? fill(t.retOtherBranch, { code, branch }) : fill(t.retOtherBranchUnnamed, { code }));
  }

  const orderId = ticket.order.id;
  const kept = ticket.garments.flatMap(({ goodsLine, returns }) =>
    goodsLine ? keptQuantityOf(goodsLine, returns) : [],
  );
  if (kept.length === 0) return warning(fill(t.retNoGoods, { code }));
  // The return that took the last piece may be one whose answer was lost; the cart finishes it.
  const hasWork = kept.some((quantity) => quantity > 0) || unansweredReturnsOf(orderId).length > 0;
  return hasWork ? { kind: "open", orderId } : warning(fill(t.retNothingLeft, { code }));
}
