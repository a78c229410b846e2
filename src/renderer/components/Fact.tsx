/*
 * Shows one labelled value in a small card, with an optional note under it; the destructive tone
 * recolours both the card's border and the value.
 */
import type { ReactNode } from "react";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { cn } from "#ui/components/cn.ts";

interface FactProps {
  readonly label: string;
  readonly value: ReactNode;
  readonly tone?: "destructive" | undefined;
  /**
   * Takes the destructive colour whatever `tone` is, so it reads as a warning even on a neutral
   * card.
   */
  readonly note?: ReactNode;
}

export function Fact({ label, value, tone, note }: FactProps) {
  const isBad = tone === "destructive";
  return (
    <Card size="sm" className={cn(isBad && "border-destructive-border")}>
      <CardContent>
        <p className="text-xs text-muted-foreground">{label}</p>
        <p className={cn("text-xl font-title", isBad && "text-destructive")}>{value}</p>
        {note && <p className="mt-tight text-xs text-destructive">{note}</p>}
      </CardContent>
    </Card>
  );
}
