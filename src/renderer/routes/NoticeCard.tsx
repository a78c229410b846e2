import type { ReactNode } from "react";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";

/** Shown instead of a screen that failed or that the user may not open. */
export function NoticeCard({
  title,
  notice,
  code,
  isPage = false,
  heading: Heading = "h1",
  children,
}: {
  readonly title: string;
  readonly notice: ReactNode;
  /** A technical code to quote to support. */
  readonly code: string;
  /** Fills the window, without the shell around it. */
  readonly isPage?: boolean;
  readonly heading?: "h1" | "h2";
  readonly children?: ReactNode;
}) {
  const Region = isPage ? "main" : "div";
  return (
    <Region className={`flex items-center justify-center p-screen ${isPage ? "min-h-svh" : "min-h-full"}`}>
      <Card className="w-full max-w-lg">
        <CardHeader>
          <CardTitle render={<Heading />}>{title}</CardTitle>
        </CardHeader>
        <CardContent className="grid justify-items-start gap-group">
          {notice}
          <code dir="ltr" className="font-mono text-xs text-muted-foreground">
            {code}
          </code>
          {children}
        </CardContent>
      </Card>
    </Region>
  );
}
