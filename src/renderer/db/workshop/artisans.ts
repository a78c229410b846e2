import { canAccessStore } from "#shared/business/access/capability-checks.ts";
import { usesHandRateCard, worksBrandWide } from "#shared/business/pay/artisan-pay.ts";
import {
  faultFixTerms,
  type OneOffTerms,
  type RateCardContext,
  resolveSpellPayTerms,
  type SpellPayTerms,
  trialChangeTerms,
} from "#shared/business/pay/pay-terms.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { type DesignerRole, isDesignerRole } from "#shared/constants/roles.ts";
import { notOnTill, type Acting } from "#ui/db/acting.ts";
import { readHandRateCard } from "#ui/db/pay/hand-rate-card.ts";
import { findUserById } from "#ui/db/readers.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type Artisan = User & { readonly role: DesignerRole };

export type AssignmentKind = "ordinary" | "trial_change" | "fix" | "redo";

export async function requireArtisan(
  database: TillDatabase,
  designerId: string,
  { storeId, brandId }: Acting,
): Promise<Artisan> {
  const person = await findUserById(database, designerId);
  if (!person || person.deletedAt) throw notOnTill("That artisan", "users", designerId);
  const { role } = person;
  if (!isDesignerRole(role)) refuse("designerId", "not_a_designer", "That person is not an artisan.");
  if (!person.active) {
    refuse(
      "designerId",
      "inactive_designer",
      "That artisan’s account is closed, so work given to them could never be finished.",
    );
  }
  if (!worksBrandWide(person.workScope, role) && !canAccessStore(person, storeId, brandId)) {
    refuse(
      "designerId",
      "not_at_this_store",
      "That artisan does not work at this branch. Add them to it in the dashboard first.",
    );
  }
  return { ...person, role };
}

/**
 * Returns the terms of the spell that an assignment opens. The preview and the write both call this, so they cannot differ.
 */
export async function resolveTerms(
  database: TillDatabase,
  {
    kind,
    artisan,
    garment,
  }: { readonly kind: AssignmentKind; readonly artisan: Artisan; readonly garment: OrderDetail },
  context: Acting,
  oneOff: OneOffTerms | undefined,
): Promise<SpellPayTerms> {
  if (kind === "fix") return faultFixTerms(artisan, context.currencyCode);
  if (kind === "trial_change") return trialChangeTerms(artisan, context.currencyCode);
  const [brand, payContext] = await Promise.all([
    database.brands.get(context.brandId),
    payContextFor(database, artisan, garment, context),
  ]);
  return resolveSpellPayTerms(artisan, brand?.handDesignerCommissionRate, oneOff, payContext);
}

const payContextFor = async (
  database: TillDatabase,
  artisan: Artisan,
  garment: OrderDetail,
  { brandId }: Acting,
): Promise<RateCardContext | undefined> =>
  usesHandRateCard(artisan) ? { garment, card: await readHandRateCard(database, brandId, garment.storeId) } : undefined;
