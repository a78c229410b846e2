import { type Actor, type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { DAY, HOUR } from "#dev/shop/calendar.ts";
import type { LineDescription } from "#dev/shop/description.ts";
import { roundTo } from "#dev/shop/order-form.ts";
import type { Staff } from "#dev/shop/staff.ts";
import { calculateLineTotal, garmentContributionOf } from "#shared/business/orders/order-figures.ts";
import { pieceRateLinesTotal } from "#shared/business/pay/artisan-pay.ts";
import { type HandRateCard, pieceRateBreakdownFor } from "#shared/business/pay/hand-rate-card.ts";
import {
  calculateSpellEarning,
  resolveSpellPayTerms,
  type SpellPayTerms,
  trialChangeTerms,
} from "#shared/business/pay/pay-terms.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { isCuttingRole, isDesignerRole } from "#shared/constants/roles.ts";
import { money } from "#shared/utils/money.ts";

type Garment = Draft<"order_details">;
type Artisan = Draft<"users">;

interface Job {
  readonly garment: Garment;
  readonly line: LineDescription;
  readonly takenAt: number;
  readonly promisedAt: number;
  readonly cashier: Actor;
}

export type Workshop = ReturnType<typeof openWorkshop>;

/** Moves each garment through the workshop up to the present. */
export function openWorkshop(shop: ShopBuilder, staff: Staff) {
  const { random, calendar, description, documents, currencyCode } = shop;
  const card: HandRateCard = {
    workFieldIds: documents.attribute_fields.filter(({ karigarWork }) => karigarWork).map(({ id }) => id),
    options: documents.attribute_options,
    storeRates: [],
  };

  return {
    /** When the garment was ready for the customer; `undefined` while it is still being worked on. */
    finish(job: Job): number | undefined {
      const { garment, cashier } = job;
      const finishedAt = job.line.workflow?.requiresDesignerStep ? sew(job) : press(job);
      if (finishedAt === undefined) return undefined;
      const readyAt = calendar.whenOpen(finishedAt + random.between(0.2, 3) * HOUR);
      const isReady = shop.change(garment, readyAt, cashier, { status: "ready_for_delivery", readyAt: iso(readyAt) });
      return isReady ? readyAt : undefined;
    },
  };

  /** Work without an artisan, whose end nobody records. */
  function press({ takenAt, promisedAt }: Job): number {
    return takenAt + random.between(0.4, 0.9) * (promisedAt - takenAt);
  }

  function sew(job: Job): number | undefined {
    const { line, takenAt, promisedAt } = job;
    let at = takenAt;
    if (line.workflow?.requiresCuttingStep) {
      const begun = calendar.whenOpen(at + random.between(2, 24) * HOUR);
      at = calendar.whenOpen(begun + random.between(1, 4) * HOUR);
      if (!hold(job, random.pick(staff.cutters), begun, at)) return undefined;
    }
    const artisan = artisanFor(job);
    const begun = calendar.whenOpen(at + random.between(1, 20) * HOUR);
    if (artisan.role === "digital_designer" && !line.workflow?.requiresCuttingStep) sendToPool(job);
    // One in ten is late.
    const slack = random.chance(0.1) ? random.between(-4, 0) : random.between(0.3, 2);
    const done = calendar.whenOpen(Math.max(begun + 3 * HOUR, promisedAt - slack * DAY));
    if (!hold(job, artisan, begun, done)) return undefined;
    return job.garment.trialDate === undefined ? done : tryOn(job, artisan, done);
  }

  function sendToPool({ garment, cashier, takenAt }: Job): void {
    const sentAt = takenAt + HOUR / 4;
    shop.change(garment, sentAt, cashier, { readyForDesignAt: iso(sentAt) });
  }

  function artisanFor({ line, garment }: Job): Artisan {
    const isDigital = line.form.some(({ fields }) => fields.some((field) => "lane" in field));
    if (isDigital && staff.designers.length > 0) return random.pick(staff.designers);
    const fromCard = staff.artisans.filter(({ compensationModel }) => compensationModel === "fixed");
    const others = staff.artisans.filter((artisan) => !fromCard.includes(artisan));
    const hasHandWork = pieceRateLinesTotal(pieceRateBreakdownFor(garment, card, {})) > 0;
    return random.pick(hasHandWork && fromCard.length > 0 ? fromCard : others);
  }

  function tryOn(job: Job, artisan: Artisan, sewnAt: number): number | undefined {
    const { garment, cashier } = job;
    const agreed = Date.parse(garment.trialDate ?? "") + 12 * HOUR;
    const at = calendar.whenOpen(Math.max(sewnAt + HOUR, agreed));
    const outcome = random.weighted(["fits", "done_here", "changes"] as const, (one) => (one === "fits" ? 6 : 1));
    const trial: TrialEntry = {
      id: random.id(at),
      at: iso(at),
      byId: cashier.id,
      byName: cashier.name,
      outcome,
      ...(outcome !== "fits" && { note: description.words.trialChange }),
    };
    if (!shop.change(garment, at, cashier, { trials: [trial] })) return undefined;
    if (outcome !== "changes") return at;
    const changedAt = calendar.whenOpen(at + random.between(4, 30) * HOUR);
    return hold(job, artisan, at, changedAt, true) ? changedAt : undefined;
  }

  /** Records an artisan taking the garment and returning it finished, for whichever of these is in the past. */
  function hold(job: Job, artisan: Artisan, from: number, to: number, isTrialChange = false): boolean {
    const { garment, cashier } = job;
    const { id: designerId, name: designerName, role: designerRole } = artisan;
    if (!isDesignerRole(designerRole)) throw new Error(`${designerName} is no artisan.`);
    const holder = { designerId, designerName, designerRole, assignedAt: iso(from) };
    if (!shop.change(garment, from, cashier, { ...holder, status: "with_designer" })) return false;

    const spell = shop.add("designer_assignments", from, cashier, {
      ...holder,
      // Nobody is paid for what a customer wants changed at a trial.
      ...(isTrialChange ? trialChangeTerms(artisan, currencyCode) : termsFor(artisan, garment)),
      storeId: garment.storeId,
      clientDesignerAssignmentId: random.id(from),
      orderDetailId: garment.id,
      orderId: garment.orderId,
      outcome: "in_progress",
    });
    const earning = calculateSpellEarning(spell, garment);
    const isDone = shop.change(spell, to, cashier, {
      outcome: "completed",
      endedAt: iso(to),
      ...(earning.kind === "earned" && { commissionAmount: earning.amount }),
    });
    if (!isDone) return false;
    const isCut = isCuttingRole(designerRole);
    return shop.change(garment, to, cashier, { status: "returned_from_designer", ...(isCut && { cutAt: iso(to) }) });
  }

  function termsFor(artisan: Artisan, garment: Garment): SpellPayTerms {
    const asked = 0.4 * calculateLineTotal(garmentContributionOf(garment));
    const agreedAmount = money(roundTo(asked, description.roundSum * shop.minorUnits), currencyCode);
    const brandRate = documents.brands[0]?.handDesignerCommissionRate;
    return resolveSpellPayTerms(artisan, brandRate, { agreedAmount }, { garment, card });
  }
}
