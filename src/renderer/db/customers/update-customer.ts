/*
 * Edits the contact fields of a stored customer, and hides or restores the record by setting
 * `deletedAt`. Edits are validated and reduced to the fields that change before the write starts;
 * the write then compares them with the record as it is by then, because another change may have
 * arrived in between. Both comparisons throw before a new record is returned, so a refused edit
 * saves nothing.
 */
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { updateCustomerSchema } from "#shared/inputs/customers.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";
import { changedElsewhere, type Shown } from "#ui/db/acting.ts";
import { type Actor, patchWithAudit, touchedBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { refuseEmailOutsideUs } from "#ui/db/customers/email.ts";
import { brandCountry, duplicatePhoneError, holderOfPhone } from "#ui/db/customers/phones.ts";
import { loadCustomer } from "#ui/db/customers/read-customer.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Only the fields that the user changed. An unchanged field would overwrite another till's newer value. */
export interface CustomerEdits {
  readonly name?: string;
  readonly phone?: string;
  /** `null` removes it. */
  readonly address?: string | null;
  readonly notes?: string | null;
  readonly email?: string | null;
}

/** Applies the edits to the customer as stored now. `seen` is what the user saw in the edited fields. */
export async function updateCustomer(
  database: TillDatabase,
  id: string,
  edits: CustomerEdits,
  actor: Actor,
  { seen = {} }: Shown<Readonly<Partial<Record<keyof CustomerEdits, string>>>> = {},
): Promise<void> {
  const { brandId, version } = await loadCustomer(database, id);
  // The schema gets `undefined` for a `null` address or note, so a removal cannot be seen in its
  // result. That is why `changes` below looks at `edits` again for `null`.
  const { name, phone, address, notes, email } = checkedInput(updateCustomerSchema, {
    ...edits,
    address: edits.address ?? undefined,
    notes: edits.notes ?? undefined,
    id,
    expectedVersion: version,
  });
  const country = await brandCountry(database, brandId);
  if (typeof email === "string") refuseEmailOutsideUs(country);

  // The number and its normalised key are saved together below; with only one of them changed,
  // later duplicate checks would compare a stale key.
  const phoneNormalized = phone === undefined ? undefined : phoneKeyIn(country, phone);
  const changes = {
    ...(name !== undefined && { name, nameTokens: nameTokensFor(name) }),
    ...(phoneNormalized !== undefined && { phone, phoneNormalized }),
    ...changeOf("address", edits.address === null ? null : address),
    ...changeOf("notes", edits.notes === null ? null : notes),
    ...changeOf("email", edits.email === null ? null : email),
  };
  await database.write(["customers"], function* ({ customers }) {
    // An empty key skips this check, so it does not count as taken.
    const holder = phoneNormalized && (yield* holderOfPhone(customers, brandId, phoneNormalized, id));
    if (holder) throw duplicatePhoneError(holder);
    yield* customers.modify(id, (current) => {
      const next: Customer = { ...current, ...changes, ...touchedBy(actor, current.version) };
      // A conflict needs a stored text that differs from both the new one and the one the user
      // saw. Seen "A", stored "B", typed "C" is refused; typed "B" passes, since both sides agree.
      // A missing field counts as empty text.
      for (const [field, text] of Object.entries(seen) as [keyof CustomerEdits, string][]) {
        const [stored, edited] = [current[field] ?? "", next[field] ?? ""];
        if (stored !== edited && stored !== text) throw changedElsewhere("customers", id);
      }
      return next;
    });
  });
}

/** Hides the customer from the search. Everything else is kept, and the phone number stays taken. */
export const retireCustomer = (database: TillDatabase, id: string, actor: Actor): Promise<void> =>
  setDeletedAt(database, id, nowAsDateString(), actor);

/**
 * An empty `deletedAt` marks a customer who is not hidden.
 */
export const restoreCustomer = (database: TillDatabase, id: string, actor: Actor): Promise<void> =>
  setDeletedAt(database, id, "", actor);

async function setDeletedAt(database: TillDatabase, id: string, deletedAt: string, actor: Actor): Promise<void> {
  await loadCustomer(database, id);
  await patchWithAudit(database.customers, id, { deletedAt }, actor);
}

/** `undefined` leaves the field as it is; `null` removes it. */
const changeOf = (field: keyof Customer, value: string | null | undefined) =>
  value === undefined ? {} : { [field]: value ?? undefined };
