import { type ErrorCode, isDiskFull, toAppError } from "#shared/errors.ts";
import { DICTIONARIES, type StringKey, type Strings } from "#ui/strings/string-table.ts";

/** `code` is set only when the error has no sentence of its own, so that staff can quote it to support. */
interface RenderedError {
  readonly message: string;
  readonly code?: ErrorCode;
}

/** Translates whatever was thrown. An error's own message is English, and only for the log. */
export function renderError(failure: unknown, t: Strings): RenderedError {
  const { primary } = toAppError(failure);
  if (isDiskFull(primary)) return { message: t.errorDiskFull };
  const { code, params } = primary;
  const [field, constraint] = [String(params["field"]), String(params["constraint"])];
  const key = MESSAGE_FOR_CONSTRAINT.get(`${field}.${constraint}`) ?? MESSAGE_FOR_CONSTRAINT.get(constraint);
  return key && code === "VALIDATION_FAILED" ? { message: t[key] } : renderErrorCode(code, t);
}

export function renderErrorCode(code: ErrorCode, t: Strings): RenderedError {
  const key = MESSAGE_FOR[code];
  return key === null ? { message: t.errorUnexpected, code } : { message: t[key] };
}

/** The text that screens show: the sentence, with the code in parentheses if there is one. */
export const errorText = ({ message, code }: RenderedError): string => (code ? `${message} (${code})` : message);

/** `null` where no sentence would help the user; the generic one is shown with the code. */
const MESSAGE_FOR: Readonly<Record<ErrorCode, StringKey | null>> = {
  VALIDATION_FAILED: "errorValidationFailed",
  INVALID_DEVICE_CODE: null,
  INVALID_SHELF_LAYOUT: null,
  EMPTY_ORDER: "errorEmptyOrder",
  REFERENCE_REQUIRED: null,
  REFERENCE_NOT_FOUND: null,
  REFERENCE_INACTIVE: "errorReferenceInactive",
  REFERENCE_OUT_OF_SCOPE: null,
  BLOCKED_BY_CHILDREN: null,
  DUPLICATE: "errorDuplicate",
  HARD_DELETE_FORBIDDEN: null,
  INVARIANT_VIOLATED: null,
  IMMUTABLE_FIELD: null,
  CURRENCY_MISMATCH: "errorCurrencyMismatch",
  NOT_AUTHENTICATED: null,
  INVALID_PAIRING_CODE: null,
  COMPANION_UPDATE_REQUIRED: null,
  CAPABILITY_REQUIRED: "errorCapabilityRequired",
  STORE_OUT_OF_SCOPE: null,
  NOT_RECORD_OWNER: null,
  RECORD_NOT_FOUND: "errorRecordNotFound",
  WRITE_CONFLICT: "errorWriteConflict",
  STATE_CONFLICT: null,
  IDEMPOTENCY_IN_PROGRESS: null,
  IDEMPOTENCY_KEY_REUSED: null,
  SCHEMA_REJECTED: null,
  ATTACHMENT_MISSING: null,
  STORAGE_UNAVAILABLE: "errorStorageUnavailable",
  NETWORK_UNAVAILABLE: "errorNetworkUnavailable",
  TIMEOUT: null,
  RATE_LIMITED: null,
  BRAND_CLOSED: null,
  DEVICE_NOT_REGISTERED: "errorDeviceNotRegistered",
  DEVICE_REVOKED: "syncDeviceRevoked",
  DEVICE_REMOVED: null,
  PRINTING_HALTED: null,
  DEVICE_WRITE_FORBIDDEN: null,
  PROVIDER_NOT_CONFIGURED: null,
  PROVIDER_REJECTED: null,
  PROVIDER_UNAVAILABLE: null,
  UPDATE_VERIFICATION_FAILED: null,
  INTERNAL_ERROR: null,
  MISSING_INVARIANT_CONTEXT: null,
  INVALID_SAGA_PLAN: null,
  UNREACHABLE: null,
};

/** Sentences for the validation failures that a user can fix, by their `constraint`. */
const MESSAGE_FOR_CONSTRAINT: ReadonlyMap<string, StringKey> = new Map(
  DICTIONARIES.flatMap(({ constraints }) => Object.entries<StringKey>(constraints ?? {})),
);
