import {
  calculateLineTotal,
  garmentContributionOf,
  type PricedGarment,
} from "#shared/business/orders/order-figures.ts";
import { pieceRateLinesTotal, resolveCompensationModel, usesHandRateCard } from "#shared/business/pay/artisan-pay.ts";
import { type HandRateCard, pieceRateBreakdownFor } from "#shared/business/pay/hand-rate-card.ts";
import type {
  DesignerAssignment,
  PieceRateLine,
} from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_PIECE_RATE_LINES } from "#shared/constants/field-limits.ts";
import type { CompensationModel, UserRole } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

/** For an artisan on commission when neither they nor their brand has a rate. */
export const DEFAULT_HAND_DESIGNER_COMMISSION_RATE = 0.5;

/** A commission rate is exact to a millionth. */
const RATE_SCALE = 1_000_000;

/** What a spell stores when it opens and never changes: the model, and the one figure that it needs. */
export type SpellPayTerms = { readonly compensationModel: CompensationModel } & Pick<
  DesignerAssignment,
  | "commissionRate"
  | "pieceRate"
  | "pieceRateBreakdown"
  | "agreedAmount"
  | "rateIsOneOff"
  | "rateNote"
  | "faultFix"
  | "trialChange"
>;

export interface StandingPayTerms extends Pick<
  SpellPayTerms,
  "compensationModel" | "commissionRate" | "pieceRate" | "pieceRateBreakdown"
> {
  /** All lines of the card, for display, including those beyond what a spell can store. */
  readonly cardLines?: readonly PieceRateLine[];
}

/** Set at the counter for one garment. A figure that the artisan's model does not use is ignored. */
export interface OneOffTerms {
  readonly commissionRate?: number | undefined;
  readonly pieceRate?: Money | undefined;
  readonly agreedAmount?: Money | undefined;
  readonly note?: string | undefined;
}

/** Needed for an artisan who is paid from the rate card. The card is that of the garment's own store. */
export interface RateCardContext {
  readonly garment: Pick<OrderDetail, "appliedAttributes" | "unitAmount">;
  readonly card: HandRateCard;
}

type Artisan = Pick<User, "role" | "compensationModel" | "commissionRate" | "fixedRateAmount" | "handRateExceptions">;

/** Returns the artisan's pay terms when the counter sets none. A figure that cannot be found is absent. */
export function resolveStandingPayTerms(
  artisan: Artisan,
  brandRate: number | undefined,
  context?: RateCardContext,
): StandingPayTerms {
  const compensationModel = resolveCompensationModel(artisan.compensationModel, artisan.role);
  if (compensationModel === "commission") {
    const commissionRate = artisan.commissionRate ?? brandRate ?? DEFAULT_HAND_DESIGNER_COMMISSION_RATE;
    return { compensationModel, commissionRate };
  }
  if (compensationModel !== "fixed") return { compensationModel };

  const flat = { compensationModel, ...(artisan.fixedRateAmount && { pieceRate: artisan.fixedRateAmount }) };
  if (!context || !usesHandRateCard(artisan)) return flat;
  const cardLines = pieceRateBreakdownFor(context.garment, context.card, artisan);
  const cardRate = pieceRateLinesTotal(cardLines);
  return {
    ...flat,
    ...(cardRate > 0 && { pieceRate: money(cardRate, context.garment.unitAmount.currencyCode) }),
    // Stored even without lines: the record then says that the flat rate stood in for the card.
    pieceRateBreakdown: cardLines.slice(0, MAX_PIECE_RATE_LINES),
    cardLines,
  };
}

/** The terms of a new paid spell. Throws `VALIDATION_FAILED` when the model's figure is missing or out of range. */
export function resolveSpellPayTerms(
  artisan: Artisan,
  brandRate: number | undefined,
  oneOff: OneOffTerms = {},
  context?: RateCardContext,
): SpellPayTerms {
  const { cardLines: _cardLines, ...standing } = resolveStandingPayTerms(artisan, brandRate, context);
  if (standing.compensationModel === "salary") return standing;

  const field = FIGURE_OF_MODEL[standing.compensationModel];
  const figure = oneOff[field];
  if (figure !== undefined && !isInRange(figure)) {
    throw appError("VALIDATION_FAILED", "The pay set for this garment is out of range.", {
      field,
      constraint: "range",
    });
  }
  const terms: SpellPayTerms = {
    ...standing,
    ...(figure !== undefined && { [field]: figure, rateIsOneOff: true }),
    ...(oneOff.note && { rateNote: oneOff.note }),
  };
  if (terms[field] !== undefined) return terms;
  throw appError("VALIDATION_FAILED", "No pay is set for this garment.", { field, constraint: "required" });
}

export const faultFixTerms = (artisan: Artisan, currencyCode: CurrencyCode): SpellPayTerms => ({
  ...unpaidTerms(artisan, currencyCode),
  faultFix: true,
});

export const trialChangeTerms = (artisan: Artisan, currencyCode: CurrencyCode): SpellPayTerms => ({
  ...unpaidTerms(artisan, currencyCode),
  trialChange: true,
});

/** Whether the figure was chosen at the counter, which requires `work.set_rate`. */
export const needsRateCapability = (terms: SpellPayTerms): boolean =>
  !isUnpaid(terms) && (terms.rateIsOneOff === true || terms.agreedAmount !== undefined);

/** `unpriced`: the spell should earn, but lacks the figure that its model needs. */
type SpellEarning = { readonly kind: "earned"; readonly amount: Money } | { readonly kind: "unpriced" | "none" };

/** One artisan takes all pieces of a line and is paid on all of them. Stock cloth earns no commission. */
export function calculateSpellEarning(
  spell: Partial<SpellPayTerms> & { readonly designerRole: UserRole },
  garment: PricedGarment & Pick<OrderDetail, "status">,
): SpellEarning {
  const model = resolveCompensationModel(spell.compensationModel, spell.designerRole);
  if (model === "salary" || isUnpaid(spell)) return { kind: "none" };

  const { commissionRate, pieceRate, agreedAmount } = spell;
  const lineTotal = calculateLineTotal(garmentContributionOf(garment));
  const amount = {
    commission:
      commissionRate === undefined
        ? undefined
        : multiplyDivide(lineTotal, Math.round(commissionRate * RATE_SCALE), RATE_SCALE),
    fixed: pieceRate && pieceRate.amount * garment.quantity,
    agreed: agreedAmount?.amount,
  }[model];
  if (amount === undefined) return { kind: "unpriced" };
  return { kind: "earned", amount: money(amount, garment.unitAmount.currencyCode) };
}

const FIGURE_OF_MODEL = { commission: "commissionRate", fixed: "pieceRate", agreed: "agreedAmount" } as const;

const isInRange = (figure: number | Money): boolean =>
  typeof figure === "number" ? figure >= 0 && figure <= 1 : Number.isInteger(figure.amount) && figure.amount >= 0;

const isUnpaid = ({ faultFix, trialChange }: Partial<SpellPayTerms>): boolean => Boolean(faultFix || trialChange);

/**
 * The spell's fix or trial flag is what makes it unpaid. Head office still requires the model's figure, so that is 0.
 */
function unpaidTerms(artisan: Artisan, currencyCode: CurrencyCode): SpellPayTerms {
  const compensationModel = resolveCompensationModel(artisan.compensationModel, artisan.role);
  if (compensationModel === "salary") return { compensationModel };
  const nothing = compensationModel === "commission" ? 0 : money(0, currencyCode);
  return { compensationModel, [FIGURE_OF_MODEL[compensationModel]]: nothing };
}
