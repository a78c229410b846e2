/*
 * Registers a customer in two stages around the issue of a number. First the input, the e-mail
 * rule and the phone are checked, with the phone reduced to a key that depends on the brand's
 * country. Then the terminal reserves its next number, and one write looks the phone up again and
 * inserts the customer. Consent is stored as the first entry of a history, and only if it was
 * given and the brand's CRM switch is on.
 */
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { createCustomerSchema } from "#shared/inputs/customers.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";
import { type Actor, createdBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { type ConsentSource, counterConsentEntry } from "#ui/db/customers/consent.ts";
import { crmEnabledFor } from "#ui/db/customers/crm-switch.ts";
import { refuseEmailOutsideUs } from "#ui/db/customers/email.ts";
import { brandCountry, duplicatePhoneError, holderOfPhone } from "#ui/db/customers/phones.ts";
import type { CustomerEdits } from "#ui/db/customers/update-customer.ts";
import { reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { newClientId } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface RegistrationContext {
  readonly brandId: string;
  /** The terminal that issues the customer number. */
  readonly deviceId: string | undefined;
  readonly actor: Actor;
  readonly storeId?: string | undefined;
  readonly consentSource?: ConsentSource;
}

/**
 * Allows each field that can be edited later as an optional string, and makes name and phone
 * compulsory.
 */
export interface NewCustomer extends Readonly<Partial<Record<keyof CustomerEdits, string | undefined>>> {
  readonly name: string;
  readonly phone: string;
  /** The customer agreed to get messages. Stored only if the brand's CRM switch is on. */
  readonly consentGranted?: boolean | undefined;
}

/** Registers a customer under this terminal's next customer number. Writes no customer if it throws. */
export async function createCustomer(
  database: TillDatabase,
  { brandId, deviceId, actor, storeId, consentSource }: RegistrationContext,
  { consentGranted = false, ...input }: NewCustomer,
): Promise<Customer> {
  const checked = checkedInput(createCustomerSchema, { ...input, clientCustomerId: newClientId(), brandId });
  const country = await brandCountry(database, brandId);
  if (checked.email !== undefined) refuseEmailOutsideUs(country);
  const phoneNormalized = phoneKeyIn(country, checked.phone);
  // This early lookup spares a number when the phone is already taken. It cannot settle the
  // matter, because another registration may be stored before the write below.
  await database.read(["customers", "sync_state"], ({ customers }) =>
    refuseTakenPhone(customers, brandId, phoneNormalized),
  );

  // A failure after this line leaves a gap in the numbers, so everything that can be checked is checked above.
  const { number, deviceCode } = await reserveDeviceNumber(database, deviceId, "lastIssuedCustomerNumber", actor);
  // The switch is read only when consent was given. If it is off, the customer is still
  // registered, just without a consent entry.
  const isConsentKept = consentGranted && (await crmEnabledFor(database, brandId));
  const context = { storeId, deviceCode, source: consentSource };
  return database.write(["customers"], function* ({ customers }) {
    // Looked up again in the same write as the insert: of two registrations that both passed the
    // first lookup, the later one fails here.
    yield* refuseTakenPhone(customers, brandId, phoneNormalized);
    return yield* customers.insert({
      ...createdBy(actor),
      ...checked,
      deletedAt: "",
      customerNumber: number,
      deviceCode,
      nameTokens: nameTokensFor(checked.name),
      phoneNormalized,
      marketingConsent: isConsentKept ? [counterConsentEntry("granted", actor, context)] : undefined,
    });
  });
}

/**
 * A generator, so the same lookup can run within the read and, through `yield*`, within the write.
 */
function* refuseTakenPhone(...lookup: Parameters<typeof holderOfPhone>) {
  const holder = yield* holderOfPhone(...lookup);
  if (holder) throw duplicatePhoneError(holder);
}
