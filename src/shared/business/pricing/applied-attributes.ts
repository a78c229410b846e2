/*
 * Converts the answers stored on a garment into the flat list of entries that a form works with.
 * Groups disappear but the order of their fields stays, and a key is left out when its answer is
 * absent.
 */
import type { AttributeOptionPricingType } from "#shared/constants/catalogue.ts";
import type { Money } from "#shared/utils/money.ts";

interface AppliedAttribute {
  readonly fields: readonly {
    readonly fieldId: string;
    readonly selectedOptions?: readonly {
      readonly optionId: string;
      readonly pricingType: AttributeOptionPricingType;
      readonly quantity: number;
      /**
       * Carried over only for a `VARIABLE` option, as a bare amount without its currency. An
       * agreed price of 0 is kept, because the test is on the object.
       */
      readonly unitPrice?: Money;
    }[];
    readonly textValue?: string;
    readonly numberValue?: number;
    /**
     * Read only beside a `numberValue`.
     */
    readonly unit?: string;
  }[];
}

/**
 * Turns a composed garment back into form entries. Prices are looked up again, except an amount agreed for this job,
 * which no option stores.
 */
export const appliedAttributesToEntries = (appliedAttributes: readonly AppliedAttribute[]) =>
  appliedAttributes
    .flatMap((group) => group.fields)
    .map(({ fieldId, selectedOptions, textValue, numberValue, unit }) => ({
      fieldId,
      ...(selectedOptions && {
        selectedOptions: selectedOptions.map(({ optionId, pricingType, quantity, unitPrice }) => ({
          optionId,
          quantity,
          ...(pricingType === "VARIABLE" && unitPrice && { amount: unitPrice.amount }),
        })),
      }),
      ...(textValue !== undefined && { textValue }),
      ...(numberValue !== undefined && { numberValue, unit: unit ?? "" }),
    }));
