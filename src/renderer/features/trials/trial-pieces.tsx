/*
 * Holds what the trial dialogs share: their props, a date picker set up for the brand, and a hook
 * that runs a trial operation and turns its outcome into a busy flag and one error sentence. An
 * operation can be accepted, be refused with a reason, or throw. A refusal is kept in this hook's
 * state and a thrown failure in useWrite, and the refusal is shown first.
 */
import { useState } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import type { Acting } from "#ui/db/acting.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { TrialResult } from "#ui/db/trials/record-trial.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { trialRefusalText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface TrialDialogProps {
  /** As it was when the dialog opened. The writers read it again. */
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly brand: Brand;
  readonly onClose: () => void;
}

export type TrialOperation = (database: TillDatabase, context: Acting) => Promise<TrialResult>;

/** Runs a trial operation. Its refusal or its failure becomes `error`. */
export function useTrialWrite() {
  const t = useStrings();
  const { database } = useBoot();
  const context = useActing();
  const write = useWrite("orders");
  const [refusal, setRefusal] = useState<string>();
  return {
    isBusy: write.isBusy,
    error: refusal ?? write.error,

    // The old refusal is dropped before the attempt, so its sentence does not stay up while a new
    // one runs. Callers get no promise: they learn the end through onSuccess, isBusy or error.
    run(failureLog: string, operation: TrialOperation, onSuccess: () => void) {
      if (!context) return;
      setRefusal(undefined);
      void write.run(failureLog, async () => {
        const result = await operation(database, context);
        // A refusal is an ordinary result, not an exception, so it has to be turned into a
        // sentence here.
        if (result.ok) onSuccess();
        else setRefusal(trialRefusalText(result.reason, t));
      });
    },

    /** For a caller that shows errors itself. Resolves to the sentence of a refusal; a failure is thrown. */
    async refusalOf(operation: TrialOperation): Promise<string | undefined> {
      // Gives a sentence, because undefined would mean success to the caller.
      if (!context) return t.errorUnexpected;
      const result = await operation(database, context);
      return result.ok ? undefined : trialRefusalText(result.reason, t);
    },

    // Both sources are cleared, as either one alone would keep error filled.
    forgetError() {
      setRefusal(undefined);
      write.forgetError();
    },
  };
}

interface TrialDatePickerProps {
  readonly brand: Brand;
  readonly value: BusinessDate | undefined;
  readonly onChange: (day: BusinessDate | undefined) => void;
  readonly disabled: boolean;
}

/**
 * Calendar and country follow the brand, while the time zone follows the store.
 */
export const TrialDatePicker = ({ brand, ...picker }: TrialDatePickerProps) => (
  <DatePicker
    {...picker}
    calendarSystem={brand.calendarSystem}
    countryCode={brand.countryCode}
    zone={useStoreZone()}
    label={useStrings().trialGarmentLabel}
    bound="future"
  />
);
