import { describe, expect, test } from "vitest";
import type { HandRateCard } from "#shared/business/pay/hand-rate-card.ts";
import {
  calculateSpellEarning,
  faultFixTerms,
  needsRateCapability,
  resolveSpellPayTerms,
  resolveStandingPayTerms,
  trialChangeTerms,
} from "#shared/business/pay/pay-terms.ts";
import { garment, rupees, stockCloth } from "#shared/business/testing/documents.ts";
import { COMPENSATION_MODELS, type CompensationModel } from "#shared/constants/roles.ts";

const on = (compensationModel: CompensationModel) => ({ role: "hand_designer", compensationModel }) as const;

test("a commission is the one-off rate, else the artisan's, the brand's or a half", () => {
  const own = { ...on("commission"), commissionRate: 0 };
  const oneOff = resolveSpellPayTerms(own, 0.3, { commissionRate: 0.45, pieceRate: rupees(9), note: "Heavy work" });
  expect(oneOff).toEqual({
    compensationModel: "commission",
    commissionRate: 0.45,
    rateIsOneOff: true,
    rateNote: "Heavy work",
  });
  const standing = [
    resolveSpellPayTerms(own, 0.3),
    resolveSpellPayTerms(on("commission"), 0.3),
    resolveSpellPayTerms({ role: "hand_designer" }, undefined),
  ];
  expect(standing.map(({ commissionRate }) => commissionRate)).toEqual([0, 0.3, 0.5]);
  expect([oneOff, ...standing].map(needsRateCapability)).toEqual([true, false, false, false]);
  expect(resolveSpellPayTerms({ role: "master" }, 0.3, { commissionRate: 0.45 })).toEqual({
    compensationModel: "salary",
  });
});

test.each([
  ["fixed", {}, "pieceRate", "required"],
  ["agreed", { note: "To be agreed" }, "agreedAmount", "required"],
  ["commission", { commissionRate: 45 }, "commissionRate", "range"],
] as const)("%s with %j is refused", (model, oneOff, field, constraint) => {
  expect(() => resolveSpellPayTerms(on(model), undefined, oneOff)).toThrow(
    expect.objectContaining({
      errors: [expect.objectContaining({ code: "VALIDATION_FAILED", params: { field, constraint } })],
    }),
  );
});

describe("the hand rate card", () => {
  const artisan = {
    ...on("fixed"),
    fixedRateAmount: rupees(700),
    handRateExceptions: [{ optionId: "collar", handPieceRate: rupees(0) }],
  };
  const card: HandRateCard = {
    workFieldIds: ["work"],
    options: ["collar", "cuffs", "lace", "lining"].map((id) => ({ id, handPieceRate: rupees(33) })),
    storeRates: ["collar", "cuffs"].map((optionId) => ({ optionId, storeId: "store", handPieceRate: rupees(100) })),
  };
  const picked = (fieldId: string, optionIds: readonly string[]) => ({
    fieldId,
    inputType: "SELECT" as const,
    ordinal: 0,
    selectedOptions: optionIds.map((optionId) => ({
      optionId,
      label: optionId,
      pricingType: "NONE" as const,
      quantity: optionId === "lace" ? 2.5 : 1,
    })),
  });
  const contextOf = (...optionIds: string[]) => {
    const fields = [picked("work", optionIds), picked("style", ["lining"])];
    const group = { groupId: "group", groupLabel: "Work", ordinal: 0, showOnCustomerReceipt: false, fields };
    return { card, garment: garment(1, 0, { appliedAttributes: [group] }) };
  };

  test("takes each figure from the artisan, the store or the brand, and keeps its lines beside a one-off", () => {
    const context = contextOf("collar", "cuffs", "lace", "new");
    const { pieceRate, pieceRateBreakdown } = resolveSpellPayTerms(artisan, undefined, {}, context);
    expect(pieceRate).toEqual(rupees(183));
    expect(pieceRateBreakdown?.map(({ source, amount }) => [source, amount?.amount])).toEqual([
      ["artisan", 0],
      ["branch", 100],
      ["brand", 83],
      [undefined, undefined],
    ]);
    expect(resolveSpellPayTerms(artisan, undefined, { pieceRate: rupees(250) }, context)).toEqual({
      compensationModel: "fixed",
      pieceRate: rupees(250),
      rateIsOneOff: true,
      pieceRateBreakdown,
    });
  });

  test("falls back on the flat rate, and pays lines beyond those that a spell can store", () => {
    expect(resolveStandingPayTerms(artisan, undefined, contextOf("collar")).pieceRate).toEqual(rupees(700));
    expect(resolveSpellPayTerms(artisan, undefined, {}, contextOf())).toEqual({
      compensationModel: "fixed",
      pieceRate: rupees(700),
      pieceRateBreakdown: [],
    });
    const many = resolveStandingPayTerms(artisan, undefined, contextOf(...Array.from({ length: 201 }, () => "cuffs")));
    expect([many.pieceRate?.amount, many.pieceRateBreakdown?.length, many.cardLines?.length]).toEqual([
      20_100, 200, 201,
    ]);
  });
});

describe("what a spell earns on two pieces of 1500, less 50", () => {
  const line = garment(1, 1500, { quantity: 2, discount: rupees(50), cloth: stockCloth(900, 4) });

  test.each([
    [{ commissionRate: 0.35 }, { kind: "earned", amount: rupees(1033) }],
    [{ commissionRate: 0.3333 }, { kind: "earned", amount: rupees(983) }],
    [
      { compensationModel: "fixed", pieceRate: rupees(400) },
      { kind: "earned", amount: rupees(800) },
    ],
    [
      { compensationModel: "agreed", agreedAmount: rupees(950) },
      { kind: "earned", amount: rupees(950) },
    ],
    [{ compensationModel: "fixed", commissionRate: 0.35 }, { kind: "unpriced" }],
    [{ compensationModel: "salary" }, { kind: "none" }],
  ] as const)("the terms %j give the expected earning", (terms, earning) => {
    expect(calculateSpellEarning({ ...terms, designerRole: "hand_designer" }, line)).toEqual(earning);
  });

  test("a fix or a trial's changes earn nothing, and need no right to set rates", () => {
    const unpaid = COMPENSATION_MODELS.flatMap((model) => [
      faultFixTerms(on(model), "PKR"),
      trialChangeTerms(on(model), "PKR"),
    ]);
    expect(
      new Set(unpaid.map((terms) => calculateSpellEarning({ ...terms, designerRole: "hand_designer" }, line).kind)),
    ).toEqual(new Set(["none"]));
    expect(unpaid.filter(needsRateCapability)).toEqual([]);
    expect(faultFixTerms(on("agreed"), "PKR")).toEqual({
      compensationModel: "agreed",
      agreedAmount: rupees(0),
      faultFix: true,
    });
  });
});
