import type { ErrorCode } from "#shared/errors.ts";
import type { PrintFault } from "#shared/printing/print-fault.ts";

export interface PrintFailure {
  readonly ok: false;
  readonly code: ErrorCode;
  /** In English. */
  readonly reason: string;
  readonly fault?: PrintFault | undefined;
  /** The numbers on the papers that are missing, or the names of goods. Drafts and design sheets have neither. */
  readonly papers?: readonly string[];
}

export type PrintOutcome = { readonly ok: true } | PrintFailure;

export const notPrinted = (code: ErrorCode, reason: string): PrintFailure => ({ ok: false, code, reason });

export const HALTED = notPrinted("PRINTING_HALTED", "Printing is switched off on this terminal.");
export const NO_BRAND = notPrinted("INTERNAL_ERROR", "The brand has not loaded yet.");
