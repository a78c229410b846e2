import { log } from "#bridge/page/client.ts";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import { resolveCompensationModel, usesHandRateCard } from "#shared/business/pay/artisan-pay.ts";
import { resolveStandingPayTerms, type StandingPayTerms } from "#shared/business/pay/pay-terms.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { handRateCard$ } from "#ui/db/pay/hand-rate-card.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { previewAssignment } from "#ui/db/workshop/previews.ts";
import type { AssignTarget } from "#ui/features/workshop/assign/offer.ts";
import {
  oneOffTermsFor,
  type PayForm,
  type PayMode,
  type PreviewAnswer,
} from "#ui/features/workshop/assign/pay-form.ts";
import { useKeyedResult } from "#ui/features/workshop/assign/useKeyedResult.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";

export interface GarmentToPay {
  readonly id: string;
  readonly number: string;
  readonly quantity: number;
  readonly standing: StandingPayTerms;
}

export type PayTerms = ReturnType<typeof usePayTerms>;

/** What the chosen artisan would earn. Without a `form` the work is unpaid, and no one-off terms are sent. */
export function usePayTerms(
  { rows, recut }: AssignTarget,
  artisan: User | undefined,
  form: PayForm | undefined,
  context: Acting | undefined,
) {
  const { database } = useBoot();
  const brand = useBrand();
  const mode = artisan && payModeOf(artisan);
  const card = useStream(
    branchCard$,
    mode === "card" && context && { brandId: context.brandId, storeId: context.storeId },
  );
  const isKnown = artisan && context && (mode !== "card" || card);
  const garments: readonly GarmentToPay[] = isKnown
    ? rows.map(({ garment, order }) => ({
        id: garment.id,
        number: formatGarmentNumber({ order, garment }),
        quantity: garment.quantity,
        standing: resolveStandingPayTerms(artisan, brand?.handDesignerCommissionRate, card && { garment, card }),
      }))
    : [];

  const oneOffs = rows.map(
    ({ garment }) => form && mode && context && oneOffTermsFor(form, mode, garment.id, context.currencyCode),
  );
  async function preview(artisanId: string, by: Acting): Promise<{ artisanId: string; answer: PreviewAnswer }> {
    const asked = rows.map(({ garment }, at) =>
      previewAssignment(database, garment.id, artisanId, by, { oneOff: oneOffs[at], recut }),
    );
    try {
      return { artisanId, answer: await Promise.all(asked) };
    } catch (error) {
      log.warn("orders", "could not preview an assignment", { code: toAppError(error).code });
      return { artisanId, answer: "failed" };
    }
  }
  // With the standing terms, so that a rate that head office changes meanwhile is previewed again.
  const key = JSON.stringify([artisan?.id, oneOffs, garments]);
  const last = useKeyedResult(key, artisan && context && (() => preview(artisan.id, context)));
  const answer = artisan && last?.value.artisanId === artisan.id ? last.value.answer : undefined;
  const lines = answer === "failed" ? undefined : answer;
  return {
    mode,
    /** The artisan has all of it already, so that nothing about the pay can be agreed here. */
    isHeld: lines
      ? lines.every((line) => line.isHeld)
      : rows.every(({ garment }) => garment.status === "with_designer" && garment.designerId === artisan?.id),
    garments,
    oneOffs,
    /** The last preview for this artisan, perhaps of earlier terms. */
    lines,
    fresh: last?.isFresh ? answer : undefined,
  };
}

const payModeOf = (artisan: User): PayMode =>
  usesHandRateCard(artisan) ? "card" : resolveCompensationModel(artisan.compensationModel, artisan.role);

const branchCard$ = (database: TillDatabase, { brandId, storeId }: Branch) => handRateCard$(database, brandId, storeId);
