import type { CountryCode } from "#shared/constants/country-code.ts";
import { foldDecimalToAscii, withoutDirectionMarks } from "#shared/utils/text-folding.ts";

/** Why a text is not the number that a box asks for. */
export type NumberRefusal = "invalid" | "grouping" | "negative" | "too_many_decimals" | "too_small" | "too_large";

export type NumberReading =
  | { readonly kind: "empty" }
  | { readonly kind: "value"; readonly value: number }
  | { readonly kind: "refused"; readonly reason: NumberRefusal };

interface NumberRules {
  /** Without a country only the point is a decimal sign. */
  readonly country: CountryCode | undefined;
  /** Only a measurement may have a fraction: 2/5 metres of cloth are rather two and a half. */
  readonly kind: "measurement" | "quantity" | "money";
  /** How many decimals the number may have. By default any: it is rounded to four. */
  readonly decimals?: number;
  readonly min?: number;
  readonly max?: number;
  /** Whether it may be below zero. Then `min` and `max` are those of the number without its sign. */
  readonly isSigned?: boolean;
}

/**
 * Reads what stands in a box as a person of that country means it, or refuses all of it: never a part, and never two
 * numbers joined. Garments are cut and cloth is sold by what this returns.
 */
export function readNumber(text: string, rules: NumberRules): NumberReading {
  const { country, kind, decimals = Infinity, min = 0, max = MAX_NUMBER } = rules;
  const isMoney = kind === "money";
  const writing = country ? (isMoney ? MONEY : SIZES)[country] : POINT_ONLY;
  const typed = foldDecimalToAscii(withoutDirectionMarks(text)).replace(COMMAS, ",").trim();
  if (typed === "") return { kind: "empty" };

  const [, size] = (rules.isSigned && /^[-\u2212]\s*(.+)$/.exec(typed)) || [];
  if (size !== undefined) {
    const reading = readNumber(size, { ...rules, isSigned: false });
    return reading.kind === "value" ? { kind: "value", value: 0 - reading.value } : reading;
  }

  const plain = plainNumber(typed, writing);
  const value = plain === undefined ? (kind === "measurement" ? fraction(typed, writing) : undefined) : Number(plain);
  // "3." is three metres, or the beginning of 3.5.
  const isUnfinished = kind === "quantity" && /^\.|\.$/.test(typed);
  if (value === undefined || isUnfinished) return refused(reasonFor(typed, writing, isMoney));
  if (value > max) return refused("too_large");

  const stored = roundTo(value, STORED_PLACES);
  // 10.00 rupees are 10, but 10.000 may be meant as ten thousand.
  const places = plain?.split(".")[1]?.length ?? 0;
  const hasTooMany = places > (isMoney ? 2 : decimals) || roundTo(stored, Math.min(decimals, STORED_PLACES)) !== stored;
  if (hasTooMany) return refused("too_many_decimals");
  return stored < min ? refused("too_small") : { kind: "value", value: stored };
}

interface Writing {
  /** The signs that may separate thousands. */
  readonly groups: string;
  /** The decimal signs beside the point. */
  readonly points: string;
  /** Pakistan also counts in lakhs: 12,50,000. */
  readonly hasLakhs?: boolean;
}

const POINT_ONLY: Writing = { groups: "", points: "" };

/** Measurements and quantities. Where the slash is a decimal sign, a fraction needs a whole number before it. */
const SIZES: Readonly<Record<CountryCode, Writing>> = {
  IR: { groups: ",", points: ",/" },
  PK: { groups: ",", points: ",", hasLakhs: true },
  US: { groups: ",", points: "" },
  AE: { groups: ",", points: "," },
};

/** With cents a comma is refused, because 12,50 may be meant as twelve and a half. */
const MONEY: Readonly<Record<CountryCode, Writing>> = {
  IR: { groups: ",/", points: "" },
  PK: { groups: ",", points: "", hasLakhs: true },
  US: POINT_ONLY,
  AE: POINT_ONLY,
};

/** The Arabic comma and thousands separator. */
const COMMAS = /[\u060C\u066C]/g;

const STORED_PLACES = 4;

/** A larger number would not be kept exactly, and be shown and printed as 1e+22. */
const MAX_NUMBER = Number.MAX_SAFE_INTEGER / 10 ** STORED_PLACES;

/** Returns the number's digits with a point for its decimal sign, or `undefined`. */
function plainNumber(typed: string, { groups, points, hasLakhs = false }: Writing): string | undefined {
  const [, sign = "", rest = ""] = /^[0-9]+([,/])(.*)$/.exec(typed) ?? [];
  const inner = hasLakhs ? "{2,3}" : "{3}";
  const isGrouped = new RegExp(`^[1-9][0-9]{0,2}(?:${sign}[0-9]${inner})*${sign}[0-9]{3}(?:\\.[0-9]*)?$`);
  let plain = typed;
  if (sign && groups.includes(sign) && isGrouped.test(typed)) plain = typed.replaceAll(sign, "");
  else if (sign && points.includes(sign) && /^[0-9]{1,2}$/.test(rest)) plain = typed.replace(sign, ".");
  return /^(?:[0-9]+\.?[0-9]*|\.[0-9]+)$/.test(plain) ? plain : undefined;
}

const VULGAR_FRACTIONS = { "½": 0.5, "¼": 0.25, "¾": 0.75, "⅛": 0.125, "⅜": 0.375, "⅝": 0.625, "⅞": 0.875 };

/** 3/8, 12 3/8, 12-3/8 or 12½. The top is below the bottom: 41/2 is a missed space, not twenty and a half. */
function fraction(typed: string, { points }: Writing): number | undefined {
  const [, whole = "0", glyph] = /^(?:([0-9]+)(?:\s*-\s*|\s*))?([½¼¾⅛⅜⅝⅞])$/.exec(typed) ?? [];
  if (glyph) return Number(whole) + VULGAR_FRACTIONS[glyph as keyof typeof VULGAR_FRACTIONS];
  const parts = /^(?:([0-9]+)(?:\s*-\s*|\s+))?([0-9]+)\/([1-9][0-9]*)$/.exec(typed);
  if (!parts || (parts[1] === undefined && points.includes("/"))) return undefined;
  const [before, top, bottom] = [Number(parts[1] ?? 0), Number(parts[2]), Number(parts[3])];
  return top < bottom ? before + top / bottom : undefined;
}

/** Names what is in the way of a number, so that the message can say what to leave out. */
function reasonFor(typed: string, writing: Writing, isMoney: boolean): NumberRefusal {
  const unsigned = typed.replace(/^[-\u2212]|[-\u2212]$/, "");
  if (unsigned !== typed && plainNumber(unsigned, writing) !== undefined) return "negative";
  const digits = unsigned.replace(/[,'’\s]/g, "");
  return isMoney && plainNumber(digits, POINT_ONLY) !== undefined ? "grouping" : "invalid";
}

function roundTo(value: number, places: number): number {
  const scale = 10 ** places;
  return Math.round(value * scale) / scale;
}

const refused = (reason: NumberRefusal): NumberReading => ({ kind: "refused", reason });
