import { needsRateCapability, type OneOffTerms } from "#shared/business/pay/pay-terms.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { CompensationModel } from "#shared/constants/roles.ts";
import { money } from "#shared/utils/money.ts";
import type { AssignmentPreview } from "#ui/db/workshop/previews.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** What the counter has typed about the pay of this hand-over. Amounts are in minor units, by garment id. */
export interface PayForm {
  readonly isOneOff: boolean;
  readonly percent: number | undefined;
  readonly piece: number | undefined;
  readonly agreed: Amounts;
  /** A garment is absent until its box is touched, and present without an amount when the box was emptied. */
  readonly card: Amounts;
  readonly note: string;
}

type Amounts = Readonly<Record<string, number | undefined>>;

export const EMPTY_PAY_FORM: PayForm = {
  isOneOff: false,
  percent: undefined,
  piece: undefined,
  agreed: {},
  card: {},
  note: "",
};

/** How the chosen artisan is paid. "card" is a fixed rate that comes from the branch's rate card. */
export type PayMode = CompensationModel | "card";

export type PreviewAnswer = readonly AssignmentPreview[] | "failed";

export function oneOffTermsFor(
  form: PayForm,
  mode: PayMode,
  garmentId: string,
  currencyCode: CurrencyCode,
): OneOffTerms | undefined {
  const note = form.note.trim() ? { note: form.note.trim() } : {};
  const asMoney = (amount: number | undefined) => (amount === undefined ? undefined : money(amount, currencyCode));
  if (mode === "agreed") return { agreedAmount: asMoney(form.agreed[garmentId]), ...note };
  if (mode === "commission") {
    if (!form.isOneOff || form.percent === undefined) return undefined;
    return { commissionRate: Math.round(form.percent * 100) / 10_000, ...note };
  }
  if (mode === "salary") return undefined;
  const pieceRate = asMoney(mode === "card" ? form.card[garmentId] : form.isOneOff ? form.piece : undefined);
  return pieceRate && { pieceRate, ...note };
}

/** The first reason why these terms cannot be confirmed. `fresh` is the preview of the form as it stands. */
export function rateObstacle(
  form: PayForm,
  mode: PayMode,
  maySetRate: boolean,
  fresh: PreviewAnswer | undefined,
): StringKey | undefined {
  if (mode === "agreed" && !maySetRate) return "designAgreedNeedsPermission";
  if (mode === "card" && Object.values(form.card).includes(undefined)) return "designCardBoxEmptied";
  if (fresh === "failed") return "designPreviewFailed";

  const field = fresh?.find(({ termsProblem }) => termsProblem)?.termsProblem?.field;
  if (field === "agreedAmount") return "designAgreedNeedsAmount";
  if (field === "pieceRate" && !maySetRate) return "designNoRateNoPermission";
  if (field === "pieceRate") return mode === "card" ? "designCardNeedsAmount" : "designFixedNoRate";
  if (field !== undefined) return "designRateInvalid";
  const isSetHere = fresh?.some(({ terms }) => terms && needsRateCapability(terms));
  return isSetHere && !maySetRate ? "designRateNeedsPermission" : undefined;
}
