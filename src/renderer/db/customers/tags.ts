/*
 * Replaces one customer's tags, after checking that the CRM is switched on for the brand that the
 * stored customer belongs to.
 */
import { normalizeTags } from "#shared/business/customers/tags.ts";
import { type Actor, patchWithAudit } from "#ui/db/audit.ts";
import { requireCrmOn } from "#ui/db/customers/crm-switch.ts";
import { loadCustomer } from "#ui/db/customers/read-customer.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Replaces the whole list, so that a removed tag stays removed. Returns the normalised list. */
export async function setCustomerTags(
  database: TillDatabase,
  customerId: string,
  typed: readonly string[],
  actor: Actor,
): Promise<readonly string[]> {
  const { brandId } = await loadCustomer(database, customerId);
  await requireCrmOn(database, brandId);
  const tags = normalizeTags(typed);
  // An emptied list is written as `undefined`, while the caller still gets `[]` back.
  await patchWithAudit(database.customers, customerId, { tags: tags.length > 0 ? tags : undefined }, actor);
  return tags;
}
