/*
 * Reads a brand's CRM switch, either as a yes or no or as a guard that throws, and counts a
 * missing brand or setting as off.
 */
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { appError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Whether the brand uses customer tags and offers. Only head office can change it. */
export const isCrmEnabled = (brand: Pick<Brand, "crmEnabled"> | undefined): boolean => brand?.crmEnabled === true;

export const crmEnabledFor = async (database: TillDatabase, brandId: string): Promise<boolean> =>
  isCrmEnabled(await database.brands.get(brandId));

/**
 * Await it before writing: `recordConsent` does so, and thus stores nothing while the switch is
 * off.
 */
export async function requireCrmOn(database: TillDatabase, brandId: string): Promise<void> {
  if (await crmEnabledFor(database, brandId)) return;
  throw appError("VALIDATION_FAILED", "Customer offers and tags are not switched on for this brand.", {
    field: "crmEnabled",
    constraint: "switched_off",
  });
}
