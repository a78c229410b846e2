import { expect, test } from "vitest";
import { resolvePricingTier, resolveProfilePrompt } from "#shared/business/workshop/business-line-workflow.ts";

test("rush prices apply unless the line has them switched off", () => {
  expect(resolvePricingTier(undefined, "mens", "rush")).toBe("rush");
  expect(resolvePricingTier({ mens: { requiresDesignerStep: true, supportsRushPricing: false } }, "mens", "rush")).toBe(
    "normal",
  );
  expect(resolvePricingTier(undefined, "mens", undefined)).toBe("normal");
});

test("the prompt for saved measurements comes from the store, else the brand, else the line's default", () => {
  const workflow = { mens: { requiresDesignerStep: true, profilePrompt: "auto_open" } } as const;
  expect(resolveProfilePrompt(workflow, { mens: "off" }, "mens")).toBe("off");
  expect(resolveProfilePrompt(workflow, { womens: "off" }, "mens")).toBe("auto_open");
  expect(resolveProfilePrompt(workflow, undefined, "womens")).toBe("announce");
  expect(resolveProfilePrompt(undefined, undefined, "retail")).toBe("off");
});
