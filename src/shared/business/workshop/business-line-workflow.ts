import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier, ProfilePromptMode } from "#shared/constants/catalogue.ts";

export type BusinessLineWorkflow = NonNullable<Brand["businessLineWorkflow"]>;

/** Whether the line sells workshop labour. */
export const isProductionLine = (line: BusinessLine): boolean => BUSINESS_LINES[line].production;

/** Whether the line's work normally needs an artisan, regardless of the brand's workflow. */
export const hasArtisanStep = (line: BusinessLine): boolean => BUSINESS_LINES[line].artisanStep;

/** A work ticket goes with the garment to its artisan. */
export const hasDesignerTicket = hasArtisanStep;

/** Without it, garments of the line are shelved directly. */
export const requiresDesignerStep = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): boolean =>
  workflow?.[line]?.requiresDesignerStep ?? false;

export const requiresCuttingStep = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): boolean =>
  workflow?.[line]?.requiresCuttingStep ?? false;

export const allowsFaultToAnotherArtisan = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): boolean =>
  workflow?.[line]?.faultToAnotherArtisan ?? false;

/** `undefined`: no limit. */
export const trialLimitFor = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): number | undefined =>
  workflow?.[line]?.maxTrials;

export const offersTrial = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): boolean =>
  workflow?.[line]?.offersTrial ?? false;

export const supportsRushPricing = (workflow: BusinessLineWorkflow | undefined, line: BusinessLine): boolean =>
  workflow?.[line]?.supportsRushPricing ?? true;

export const resolvePricingTier = (
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
  requested: PricingTier | undefined,
): PricingTier => (requested === "rush" && supportsRushPricing(workflow, line) ? "rush" : "normal");

/** How the order form offers saved measurements: the store's setting, else the brand's, else the line's default. */
export const resolveProfilePrompt = (
  workflow: BusinessLineWorkflow | undefined,
  storePrompt: { readonly [L in BusinessLine]?: ProfilePromptMode } | undefined,
  line: BusinessLine,
): ProfilePromptMode => storePrompt?.[line] ?? workflow?.[line]?.profilePrompt ?? defaultProfilePrompt(line);

/** Lines without an artisan take no measurements. */
const defaultProfilePrompt = (line: BusinessLine): ProfilePromptMode => (hasArtisanStep(line) ? "announce" : "off");
