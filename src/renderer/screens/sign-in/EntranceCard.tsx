import type { ReactNode } from "react";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { ProductMark } from "#ui/screens/shell/ProductMark.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** The layout of the pages before the shell: pairing, sign-in, password and store choice. */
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
    <main className={PAGE}>
      <div className="mt-auto flex min-h-88 w-full max-w-104 shrink-0 flex-col gap-group">
        <p className="flex items-center justify-center gap-field text-lg font-title">
          <ProductMark className="text-primary" />
          {t.appName}
        </p>
        <Card>
          <CardHeader>
            <CardTitle render={<h1 />} className="text-xl">
              {title}
            </CardTitle>
            {detail && <p className="text-muted-foreground">{detail}</p>}
          </CardHeader>
          <CardContent className="grid gap-group">{children}</CardContent>
        </Card>
      </div>
    </main>
  );
}

/**
 * The card is anchored at its bottom and grows upwards, so that an error above the fields does not move them. The
 * anchor gives way only in a low window. A minimum height makes shorter cards start where the sign-in form does.
 */
const PAGE = [
  "flex h-svh flex-col items-center overflow-y-auto px-screen pt-screen",
  "after:min-h-6 after:shrink-999 after:basis-[calc(50svh-13rem)]",
].join(" ");
