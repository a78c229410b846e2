import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface StandingProps {
  readonly standing: CustomerStanding | undefined;
}

const TIER_LABELS = {
  new: "customerTierNew",
  tier1: "customerTier1",
  tier2: "customerTier2",
  tier3: "customerTier3",
  tier4: "customerTier4",
  tier5: "customerTier5",
} as const;

export function CustomerStandingBadges({ standing }: StandingProps) {
  const t = useStrings();
  if (!standing) return null;
  return (
    <>
      <Badge variant="secondary">{t[TIER_LABELS[standing.tier]]}</Badge>
      {standing.owes && <Badge variant="warning">{t.customerHasDues}</Badge>}
    </>
  );
}

export function CustomerStandingCaption({ standing }: StandingProps) {
  const t = useStrings();
  return standing && <p className="text-2xs text-muted-foreground">{t.customerStandingBranchOnly}</p>;
}
