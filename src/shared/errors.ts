import { isObject } from "#shared/utils/unknown-values.ts";

/**
 * The one format in which errors are thrown, sent and stored: an ordered list of items, each with a code from the
 * catalogue below. Screens build their wording from the code and its parameters. The message is in English, for logs.
 */

/** `httpStatus` is the status that a server responds with, unless the code has its own. */
export const ERROR_CATEGORIES = {
  validation: { httpStatus: 400 },
  authentication: { httpStatus: 401 },
  authorization: { httpStatus: 403 },
  not_found: { httpStatus: 404 },
  /** Two writes raced. */
  conflict: { httpStatus: 409 },
  /** A rule about references or whole records refused a request that was understood. */
  integrity: { httpStatus: 422 },
  /** A person must set something up first; waiting does not help. */
  configuration: { httpStatus: 403 },
  /** The local database could not complete the write. */
  storage: { httpStatus: 500 },
  network: { httpStatus: 503 },
  external_provider: { httpStatus: 502 },
  /** A defect. */
  internal: { httpStatus: 500 },
} as const;

type ErrorCategory = keyof typeof ERROR_CATEGORIES;

/** `indeterminate`: the operation may have taken effect, so it is safe to repeat only with an idempotency key. */
export type Retryability = "transient" | "permanent" | "indeterminate";

interface ErrorDefinition {
  readonly category: ErrorCategory;
  readonly retryability: Retryability;
  readonly httpStatus?: number;
}

/**
 * The comment on each code lists its parameters.
 *
 * The keys, in this order, are the permitted values of `failureCode` in the collections `saga_executions` and
 * `sync_state`: adding or removing a code raises the schema version of both.
 */
export const ERROR_CODES = {
  /** One item per bad field: `field`, `constraint`. */
  VALIDATION_FAILED: { category: "validation", retryability: "permanent" },
  INVALID_DEVICE_CODE: { category: "validation", retryability: "permanent" },
  INVALID_SHELF_LAYOUT: { category: "validation", retryability: "permanent" },
  EMPTY_ORDER: { category: "validation", retryability: "permanent" },

  REFERENCE_REQUIRED: { category: "integrity", retryability: "permanent" },
  REFERENCE_NOT_FOUND: { category: "integrity", retryability: "permanent" },
  REFERENCE_INACTIVE: { category: "integrity", retryability: "permanent" },
  REFERENCE_OUT_OF_SCOPE: { category: "integrity", retryability: "permanent" },
  /** The record is still used by others. */
  BLOCKED_BY_CHILDREN: { category: "integrity", retryability: "permanent" },
  /** A unique key is taken: `collection`, `field`. */
  DUPLICATE: { category: "integrity", retryability: "permanent", httpStatus: 409 },
  HARD_DELETE_FORBIDDEN: { category: "integrity", retryability: "permanent" },
  /** `collection`, `invariant`. */
  INVARIANT_VIOLATED: { category: "integrity", retryability: "permanent" },
  IMMUTABLE_FIELD: { category: "integrity", retryability: "permanent" },
  CURRENCY_MISMATCH: { category: "integrity", retryability: "permanent" },

  NOT_AUTHENTICATED: { category: "authentication", retryability: "permanent" },
  /** `status`: the HTTP status, as text. */
  INVALID_PAIRING_CODE: { category: "authentication", retryability: "permanent" },
  /** The companion application on a phone is too old for the server. */
  COMPANION_UPDATE_REQUIRED: { category: "authentication", retryability: "permanent", httpStatus: 426 },

  /** `capability`. */
  CAPABILITY_REQUIRED: { category: "authorization", retryability: "permanent" },
  /** The person is not assigned to the store: `storeId`. */
  STORE_OUT_OF_SCOPE: { category: "authorization", retryability: "permanent" },
  NOT_RECORD_OWNER: { category: "authorization", retryability: "permanent" },

  /** `collection`, `id`. */
  RECORD_NOT_FOUND: { category: "not_found", retryability: "permanent" },

  /** The document is at another version than the write was made against: `collection`, `documentId`. */
  WRITE_CONFLICT: { category: "conflict", retryability: "transient" },
  /** The operation does not fit the current state: `collection`, `invariant`. */
  STATE_CONFLICT: { category: "conflict", retryability: "permanent" },
  IDEMPOTENCY_IN_PROGRESS: { category: "conflict", retryability: "transient" },
  IDEMPOTENCY_KEY_REUSED: { category: "conflict", retryability: "permanent" },

  /** The server's schema refused a pushed document. */
  SCHEMA_REJECTED: { category: "storage", retryability: "permanent", httpStatus: 422 },
  ATTACHMENT_MISSING: { category: "storage", retryability: "transient", httpStatus: 409 },
  STORAGE_UNAVAILABLE: { category: "storage", retryability: "transient" },

  /** Not reached, or a server error without a body that explains it: `reason`. */
  NETWORK_UNAVAILABLE: { category: "network", retryability: "transient" },
  TIMEOUT: { category: "network", retryability: "indeterminate", httpStatus: 504 },
  RATE_LIMITED: { category: "network", retryability: "transient", httpStatus: 429 },

  BRAND_CLOSED: { category: "configuration", retryability: "permanent" },
  /** The terminal has not been paired with a brand: `deviceId`. */
  DEVICE_NOT_REGISTERED: { category: "configuration", retryability: "permanent" },
  /** The terminal can issue no more numbers: `deviceId`. */
  DEVICE_REVOKED: { category: "configuration", retryability: "permanent" },
  DEVICE_REMOVED: { category: "configuration", retryability: "permanent" },
  /** Printing is switched off on this terminal. */
  PRINTING_HALTED: { category: "configuration", retryability: "permanent" },
  DEVICE_WRITE_FORBIDDEN: { category: "configuration", retryability: "permanent" },
  /** No server or update feed is configured: `provider`. */
  PROVIDER_NOT_CONFIGURED: { category: "configuration", retryability: "permanent" },

  PROVIDER_REJECTED: { category: "external_provider", retryability: "permanent" },
  PROVIDER_UNAVAILABLE: { category: "external_provider", retryability: "transient" },
  /** A downloaded installer does not match the release key: `provider`. */
  UPDATE_VERIFICATION_FAILED: { category: "external_provider", retryability: "permanent" },

  /**
   * A defect, or an unknown error without a code. Not permanent, because a proxy's error page also ends up here and
   * must not stop synchronisation. A print that failed may say why, and which documents are
   * missing: `printFault`, `unprinted`.
   */
  INTERNAL_ERROR: { category: "internal", retryability: "indeterminate" },
  MISSING_INVARIANT_CONTEXT: { category: "internal", retryability: "permanent" },
  /** `reason`. */
  INVALID_SAGA_PLAN: { category: "internal", retryability: "permanent" },
  UNREACHABLE: { category: "internal", retryability: "permanent" },
} as const satisfies Record<string, ErrorDefinition>;

