import type { MeasurementStyle } from "#shared/business/customers/measurements.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { InlineOption } from "#ui/db/catalogue/inline-option.ts";

/** What all fields of a form share. It stays the same object while a person types, so only that field renders. */
export interface FieldContext {
  readonly currencyCode: CurrencyCode;
  readonly measurementStyle: MeasurementStyle;
  readonly disabled: boolean;
  readonly canCreateInline: boolean;
  readonly priceOf: (option: AttributeOption) => string | undefined;
  /** Also works for a retired option. Returns `undefined` for a deleted one. */
  readonly labelOf: (optionId: string) => string | undefined;
  readonly onCreateOption: (option: InlineOption) => Promise<AttributeOption>;
  readonly onEntry: (entry: GarmentEntry) => void;
}
