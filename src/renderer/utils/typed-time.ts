import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";

/** Turns "7:15", "7.15" and "0715", in any digits, into `HH:MM`. Other text is returned for the caller to refuse. */
export function typedTimeOfDay(text: string): string {
  const [, hours, minutes] = /^(\d{1,2})[:.]?(\d{2})$/.exec(foldDecimalToAscii(text).trim()) ?? [];
  return hours && minutes ? `${hours.padStart(2, "0")}:${minutes}` : text;
}
