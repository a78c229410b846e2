import {
  type BusinessBuyer,
  resolveFbrStanding,
  type TicketTaxSnapshot,
  ticketTaxSnapshot,
  type TaxStanding,
  UNREGISTERED_STANDING,
} from "#shared/business/tax/standing.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { customerOfOrder, type OrderCustomer } from "#ui/db/customers/same-customer.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export async function readFbrStanding(database: TillDatabase, brandId: string, storeId: string): Promise<TaxStanding> {
  const [brand, store] = await Promise.all([database.brands.get(brandId), database.stores.get(storeId)]);
  return brand ? resolveFbrStanding(brand, store) : UNREGISTERED_STANDING;
}

/** The tax that is copied onto every garment of an order; `undefined` when the order carries none of its own. */
export async function readTicketTaxSnapshot(
  database: TillDatabase,
  brandId: string,
  storeId: string,
  businessLine: BusinessLine,
): Promise<TicketTaxSnapshot | undefined> {
  const [brand, store] = await Promise.all([database.brands.get(brandId), database.stores.get(storeId)]);
  return brand && ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine });
}

export const readBusinessBuyer = async (
  database: TillDatabase,
  order: OrderCustomer,
): Promise<BusinessBuyer | undefined> => (await customerOfOrder(database, order))?.businessBuyer;

/** Whom a sales-tax invoice is made out to; empty for a customer who is not a business. */
interface PaperBuyer {
  readonly businessBuyer?: BusinessBuyer;
  readonly buyerAddress?: string;
}

export async function readPaperBuyer(database: TillDatabase, order: OrderCustomer): Promise<PaperBuyer> {
  const customer = await customerOfOrder(database, order);
  if (!customer?.businessBuyer) return {};
  const buyerAddress = customer.address?.trim();
  return { businessBuyer: customer.businessBuyer, ...(buyerAddress && { buyerAddress }) };
}
