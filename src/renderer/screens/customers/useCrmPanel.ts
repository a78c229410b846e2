import { useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { SMS_PROVIDERS } from "#shared/constants/messaging.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { type ConsentEntry, type ConsentState, newestConsentEntry, recordConsent } from "#ui/db/customers/consent.ts";
import { setCustomerTags } from "#ui/db/customers/tags.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { orLog } from "#ui/screens/log-failure.ts";
import { useTask } from "#ui/screens/useTask.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface CrmPanelModel {
  readonly tags: readonly string[];
  /** The answer that counts; nothing while the customer was never asked. */
  readonly consent: ConsentEntry | undefined;
  /** Taking the consent back stops receipts by e-mail as well. */
  readonly stopsEmails: boolean;
  readonly isBusy: boolean;
  readonly error: string | undefined;
  readonly forgetError: () => void;
  /** A consent was recorded, and nothing has been done since. */
  readonly isRecorded: boolean;
  /** Both answer whether it was done. */
  readonly setTags: (tags: readonly string[]) => Promise<boolean>;
  readonly setConsent: (state: ConsentState) => Promise<boolean>;
}

export function useCrmPanel({ id, tags = [], marketingConsent }: Customer): CrmPanelModel {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const { session } = useSession();
  const actor = useActor();
  const country = useBrand()?.countryCode;
  const [isRecorded, setRecorded] = useState(false);
  const { isBusy, error, run, forgetError } = useTask((failure) => errorText(renderError(failure, t)));
  const start = (work: () => Promise<unknown>) => {
    setRecorded(false);
    return run(work);
  };
  return {
    tags,
    consent: newestConsentEntry(marketingConsent),
    stopsEmails: country !== undefined && writesByEmail(country),
    isBusy,
    error,
    forgetError,
    isRecorded,
    setTags: (next) =>
      start(() => orLog("customers", "could not save tags", setCustomerTags(database, id, next, actor()))),
    async setConsent(state) {
      const place = { storeId: session?.activeStoreId, deviceCode: terminal.deviceCode };
      const record = () => recordConsent(database, id, state, actor(), place);
      const isDone = await start(() => orLog("customers", "could not save consent", record()));
      setRecorded(isDone);
      return isDone;
    },
  };
}

const writesByEmail = (country: CountryCode): boolean =>
  Object.values(SMS_PROVIDERS).find(({ countryCodes }) => countryCodes.some((code) => code === country))?.channel ===
  "email";
