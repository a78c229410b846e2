import type { AttributeOptionPricingType } from "#shared/constants/catalogue.ts";
import type { Money } from "#shared/utils/money.ts";

interface AppliedAttribute {
  readonly fields: readonly {
    readonly fieldId: string;
    readonly selectedOptions?: readonly {
      readonly optionId: string;
      readonly pricingType: AttributeOptionPricingType;
      readonly quantity: number;
      readonly unitPrice?: Money;
    }[];
    readonly textValue?: string;
    readonly numberValue?: number;
  }[];
}

/**
 * A garment as it was composed, turned back into the entries of the form. Prices are looked up anew, all but an amount
 * that was agreed for this one job: no option stores it.
 */
export const appliedAttributesToEntries = (appliedAttributes: readonly AppliedAttribute[]) =>
  appliedAttributes
    .flatMap((group) => group.fields)
    .map(({ fieldId, selectedOptions, textValue, numberValue }) => ({
      fieldId,
      ...(selectedOptions && {
        selectedOptions: selectedOptions.map(({ optionId, pricingType, quantity, unitPrice }) => ({
          optionId,
          quantity,
          ...(pricingType === "VARIABLE" && unitPrice && { amount: unitPrice.amount }),
        })),
      }),
      ...(textValue !== undefined && { textValue }),
      ...(numberValue !== undefined && { numberValue }),
    }));
