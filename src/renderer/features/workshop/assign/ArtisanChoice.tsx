import Check from "lucide-react/icons/check";
import type { RosterEntry } from "#shared/business/workshop/roster.ts";
import { isDesignerRole } from "#shared/constants/roles.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { designerRoleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ArtisanChoiceProps {
  readonly entry: RosterEntry;
  readonly isChosen: boolean;
  readonly disabled: boolean;
  readonly tag?: string | undefined;
  readonly onPick: (artisanId: string) => void;
}

export function ArtisanChoice({ entry: { user, holdingNow }, isChosen, tag, onPick, ...button }: ArtisanChoiceProps) {
  const t = useStrings();
  return (
    <Button
      variant="outline"
      aria-pressed={isChosen}
      className="h-auto min-h-11 min-w-0 justify-between px-field py-tight text-start whitespace-normal after:hidden"
      onClick={() => onPick(user.id)}
      {...button}
    >
      <span className="grid min-w-0">
        <bdi className="name-fit">{user.name}</bdi>
        <span className="text-xs font-text text-muted-foreground">
          {isDesignerRole(user.role) && `${designerRoleLabel(user.role, t)} · `}
          {t.designHoldingNow} <Latin>{formatNumber(holdingNow)}</Latin>
        </span>
        {tag && <span className="text-xs text-info">{tag}</span>}
      </span>
      <Check className={isChosen ? undefined : "invisible"} />
    </Button>
  );
}
