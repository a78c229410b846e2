/*
 * Frames one titled section of an order as a card, with an optional action beside the heading; the
 * title also names the region for screen readers, so it should make sense alone.
 */
import type { ReactNode } from "react";
import { Card, CardContent } from "#ui/components/Card.tsx";

interface SummaryCardProps {
  readonly title: string;
  readonly action?: ReactNode;
  readonly children: ReactNode;
}

export const SummaryCard = ({ title, action, children }: SummaryCardProps) => (
  <Card role="region" aria-label={title} className="pt-field">
    <CardContent className="grid grid-cols-1 gap-near">
      <div className="flex min-h-control items-center justify-between gap-field">
        <h2 className="text-lg font-title">{title}</h2>
        {action}
      </div>
      {children}
    </CardContent>
  </Card>
);
