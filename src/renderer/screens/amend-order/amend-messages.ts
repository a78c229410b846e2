import { log } from "#bridge/page/client.ts";
import type { GarmentCopy } from "#shared/business/pricing/copy-garment.ts";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { AmendOutcome } from "#ui/db/orders/amend-garment.ts";
import type { Strings } from "#ui/strings/string-table.ts";

export interface AmendMessages {
  readonly error?: string | undefined;
  readonly notice?: string | undefined;
  /** Hidden while a notice shows. */
  readonly done?: string | undefined;
  /** What a duplicate left out: lost priced options, measurements in another unit, and the cloth. */
  readonly notCopied?: readonly string[] | undefined;
  /** The duplicate's embroidery is not that of the garment that was copied. */
  readonly isRedrawn?: boolean | undefined;
  /** It could not be drawn, and so not be compared. */
  readonly isNotCompared?: boolean | undefined;
  readonly clothRefusals?: readonly StockIssue[] | undefined;
}

/** Names what a copy lacks of the garment that it was made from: answers, and the cloth. */
export function missingInCopy(copy: GarmentCopy, { cloth }: Pick<OrderDetail, "cloth">, t: Strings): string[] {
  const { dropped, profileNotices = [] } = copy;
  const others = profileNotices.filter(({ fieldId }) => !dropped.some((option) => option.fieldId === fieldId));
  const answers = [...dropped, ...others].map((one) =>
    [one.groupLabel, one.fieldLabel, "optionLabel" in one && one.optionLabel].filter(Boolean).join(" · "),
  );
  return cloth ? [...answers, cloth.title || t.clothModeOwn] : answers;
}

/** Says why a garment was not saved. */
export function failureMessages(
  outcome: Exclude<AmendOutcome, { readonly kind: "saved" | "blocked" }>,
  tierChanged: boolean,
  t: Strings,
): AmendMessages {
  const { kind } = outcome;
  if (kind === "would_drop") return { error: tierChanged ? t.orderWouldDropOnRetier : t.orderWouldDropLines };
  if (kind === "cloth_blocked") return { clothRefusals: outcome.issues, notice: t.orderBlockedAnnounce };
  if (kind === "rolled_back") return { error: t.designGiveRolledBack };
  log.error("orders", "a garment cloth change needs attention", { executionId: outcome.executionId });
  return { error: t.designGiveNeedsAttention };
}
