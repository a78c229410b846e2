import type { TrialRefusal } from "#shared/business/workshop/trials.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { DesignerAssignmentOutcome } from "#shared/constants/catalogue.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import {
  type DesignerRole,
  isCuttingRole,
  type SALARIED_STAFF_ROLES,
  USER_ROLES,
  type UserRole,
} from "#shared/constants/roles.ts";
import type { ReturnReason } from "#shared/constants/stock.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { NumberRefusal } from "#shared/utils/typed-number.ts";
import { fill } from "#ui/strings/fill.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/** Builds a function from a code to its label. A missing code does not compile. */
const labelsOf =
  <Code extends string>(keys: Readonly<Record<Code, StringKey>>) =>
  (code: Code, t: Strings): string =>
    t[keys[code]];

export const businessLineLabel = labelsOf<BusinessLine>({
  tappe: "lineTappe",
  sareeg: "lineSareeg",
  zehdoozi: "lineZehdoozi",
  mens: "lineMens",
  womens: "lineWomens",
  retail: "lineRetail",
  alterations: "lineAlterations",
  cleaning: "lineCleaning",
});

export const designerOutcomeLabel = labelsOf<DesignerAssignmentOutcome>({
  in_progress: "designOutcomeInProgress",
  completed: "designOutcomeCompleted",
  reassigned: "designOutcomeReassigned",
  released: "designOutcomeReleased",
  cancelled: "designOutcomeCancelled",
});

const DESIGNER_ROLE_KEYS = {
  hand_designer: "designRoleHand",
  digital_designer: "designRoleDigital",
  master: "designRoleMaster",
} as const satisfies Record<DesignerRole, StringKey>;

export const designerRoleLabel = labelsOf<DesignerRole>(DESIGNER_ROLE_KEYS);

/** Covers artisans and counter staff. */
const paidRoleLabel = labelsOf<DesignerRole | (typeof SALARIED_STAFF_ROLES)[number]>({
  ...DESIGNER_ROLE_KEYS,
  cashier: "staffRoleCashier",
  store_manager: "staffRoleManager",
});

/** Platform administrators never sign in at a till, so their role has no translated label. */
export function roleLabel(role: UserRole, t: Strings): string {
  if (role === "platform_admin") return USER_ROLES[role].name;
  return role === "brand_admin" ? t.switchRoleOwner : paidRoleLabel(role, t);
}

export const returnReasonLabel = labelsOf<ReturnReason>({
  too_small: "retReasonTooSmall",
  too_big: "retReasonTooBig",
  not_as_expected: "retReasonNotAsExpected",
  damaged_defective: "retReasonDamaged",
  changed_mind: "retReasonChangedMind",
  other: "retReasonOther",
});

export const pieceLabel = (piece: { readonly title: string; readonly variantLabel?: string | undefined }): string =>
  piece.variantLabel ? `${piece.title} · ${piece.variantLabel}` : piece.title;

export const paymentMethodLabel = labelsOf<PaymentMethod>({
  cash: "paymentMethodCash",
  card: "paymentMethodCard",
  bank_transfer: "paymentMethodBankTransfer",
});

const unitLabel = labelsOf<Exclude<ProductUnit, "pcs">>({
  m: "goodsUnitM",
  gaz: "goodsUnitGaz",
  cm: "goodsUnitCm",
});

/** The unit shown after a quantity. Empty for pieces. */
export const unitText = (unit: ProductUnit, t: Strings): string => (unit === "pcs" ? "" : unitLabel(unit, t));

export const trialRefusalText = labelsOf<TrialRefusal>({
  not_awaiting: "trialRefusedNotAwaiting",
  no_capability: "trialRefusedNoCapability",
  at_limit: "trialRefusedAtLimit",
  not_offered: "trialRefusedNotOffered",
  after_ready: "trialRefusedAfterReady",
  rolled_back: "trialRefusedRolledBack",
  needs_attention: "trialRefusedNeedsAttention",
});

const moneyRefusalTemplate = labelsOf<NumberRefusal>({
  grouping: "moneyRefusedGrouping",
  negative: "moneyRefusedNegative",
  too_many_decimals: "moneyRefusedTooManyDecimals",
  too_large: "moneyRefusedTooLarge",
  too_small: "moneyRefusedInvalid",
  invalid: "moneyRefusedInvalid",
});

export function moneyRefusalText(reason: NumberRefusal, decimalPlaces: number, t: Strings): string {
  if (decimalPlaces === 0 && reason !== "negative" && reason !== "too_large") return t.moneyRefusedWhole;
  return fill(moneyRefusalTemplate(reason, t), { places: decimalPlaces });
}

export interface NumberLimits {
  readonly decimals?: number;
  readonly min?: number;
  readonly max?: number;
}

/** Says how to write a number that is no amount. */
export function numberRefusalText(
  reason: NumberRefusal,
  { decimals, min = 0, max, example }: NumberLimits & { readonly example: string },
  t: Strings,
): string {
  if (reason === "negative") return t.numberRefusedNegative;
  if (reason === "too_small") return fill(t.numberRefusedTooSmall, { min: formatNumber(min) });
  if (reason === "too_large" && max) return fill(t.numberRefusedTooLarge, { max: formatNumber(max) });
  if (decimals === 0) return t.numberRefusedWhole;
  if (reason === "too_many_decimals" && decimals) return fill(t.moneyRefusedTooManyDecimals, { places: decimals });
  // "12 3/8" stays on one line.
  return fill(t.numberRefusedInvalid, { example: example.replace(" ", "\u00A0") });
}

/** The label of the button that assigns a garment, which depends on the roles that may receive it. */
export function giveActionLabel(allowedRoles: readonly DesignerRole[], isFaultFix: boolean, t: Strings): string {
  if (isFaultFix) return t.designFaultFixTitle;
  const [role, ...others] = allowedRoles;
  if (!role || others.length > 0) return t.designGiveAnyTitle;
  if (isCuttingRole(role)) return t.designGiveMasterTitle;
  return role === "digital_designer" ? t.designGiveDigitalTitle : t.designGiveTitle;
}
