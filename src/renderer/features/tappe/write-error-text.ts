import type { TappeWriteCode } from "#ui/db/tappe/write-result.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

const TEXT_OF_CODE = {
  NETWORK_UNAVAILABLE: "tdNeedsConnection",
  WRITE_CONFLICT: "tdErrConflict",
  STATE_CONFLICT: "tdErrConflict",
  DUPLICATE: "tdErrDuplicate",
  BLOCKED_BY_CHILDREN: "tdErrBlocked",
  VALIDATION_FAILED: "tdErrInvalid",
  STORE_OUT_OF_SCOPE: "tdErrScope",
  RECORD_NOT_FOUND: "tdErrMissing",
  REFERENCE_NOT_FOUND: "tdErrMissing",
  INVARIANT_VIOLATED: "tdErrFailed",
  FAILED: "tdErrFailed",
} as const satisfies Record<TappeWriteCode, StringKey>;

export const tappeWriteErrorText = (t: Strings, code: TappeWriteCode): string => t[TEXT_OF_CODE[code]];
