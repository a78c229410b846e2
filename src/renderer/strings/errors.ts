import { type ErrorCode, toAppError } from "#shared/errors.ts";
import type { StringKey, Strings } from "#ui/strings/string-table.ts";

/** The code only where the failure has no sentence of its own: staff read it out to support. */
export interface RenderedError {
  readonly message: string;
  readonly code?: ErrorCode;
}

/** Words whatever was thrown. An error's own message is English and for the log. */
export function renderError(failure: unknown, t: Strings): RenderedError {
  const { code, params } = toAppError(failure).primary;
  const { constraint } = params;
  if (code === "VALIDATION_FAILED" && isWordedConstraint(constraint)) {
    return { message: t[MESSAGE_FOR_CONSTRAINT[constraint]] };
  }
  return renderErrorCode(code, t);
}

export function renderErrorCode(code: ErrorCode, t: Strings): RenderedError {
  const key = MESSAGE_FOR[code];
  return key === null ? { message: t.errorUnexpected, code } : { message: t[key] };
}

/** As screens show it: the sentence, and the code in parentheses where there is one. */
export const errorText = ({ message, code }: RenderedError): string => (code ? `${message} (${code})` : message);

/** Null where nothing can be said that would help at the counter. */
export const MESSAGE_FOR: Readonly<Record<ErrorCode, StringKey | null>> = {
  VALIDATION_FAILED: "errorValidationFailed",
  INVALID_DEVICE_CODE: null,
  INVALID_SHELF_LAYOUT: null,
  EMPTY_ORDER: "errorEmptyOrder",
  REFERENCE_REQUIRED: null,
  REFERENCE_NOT_FOUND: null,
  REFERENCE_INACTIVE: null,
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

/** The rules whose breach a person can put right, by the `constraint` of a `VALIDATION_FAILED`. */
export const MESSAGE_FOR_CONSTRAINT = {
  attendance_not_enabled: "leaveErrNotEnabled",
  attendance_not_yours: "leaveErrNotYours",
  leave_type_inactive: "leaveErrTypeInactive",
  leave_range: "leaveErrRange",
  required_for_type: "leaveErrPayRequired",
  overlaps_leave: "leaveErrOverlap",
  punch_turn: "clockErrTurn",
  not_listed_at_branch: "clockErrNotListed",
  punch_correction: "clockErrCorrection",
  needs_cutting_first: "errorNeedsCuttingFirst",
  master_only_cuts: "errorMasterOnlyCuts",
  cut_only: "errorCutOnly",
  unpriced_spell: "designFinishStepUnpriced",
  after_cut_hand_only: "errorAfterCutHandOnly",
  awaiting_trial: "errorAwaitingTrial",
  trial_change_role: "errorTrialChangeRole",
  before_trial: "errorBeforeTrial",
  trial_note_required: "errorTrialNoteRequired",
  after_ready: "errorTrialAfterReady",
  trial_closed: "errorTrialClosed",
  finished_goes_to_shelf: "errorFinishedGoesToShelf",
  fault_fix_same_artisan: "errorFaultFixSameArtisan",
  no_pool_on_cutting_line: "errorNoPoolOnCuttingLine",
  nothing_to_recut: "errorNothingToRecut",
  recut_master_only: "errorRecutMasterOnly",
  recut_same_master: "errorRecutSameMaster",
  redo_reason_required: "faultNeedReason",
  redo_note_required: "faultNeedNote",
  pay_decision_without_redo: "errorPayDecisionWithoutRedo",
  correction_step_not_finished: "errorCorrectionStepNotFinished",
  correction_below_zero: "errorCorrectionBelowZero",
  correction_withdraw_below_zero: "errorCorrectionWithdrawBelowZero",
  correction_already_withdrawn: "errorCorrectionAlreadyWithdrawn",
  with_designer: "errorHeldByDesigner",
  order_has_returns: "retCancelHasReturns",
  return_payment: "retPaymentFromReturn",
  order_closed_sale: "retClosedSale",
} as const satisfies Record<string, StringKey>;

const isWordedConstraint = (value: unknown): value is keyof typeof MESSAGE_FOR_CONSTRAINT =>
  typeof value === "string" && Object.hasOwn(MESSAGE_FOR_CONSTRAINT, value);
