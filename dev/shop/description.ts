import type { OpeningHours } from "#dev/shop/calendar.ts";
import type { Random } from "#dev/shop/random.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/**
 * Describes a country's sample shop, in its own language. Amounts are in whole units of the currency: 45 is forty-five
 * dollars.
 */
export interface ShopDescription {
  readonly language: LanguageCode;
  readonly brand: Pick<
    Brand,
    | "name"
    | "calendarSystem"
    | "smsProvider"
    | "instagramHandle"
    | "reportFooterText"
    | "customerReceiptPaper"
    | "defaultPaymentMethod"
    | "fbrTier"
    | "taxRegistration"
    | "taxSettings"
    | "timeZone"
    | "salesTaxableLines"
    | "cashRounding"
  >;
  /** The first one has a history; the second has just opened. */
  readonly stores: readonly [StoreDescription, StoreDescription];
  readonly hours: OpeningHours;
  /** Maps month and day, as in `03-21`, to the holiday's name. */
  readonly holidays: Readonly<Record<string, string>>;
  readonly staff: readonly StaffDescription[];
  readonly people: {
    readonly women: readonly string[];
    readonly men: readonly string[];
    readonly families: readonly string[];
    readonly addresses: readonly string[];
    readonly phone: (random: Random) => string;
  };
  readonly lines: Readonly<Partial<Record<BusinessLine, LineDescription>>>;
  readonly goods: readonly GoodsDescription[];
  /** The relative frequency of each payment method. */
  readonly tenders: Readonly<Record<PaymentMethod, number>>;
  /** Deposits, discounts and payouts are round sums: multiples of this. */
  readonly roundSum: number;
  readonly words: ShopWords;
}

interface ShopWords {
  readonly till: string;
  readonly profile: string;
  readonly garmentNotes: readonly string[];
  readonly ownCloth: string;
  readonly orderCancelled: string;
  readonly paymentVoided: string;
  readonly cashShort: string;
  /** The name under which strangers buy. */
  readonly walkIn: string;
  readonly trialChange: string;
  readonly bonus: string;
  readonly leave: { readonly sick: string; readonly yearly: string };
  readonly tags: readonly string[];
}

type StoreDescription = Pick<
  Store,
  "name" | "phone" | "address" | "fbrTier" | "taxRegistration" | "timeZone" | "salesTaxRatePercent"
>;

export type StaffDescription = Pick<User, "name" | "username" | "role" | "phone"> & {
  /** A monthly wage, a share of each garment, the rate card with a rate for what it leaves out, or a sum agreed each time. */
  readonly pay:
    | { readonly salary: number }
    | { readonly share: number }
    | { readonly pieceRate: number }
    | { readonly agreed: true };
};

export interface LineDescription {
  /** The relative frequency of this line's orders. */
  readonly share: number;
  readonly customers: "women" | "men" | "all";
  readonly daysToMake: number;
  /** The most garments of one order. */
  readonly pieces: number;
  readonly workflow?: NonNullable<NonNullable<Brand["businessLineWorkflow"]>[BusinessLine]>;
  readonly form: readonly GroupDescription[];
}

export interface GroupDescription {
  readonly label: string;
  readonly onReceipt?: true;
  readonly inSummary?: true;
  readonly asGrid?: true;
  readonly fields: readonly FieldDescription[];
}

export type FieldDescription = ChoiceDescription | SizeDescription | TextDescription;

export interface ChoiceDescription {
  readonly type: "SELECT";
  readonly label?: string;
  readonly isRequired: boolean;
  /** More than one may be chosen. */
  readonly isMultiple: boolean;
  /** Artisans are paid for it by the hand rate card. */
  readonly isHandWork: boolean;
  readonly options: readonly OptionDescription[];
  readonly meaning?: "pattern_set";
}

export interface OptionDescription {
  readonly label: string;
  readonly price?: number;
  /** Priced by the unit of this name. */
  readonly per?: string;
  readonly most?: number;
  readonly handRate?: number;
  /** The relative frequency with which it is chosen. */
  readonly frequency?: number;
}

export interface SizeDescription {
  readonly type: "NUMBER";
  readonly label: string;
  readonly unit: string;
  readonly typical: number;
  /** The usual deviation from the typical value. */
  readonly spread: number;
  readonly step: number;
  readonly meaning?: "pattern_size";
}

interface TextDescription {
  readonly type: "TEXT";
  readonly label: string;
  readonly examples: readonly string[];
  /** Answers are codes of embroidery strips for this lane of a pattern, counted from the edge. */
  readonly lane?: number;
}

export interface GoodsDescription {
  readonly title: string;
  readonly code: string;
  readonly category: string;
  readonly maker?: string;
  readonly unit: ProductUnit;
  readonly price: number;
  /** What one customer usually takes. */
  readonly perSale: readonly [number, number];
  readonly colours?: readonly (readonly [label: string, code: string])[];
  readonly sizes?: readonly (readonly [label: string, code: string])[];
  /** Garments of these lines are cut from it. */
  readonly clothFor?: readonly BusinessLine[];
}

export const linesOf = ({ lines }: ShopDescription) =>
  keysOf(BUSINESS_LINES).flatMap((businessLine) => {
    const line = lines[businessLine];
    return line ? [{ businessLine, line }] : [];
  });

type OptionRow = readonly [label: string, price?: number, more?: Omit<OptionDescription, "label" | "price">];

const optionsOf = (rows: readonly OptionRow[]): OptionDescription[] =>
  rows.map(([label, price, more]) => ({ label, ...(price !== undefined && { price }), ...more }));

/** One of these must be chosen. */
export const oneOf = (options: readonly OptionRow[], more: Partial<ChoiceDescription> = {}): ChoiceDescription => ({
  type: "SELECT",
  isRequired: true,
  isMultiple: false,
  isHandWork: false,
  ...more,
  options: optionsOf(options),
});

/** Any number of these, or none. */
export const extras = (options: readonly OptionRow[], more: Partial<ChoiceDescription> = {}): ChoiceDescription =>
  oneOf(options, { isRequired: false, isMultiple: true, ...more });

export const sizesIn =
  (unit: string, step: number) =>
  (label: string, typical: number, spread: number, more: Partial<SizeDescription> = {}): SizeDescription => ({
    type: "NUMBER",
    label,
    unit,
    typical,
    spread,
    step,
    ...more,
  });

export const written = (label: string, ...examples: readonly string[]): TextDescription => ({
  type: "TEXT",
  label,
  examples,
});

/** The tile library in which the codes of lanes are looked up. */
export const STRIP_LIBRARY = "strips";

export const laneCode = (lane: number, label: string): TextDescription => ({ type: "TEXT", label, examples: [], lane });
