import type { ReactNode } from "react";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { DraftGarment, GarmentEntry, ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { BrandDateSettings } from "#ui/utils/brand-dates.ts";

type FormGarment = Pick<
  DraftGarment,
  "orderDetailId" | "entries" | "quantity" | "unreadQuantity" | "pricingTier" | "notes" | "trialDate"
>;

/** Applied by the host to its latest copy, so that the fields the form does not know survive. */
export type GarmentChange = <Garment extends FormGarment>(garment: Garment) => Garment;

export interface ClothRow {
  readonly summary: string;
  readonly amount?: string | undefined;
  readonly blocking: number;
  readonly content: ReactNode;
  /** Asked before the row closes. Returns true, and points at what is missing, while the choice is unfinished. */
  readonly holdOpen?: (() => boolean) | undefined;
}

export interface TrialRow extends BrandDateSettings {
  readonly zone: TradingZone | undefined;
  /** Why the day cannot be kept. */
  readonly error: string | undefined;
}

type Action = (() => void) | undefined;

export interface GarmentFormProps {
  /** Must include an edit by the next render. A host that stores edits gets this from `useDraftEdits`. */
  readonly garment: FormGarment;
  /** As the order and its papers number it. */
  readonly number: number;
  readonly chain: AttributeChain;
  /** `composeGarment` of the same entries, chain and tier. */
  readonly applied: readonly AppliedAttribute[];
  readonly storeId: string;
  readonly currencyCode: CurrencyCode;
  readonly supportsRush: boolean;
  /** "values" edits a saved profile: no heading, quantity, prices or notes. */
  readonly mode?: "garment" | "values" | undefined;
  /** The form's texts say "item" instead of "garment". */
  readonly goodsLine?: boolean | undefined;
  readonly tierRepricesLine?: boolean | undefined;
  /**
   * Missing values show as issues. Each keeps its line once it is filled in, or what follows would move up before the next
   * press.
   */
  readonly showsMissing?: boolean | undefined;
  /** Already filtered by `visibleIssues`. */
  readonly issues: readonly GarmentIssue[];
  readonly blockingIssues: readonly GarmentIssue[];
  readonly disabled: boolean;
  readonly cloth?: ClothRow | undefined;
  readonly trial?: TrialRow | undefined;

  /** An entry with nothing but its `fieldId` clears the field. One event may send several. */
  readonly onEntry: (entry: GarmentEntry) => void;
  readonly onGarment: (change: GarmentChange) => void;

  /** A field, or one of the form's own rows, to open, scroll to and focus. The host clears it in `onFieldFocused`. */
  readonly pendingFocusFieldId?: string | undefined;
  readonly onFieldFocused?: Action;
  /** The form goes to the issue's field by itself; this only tells the host. */
  readonly onGoToIssue?: ((issue: GarmentIssue) => void) | undefined;

  /** Each control exists only when its handler is given. */
  readonly onRemove?: Action;
  readonly onDuplicate?: Action;
  readonly onApplyProfile?: Action;
  readonly onSaveAsProfile?: Action;
  readonly onUndoProfile?: Action;
  readonly onDismissProfileNotices?: Action;

  readonly sourceProfileLabel?: string | undefined;
  readonly savedProfileCount?: number | undefined;
  readonly profilesUnavailable?: boolean | undefined;
  readonly profileNotices?: readonly ProfileNotice[] | undefined;
}
