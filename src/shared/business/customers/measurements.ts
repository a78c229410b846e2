import type { CountryCode } from "#shared/constants/countries.ts";
import { type NumberReading, readNumber } from "#shared/utils/typed-number.ts";

/** Tailors in the US and the UAE write inches in eighths. */
export type MeasurementStyle = "decimal" | "fraction";

const MEASUREMENT_STYLES = {
  IR: "decimal",
  PK: "decimal",
  US: "fraction",
  AE: "fraction",
} as const satisfies Record<CountryCode, MeasurementStyle>;

export const measurementStyleFor = (country: CountryCode): MeasurementStyle => MEASUREMENT_STYLES[country];

/** Reads a typed measurement. */
export const parseMeasurementEntry = (
  text: string,
  country: CountryCode | undefined,
  isSigned = false,
): NumberReading => readNumber(text, { kind: "measurement", country, isSigned });

/** The no-break space keeps 16 3/8 together: in right-to-left text another space would make it 3/8 16. */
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
  return `${whole === 0 ? "" : `${whole}\u00A0`}${top}/${bottom}`;
}
