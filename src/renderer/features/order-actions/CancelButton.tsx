import CircleX from "lucide-react/icons/circle-x";
import { useId } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import type { CancelOffer } from "#ui/features/order-actions/offers.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CancelButtonProps {
  readonly offer: CancelOffer | undefined;
  readonly label: string;
  /** On a garment's own button. A screen reader says it after the label. */
  readonly garmentNumber?: string;
  readonly onClick: () => void;
  readonly className?: string;
}

/** Belongs in a row that wraps, or in a grid: the reason for a refusal takes a line of its own. */
export function CancelButton({ offer, label, garmentNumber, onClick, className }: CancelButtonProps) {
  const t = useStrings();
  const noteId = useId();
  if (!offer) return null;
  const { refusal } = offer;
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        className={cn("text-destructive", className)}
        disabled={refusal !== undefined}
        aria-label={garmentNumber && `${label} ${garmentNumber}`}
        aria-describedby={refusal && noteId}
        onClick={() => onClick()}
      >
        <CircleX />
        {label}
      </Button>
      {refusal && (
        <p id={noteId} className="col-span-full basis-full text-xs text-muted-foreground">
          {t[refusal]}
        </p>
      )}
    </>
  );
}
