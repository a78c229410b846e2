import { useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { SMS_PROVIDERS } from "#shared/constants/messaging.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { type ConsentEntry, type ConsentState, newestConsentEntry, recordConsent } from "#ui/db/customers/consent.ts";
import { setCustomerTags } from "#ui/db/customers/tags.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

export interface CrmPanelModel extends Omit<Write, "run"> {
  readonly tags: readonly string[];
  /** The consent entry in force. `undefined` if the customer was never asked. */
  readonly consent: ConsentEntry | undefined;
  /** In this country the consent is about receipts and order-ready e-mails, not WhatsApp offers. */
  readonly isAboutEmails: boolean;
  /** The last write was a consent, and it succeeded. */
  readonly isRecorded: boolean;
  /** Both resolve to whether the write succeeded. */
  readonly setTags: (tags: readonly string[]) => Promise<boolean>;
  readonly setConsent: (state: ConsentState) => Promise<boolean>;
}

export function useCrmPanel({ id, tags = [], marketingConsent }: Customer): CrmPanelModel {
  const { database, terminal } = useBoot();
  const { session } = useSession();
  const actor = useActor();
  const country = useBrand()?.countryCode;
  const [isRecorded, setRecorded] = useState(false);
  const { run, ...write } = useWrite("customers");
  return {
    ...write,
    tags,
    consent: newestConsentEntry(marketingConsent),
    isAboutEmails: country !== undefined && writesByEmail(country),
    isRecorded,
    setTags(next) {
      setRecorded(false);
      return run("could not save tags", () => setCustomerTags(database, id, next, actor()));
    },
    async setConsent(state) {
      setRecorded(false);
      const context = { storeId: session?.activeStoreId, deviceCode: terminal.deviceCode };
      const isDone = await run("could not save consent", () => recordConsent(database, id, state, actor(), context));
      setRecorded(isDone);
      return isDone;
    },
  };
}

const writesByEmail = (country: CountryCode): boolean =>
  Object.values(SMS_PROVIDERS).find(({ countryCodes }) => countryCodes.some((code) => code === country))?.channel ===
  "email";
