import { requiresDesignerStep, supportsRushPricing } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { BusinessLineChips } from "#ui/components/BusinessLineChips.tsx";
import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

const artisanLinesOf = (brand: Brand | undefined): readonly BusinessLine[] =>
  brand?.enabledBusinessLines.filter((line) => requiresDesignerStep(brand.businessLineWorkflow, line)) ?? [];

/** Whether any work that goes to an artisan can be rush work. If not, the lists say nothing of tiers. */
export const isRushPossible = (brand: Brand | undefined): boolean =>
  artisanLinesOf(brand).some((line) => supportsRushPricing(brand?.businessLineWorkflow, line));

interface Choice {
  readonly businessLines: readonly BusinessLine[];
  readonly tiers: readonly PricingTier[];
}

interface LineAndTierChipsProps {
  readonly brand: Brand | undefined;
  readonly chosen: Choice;
  readonly onChange: (change: Partial<Choice>) => void;
}

/** Each group is shown only where the brand's work with artisans leaves something to choose. */
export function LineAndTierChips({ brand, chosen, onChange }: LineAndTierChipsProps) {
  const t = useStrings();
  const lines = artisanLinesOf(brand);
  return (
    <>
      <BusinessLineChips
        lines={lines}
        value={chosen.businessLines}
        onChange={(businessLines) => onChange({ businessLines })}
      />
      {isRushPossible(brand) && (
        <ChipGroup
          label={t.garmentsColumnTier}
          all={TIERS}
          labelOf={tierLabel}
          value={chosen.tiers}
          onChange={(tiers) => onChange({ tiers })}
        />
      )}
    </>
  );
}

const TIERS = ["normal", "rush"] as const;
const tierLabel = (tier: PricingTier, t: Strings) => (tier === "rush" ? t.orderTierRush : t.orderTierNormal);
