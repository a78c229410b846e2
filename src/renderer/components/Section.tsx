/*
 * A card with a heading and an introduction on top. Whatever is not `children` goes to
 * `SectionHeading`, so its props are this component's too.
 */
import type { ComponentProps, ReactNode } from "react";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";

export const Section = ({
  children,
  ...heading
}: ComponentProps<typeof SectionHeading> & { readonly children: ReactNode }) => (
  <Card>
    <CardContent className="grid grid-cols-1 gap-group">
      <SectionHeading {...heading} />
      {children}
    </CardContent>
  </Card>
);
