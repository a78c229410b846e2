import type { AlertKind } from "#shared/constants/alerts.ts";
import type { Money } from "#shared/utils/money.ts";

/** An alert as head office sends it to one person. */
export interface TillAlert {
  readonly id: string;
  /** A key of `ALERT_TYPES`, or a type that only a newer head office knows. */
  readonly type: string;
  readonly kind: AlertKind;
  readonly critical: boolean;
  readonly createdAt: string;
  readonly params: Readonly<Record<string, string | number>>;
  readonly amount?: Money;
  /** The id of the order, or of the silent till. */
  readonly subjectId?: string;
  /** When this person read it. */
  readonly readAt?: string;
  readonly reviewedAt?: string;
  readonly reviewedById?: string;
  readonly reviewedByName?: string;
  readonly canReview: boolean;
  readonly resolvedAt?: string;
}

export interface TillAlertCount {
  readonly unseen: number;
  readonly critical: number;
  readonly latestCritical?: TillAlert;
}

/** A colleague who has alerts waiting. */
export interface TillAlertWaiting {
  readonly userId: string;
  readonly name: string;
  readonly count: number;
  readonly critical: boolean;
}

export interface TillAlertView {
  readonly branch: readonly TillAlert[];
  readonly forYou: readonly TillAlert[];
  readonly others: readonly TillAlertWaiting[];
  readonly truncated: boolean;
}

export interface TillAlertHistory {
  readonly items: readonly TillAlert[];
  readonly truncated: boolean;
}