export type ErrorCode = keyof typeof ERROR_CODES;

/** Flat, so that a translation can insert every value. */
export type ErrorParams = Readonly<Record<string, string | number | boolean | null>>;

interface ErrorItem {
  readonly code: ErrorCode;
  readonly category: ErrorCategory;
  readonly retryability: Retryability;
  readonly params: ErrorParams;
  readonly message: string;
}

/** What crosses a process or network boundary. */
export interface AppErrorPayload {
  readonly isAppError: true;
  readonly errors: readonly [ErrorItem, ...ErrorItem[]];
  readonly stack?: string;
}

export const categoryOf = (code: ErrorCode): ErrorCategory => ERROR_CODES[code].category;

export const retryabilityOf = (code: ErrorCode): Retryability => ERROR_CODES[code].retryability;

export const isKnownErrorCode = (value: unknown): value is ErrorCode =>
  typeof value === "string" && Object.hasOwn(ERROR_CODES, value);

export function shouldRetry(code: ErrorCode, hasIdempotencyKey: boolean): boolean {
  const retryability = retryabilityOf(code);
  return retryability === "transient" || (retryability === "indeterminate" && hasIdempotencyKey);
}

export function httpStatusForCode(code: ErrorCode): number {
  const definition: ErrorDefinition = ERROR_CODES[code];
  return definition.httpStatus ?? ERROR_CATEGORIES[definition.category].httpStatus;
}

export const errorItem = (code: ErrorCode, message: string, params: ErrorParams = {}): ErrorItem => ({
  code,
  category: categoryOf(code),
  retryability: retryabilityOf(code),
  params,
  message,
});

const NO_DETAIL = "An error was reported with no detail.";

export function summarize(items: readonly ErrorItem[]): string {
  const [first, ...others] = items;
  if (!first) return NO_DETAIL;
  if (others.length === 0) return first.message;
  return `${items.length} problems: ${items.map((item) => item.message).join(" ")}`;
}

export class AppError extends Error implements AppErrorPayload {
  override readonly name = "AppError";
  readonly isAppError = true;
  readonly errors: AppErrorPayload["errors"];

  constructor(errors: readonly ErrorItem[], cause?: unknown) {
    super(summarize(errors), cause === undefined ? undefined : { cause });
    const [first = errorItem("INTERNAL_ERROR", NO_DETAIL), ...others] = errors;
    this.errors = [first, ...others];
  }

