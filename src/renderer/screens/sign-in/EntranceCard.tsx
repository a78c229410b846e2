import type { ReactNode } from "react";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { ProductMark } from "#ui/screens/shell/ProductMark.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** A page before the working screens: one card, one thing to do. */
export function EntranceCard({
  title,
  detail,
  children,
}: {
  readonly title: string;
  readonly detail?: string | undefined;
  readonly children: ReactNode;
}) {
  const t = useStrings();
  return (
    // The card stands on a fixed line and grows upwards: an error above the boxes doesn't move them under the hand.
    <main className="flex min-h-svh flex-col items-center justify-end gap-group px-screen pt-screen pb-[20svh]">
      <p className="flex items-center gap-field text-lg font-title">
        <ProductMark className="text-primary" />
        {t.appName}
      </p>
      <Card className="w-full max-w-104">
        <CardHeader>
          <CardTitle render={<h1 />} className="text-xl">
            {title}
          </CardTitle>
          {detail && <p className="text-muted-foreground">{detail}</p>}
        </CardHeader>
        <CardContent className="grid gap-group">{children}</CardContent>
      </Card>
    </main>
  );
}
