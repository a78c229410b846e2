import { combineLatest, map, type Observable } from "rxjs";
import type { HandRateCard } from "#shared/business/pay/hand-rate-card.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export function handRateCard$(database: TillDatabase, brandId: string, storeId: string): Observable<HandRateCard> {
  const [fields, options, storeRates] = queriesOf(database, brandId, storeId);
  return combineLatest([fields.$, options.$, storeRates.$]).pipe(map((rows) => cardOf(...rows)));
}

export async function readHandRateCard(
  database: TillDatabase,
  brandId: string,
  storeId: string,
): Promise<HandRateCard> {
  const [fields, options, storeRates] = queriesOf(database, brandId, storeId);
  return cardOf(...(await Promise.all([fields.exec(), options.exec(), storeRates.exec()])));
}

/** Retired rows are included: a retired option still pays its figure on work that was ordered before. */
const queriesOf = (database: TillDatabase, brandId: string, storeId: string) =>
  [
    database.attribute_fields.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }),
    database.attribute_options.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }),
    database.attribute_option_store_hand_rates.find({
      selector: { deletedAt: "", brandId, storeId },
      index: ["deletedAt", "storeId", "optionId"],
    }),
  ] as const;

const cardOf = (
  fields: readonly AttributeField[],
  options: readonly AttributeOption[],
  storeRates: HandRateCard["storeRates"],
): HandRateCard => ({
  workFieldIds: fields.filter(({ karigarWork }) => karigarWork === true).map(({ id }) => id),
  options: options.map(({ id, handPieceRate }) => ({ id, ...(handPieceRate && { handPieceRate }) })),
  storeRates: storeRates.map(({ optionId, storeId, handPieceRate }) => ({ optionId, storeId, handPieceRate })),
});
