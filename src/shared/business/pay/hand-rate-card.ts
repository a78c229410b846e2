import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import type { PieceRateLine } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Money } from "#shared/utils/money.ts";

/** What one store pays its hand artisans for each option of a garment. */
export interface HandRateCard {
  /** The fields of the order form that are artisan work. */
  readonly workFieldIds: readonly string[];
  /** Each with the brand's rate, if it has one. */
  readonly options: readonly { readonly id: string; readonly handPieceRate?: Money }[];
  readonly storeRates: readonly {
    readonly optionId: string;
    readonly storeId: string;
    readonly handPieceRate: Money;
  }[];
}

type CardArtisan = Pick<User, "handRateExceptions">;

/** One line for each option of artisan work on the garment, for one piece. */
export const pieceRateBreakdownFor = (
  garment: Pick<OrderDetail, "appliedAttributes">,
  card: HandRateCard,
  artisan: CardArtisan,
): PieceRateLine[] =>
  garment.appliedAttributes
    .flatMap(({ fields }) => fields)
    .filter(({ fieldId }) => card.workFieldIds.includes(fieldId))
    .flatMap(({ selectedOptions = [] }) => selectedOptions)
    .map(({ optionId, label, quantity }) => {
      const rate = rateFor(optionId, card, artisan);
      return { optionId, label, quantity, ...(rate && { ...rate, amount: goodsLineAmount(rate.unitRate, quantity) }) };
    });

/** Returns the artisan's own rate, else the store's, else the brand's. A rate of 0 is valid. */
function rateFor(optionId: string, card: HandRateCard, { handRateExceptions = [] }: CardArtisan) {
  const own = handRateExceptions.find((rate) => rate.optionId === optionId);
  if (own) return { source: "artisan", unitRate: own.handPieceRate } as const;
  const store = card.storeRates.find((rate) => rate.optionId === optionId);
  if (store) return { source: "branch", unitRate: store.handPieceRate } as const;
  const unitRate = card.options.find(({ id }) => id === optionId)?.handPieceRate;
  return unitRate && ({ source: "brand", unitRate } as const);
}
