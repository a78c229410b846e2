import type { CountryCode } from "#shared/constants/countries.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";

/** Tailors in the US and the UAE write inches in eighths. */
export type MeasurementStyle = "decimal" | "fraction";

const MEASUREMENT_STYLES = {
  IR: "decimal",
  PK: "decimal",
  US: "fraction",
  AE: "fraction",
} as const satisfies Record<CountryCode, MeasurementStyle>;

export const measurementStyleFor = (country: CountryCode): MeasurementStyle => MEASUREMENT_STYLES[country];

/** The result of parsing typed text. `partial`: more typing could make it valid. `refused`: no more typing can. */
export type MeasurementEntry =
  | { readonly kind: "empty" | "partial" | "refused" }
  | { readonly kind: "value"; readonly value: number };

export function parseMeasurementEntry(text: string): MeasurementEntry {
  const typed = foldDecimalToAscii(text);
  if (typed.trim() === "") return { kind: "empty" };
  if (/^[0-9]*\.?[0-9]*$/.test(typed)) return typed === "." ? { kind: "partial" } : valueOf(Number(typed));

  const withGlyph = /^([0-9]*)\s*([½¼¾⅛⅜⅝⅞])$/.exec(typed);
  if (withGlyph) return valueOf(Number(withGlyph[1]) + VULGAR_FRACTIONS[withGlyph[2] as keyof typeof VULGAR_FRACTIONS]);

  const fraction = /^(?:([0-9]+)\s+)?([0-9]+)\/([0-9]*)$/.exec(typed);
  if (fraction) {
    const [, whole, top, bottom] = fraction;
    if (bottom === "") return { kind: "partial" };
    if (bottom?.startsWith("0")) return { kind: "refused" };
    if (whole === undefined) return valueOf(Number(top) / Number(bottom));
    // "12 1/1" is partial, because the user may be typing "12 1/16".
    return Number(top) < Number(bottom) ? valueOf(Number(whole) + Number(top) / Number(bottom)) : { kind: "partial" };
  }
  return { kind: /^[0-9]+\s+[0-9]*$/.test(typed) ? "partial" : "refused" };
}

export function formatMeasurement(value: number, style: MeasurementStyle): string {
  const eighths = Math.round(value * 8);
  if (style === "decimal" || !(value >= 0) || Math.abs(value * 8 - eighths) > 1e-9) return String(value);
  const whole = Math.floor(eighths / 8);
  let top = eighths % 8;
  if (top === 0) return String(whole);
  let bottom = 8;
  while (top % 2 === 0) {
    top /= 2;
    bottom /= 2;
  }
  return `${whole === 0 ? "" : `${whole} `}${top}/${bottom}`;
}

const VULGAR_FRACTIONS = { "½": 0.5, "¼": 0.25, "¾": 0.75, "⅛": 0.125, "⅜": 0.375, "⅝": 0.625, "⅞": 0.875 };

const STORED_PLACES = 10_000;

/** Refuses a number too long to be kept exactly, which would be shown and printed as 1e+22. */
function valueOf(value: number): MeasurementEntry {
  const scaled = Math.round(value * STORED_PLACES);
  return Number.isSafeInteger(scaled) ? { kind: "value", value: scaled / STORED_PLACES } : { kind: "refused" };
}
