import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { MAX_CONSENT_ENTRIES } from "#shared/constants/messaging.ts";
import { appError } from "#shared/errors.ts";
import { type Actor, patchWithAudit } from "#ui/db/audit.ts";
import { requireCrmOn } from "#ui/db/customers/crm-switch.ts";
import { loadCustomer } from "#ui/db/customers/read-customer.ts";
import { newId } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type ConsentEntry = NonNullable<Customer["marketingConsent"]>[number];
export type ConsentState = ConsentEntry["state"];
export type ConsentSource = ConsentEntry["source"];
type ConsentHistory = readonly ConsentEntry[] | undefined;

/** Where and how a consent was recorded. */
interface ConsentContext {
  readonly storeId?: string | undefined;
  readonly deviceCode?: string | undefined;
  readonly source?: ConsentSource | undefined;
}

/** The newest entry is the one in force. The greater id breaks a tie, so that every terminal picks the same one. */
export const newestConsentEntry = (history: ConsentHistory = []): ConsentEntry | undefined =>
  history.reduce<ConsentEntry | undefined>(
    (newest, entry) =>
      !newest || entry.at > newest.at || (entry.at === newest.at && entry.id > newest.id) ? entry : newest,
    undefined,
  );

export const currentConsent = (history: ConsentHistory): ConsentState | undefined => newestConsentEntry(history)?.state;

/** Creates an entry recorded by staff, dated later than all `earlier` ones. */
export const counterConsentEntry = (
  state: ConsentState,
  { userId, name }: Actor,
  { storeId, deviceCode, source = "counter" }: ConsentContext,
  earlier: ConsentHistory = [],
): ConsentEntry => ({
  id: newId(),
  state,
  at: instantOfNewest(earlier.map(({ at }) => at)),
  source,
  byId: userId,
  byName: name,
  storeId,
  deviceCode,
});

/** Appends an entry. Existing entries are never changed or removed. */
export async function recordConsent(
  database: TillDatabase,
  customerId: string,
  state: ConsentState,
  actor: Actor,
  context: ConsentContext,
): Promise<void> {
  const { brandId } = await loadCustomer(database, customerId);
  await requireCrmOn(database, brandId);
  const append = ({ marketingConsent: history = [] }: Customer) => {
    if (history.length >= MAX_CONSENT_ENTRIES) {
      throw appError("VALIDATION_FAILED", "The consent history is full.", { field: "consent", constraint: "too_many" });
    }
    return { marketingConsent: [...history, counterConsentEntry(state, actor, context, history)] };
  };
  await patchWithAudit(database.customers, customerId, append, actor);
}