  /** The main item, for callers that expect a single error. */
  get primary(): ErrorItem {
    return this.errors[0];
  }
  get code(): ErrorCode {
    return this.primary.code;
  }
  get category(): ErrorCategory {
    return this.primary.category;
  }
  get retryability(): Retryability {
    return this.primary.retryability;
  }
  get params(): ErrorParams {
    return this.primary.params;
  }
  get httpStatus(): number {
    return httpStatusForCode(this.code);
  }

  has(code: ErrorCode): boolean {
    return this.errors.some((item) => item.code === code);
  }

  /** False if any item is permanent, even when the others are transient. */
  shouldRetry(hasIdempotencyKey: boolean): boolean {
    return this.errors.every((item) => shouldRetry(item.code, hasIdempotencyKey));
  }

  /** The code that sends the error decides whether to include the stack. Installed builds never do. */
  toPayload({ includeStack = false } = {}): AppErrorPayload {
    const { errors, stack } = this;
    return { isAppError: true, errors, ...(includeStack && stack ? { stack } : {}) };
  }

  toJSON(): AppErrorPayload {
    return this.toPayload();
  }
}

/** The usual way to raise a failure: `throw appError(...)`. */
export const appError = (code: ErrorCode, message: string, params?: ErrorParams): AppError =>
  new AppError([errorItem(code, message, params)]);

/** The page's storage and the host's files report it each in their own words. */
export const isDiskFull = ({ message }: Pick<ErrorItem, "message">): boolean =>
  /QuotaExceededError|ENOSPC|FILE_ERROR_NO_SPACE/.test(message);

/** An error about one field of an input. A screen chooses its message by the constraint. */
export const fieldRefusal = (field: string, constraint: string, message: string): AppError =>
  appError("VALIDATION_FAILED", message, { field, constraint });

/** Checks only the code and the message. The rest is looked up or sanitised when the item is rebuilt. */
export const isErrorItem = (value: unknown): value is Pick<ErrorItem, "code" | "message"> & { params?: unknown } =>
  isObject(value) && isKnownErrorCode(value["code"]) && typeof value["message"] === "string";

/**
 * Checks the shape, not the class: an error from another process arrives as a plain object, and each process has its
 * own copy of the class.
 */
export const isAppError = (value: unknown): value is AppErrorPayload =>
  isObject(value) &&
  value["isAppError"] === true &&
  Array.isArray(value["errors"]) &&
  value["errors"].length > 0 &&
  value["errors"].every(isErrorItem);

export function sanitizeParams(value: unknown): ErrorParams {
  if (!isObject(value)) return {};
  return Object.fromEntries(
    Object.entries(value).filter(
      (entry): entry is [string, ErrorParams[string]] =>
        entry[1] === null || ["string", "number", "boolean"].includes(typeof entry[1]),
    ),
  );
}

interface ValidationIssue {
  readonly message: string;
  readonly path: readonly PropertyKey[];
  readonly code?: unknown;
}

/** Returns the usable issues of a zod error, which is also recognised by its shape. */
export function validationIssuesOf(value: unknown): readonly ValidationIssue[] | undefined {
  if (!isObject(value) || value["name"] !== "ZodError" || !Array.isArray(value["issues"])) return undefined;
  const issues = value["issues"].filter(
    (issue): issue is ValidationIssue =>
      isObject(issue) && typeof issue["message"] === "string" && Array.isArray(issue["path"]),
  );
  return issues.length > 0 ? issues : undefined;
}

/** Turns whatever was thrown or received into an `AppError`. Never throws. */
export function toAppError(value: unknown): AppError {
  if (value instanceof AppError) return value;
  if (isAppError(value)) {
    return new AppError(value.errors.map((item) => errorItem(item.code, item.message, sanitizeParams(item.params))));
  }

  const issues = validationIssuesOf(value);
  if (issues) {
    const items = issues.map((issue) =>
      errorItem(
        "VALIDATION_FAILED",
        issue.message,
        sanitizeParams({ field: issue.path.map(String).join("."), constraint: issue.code }),
      ),
    );
    return new AppError(items, value instanceof Error ? value : undefined);
  }

  return new AppError([errorItem("INTERNAL_ERROR", value instanceof Error ? value.message : textOf(value))], value);
}

/** An object without a prototype, or with a broken `toString`, has no text form of its own. */
function textOf(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** Converts the status of a failed write to the local database into an error. */
export function appErrorForStorageStatus(
  status: number,
  { collection, documentId }: { readonly collection: string; readonly documentId: string },
): AppError {
  const params = { collection, documentId };
  const document = `${collection}/${documentId}`;
  switch (status) {
    case 409:
      return appError("WRITE_CONFLICT", `${document} was changed by another write.`, params);
    case 422:
      return appError("VALIDATION_FAILED", `${document} does not fit its schema.`, params);
    default:
      return appError("STORAGE_UNAVAILABLE", `${document} could not be written (status ${status}).`, params);
  }
}
