import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeGroup } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import type { AttributeOptionStorePrice } from "#shared/collections/attribute-option-store-price/attribute-option-store-price.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { Money } from "#shared/utils/money.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";

/** The order form of one business line at one store. It includes retired documents, but not deleted ones. */
export interface AttributeChain {
  readonly groups: readonly AttributeGroup[];
  readonly fields: readonly AttributeField[];
  readonly options: readonly AttributeOption[];
  readonly storePrices: readonly AttributeOptionStorePrice[];
}

/** True when the form has nothing to ask. */
export const chainIsEmpty = (chain: Pick<AttributeChain, "groups">): boolean =>
  !chain.groups.some((group) => group.active);

/** The active groups, each with its active fields, in the order of the form. */
export const activeGroupsOf = (
  chain: Pick<AttributeChain, "groups" | "fields">,
): { readonly group: AttributeGroup; readonly fields: readonly AttributeField[] }[] =>
  sortByOrdinal(chain.groups.filter((group) => group.active)).map((group) => ({
    group,
    fields: sortByOrdinal(chain.fields.filter((field) => field.active && field.groupId === group.id)),
  }));

/** What can be chosen as the field's answer, in the order of the form. */
export const activeOptionsOf = (
  { options }: Pick<AttributeChain, "options">,
  { id }: Pick<AttributeField, "id">,
): readonly AttributeOption[] => sortByOrdinal(options.filter(({ active, fieldId }) => active && fieldId === id));

/** A store's price replaces both rates: if it has no rush rate, rush work costs the store's normal rate. */
export function resolveOptionUnitPrice(
  option: Pick<AttributeOption, "id" | "pricingType" | "price">,
  storePrices: readonly AttributeOptionStorePrice[],
  storeId: string,
  tier: PricingTier,
): Money | undefined {
  if (option.pricingType === "NONE" || option.pricingType === "VARIABLE") return undefined;
  const own = storePrices.find((one) => one.optionId === option.id && one.storeId === storeId && one.deletedAt === "");
  const price = own?.price ?? option.price;
  return (tier === "rush" ? price?.rush : undefined) ?? price?.normal;
}
