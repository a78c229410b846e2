/*
 * Checks what an account falls back on when its pay model or work scope is missing, and that a
 * stored value wins over the role.
 */
import { expect, test } from "vitest";
import { resolveCompensationModel, usesHandRateCard, worksBrandWide } from "#shared/business/pay/artisan-pay.ts";

test("an account without a pay model or work scope gets those of its role", () => {
  expect(resolveCompensationModel(undefined, "hand_designer")).toBe("commission");
  expect(resolveCompensationModel(undefined, "master")).toBe("salary");
  expect(resolveCompensationModel("agreed", "master")).toBe("agreed");
  expect(worksBrandWide(undefined, "digital_designer")).toBe(true);
  expect(worksBrandWide("stores", "digital_designer")).toBe(false);
  expect(worksBrandWide("brand", "master")).toBe(true);
  // The model has to be given here, since this role alone would imply `commission`, which does not
  // use the card.
  expect(usesHandRateCard({ role: "hand_designer", compensationModel: "fixed" })).toBe(true);
  expect(usesHandRateCard({ role: "digital_designer", compensationModel: "fixed" })).toBe(false);
});
