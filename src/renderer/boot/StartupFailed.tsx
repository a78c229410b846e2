import { useRef, useState } from "react";
import { isSoundCopy } from "#bridge/backup.ts";
import { invoke, log, tryInvoke } from "#bridge/page/client.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import type { StartupFailure } from "#ui/db/open/startup-failure.ts";
import { useSnapshots } from "#ui/hooks/useSnapshots.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";
import { formatByteSize } from "#ui/utils/amounts.ts";
import { instantOnThisComputer } from "#ui/utils/brand-dates.ts";

const WORDS = {
  newer: { body: "startupFailedNewerBody", next: "startupFailedNewerNext" },
  full: { body: "startupFailedFullBody", next: "startupFailedFullNext" },
  noRoom: { body: "startupFailedNoRoomBody", next: "startupFailedNoRoomNext" },
  schema: { body: "startupFailedSchemaBody", next: "startupFailedSchemaNext" },
  stalled: { body: "startupFailedStalledBody", next: "startupFailedStalledNext" },
  unreadable: { body: "startupFailedUnreadableBody", next: "startupFailedUnreadableNext" },
  other: { body: "startupFailedGenericBody", next: "startupFailedGenericNext" },
} as const satisfies Record<StartupFailure["kind"], Record<"body" | "next", StringKey>>;

/** Shown when start-up fails: what happened, what to do, and the details that support will ask for. */
export function StartupFailed({ failure }: { readonly failure: StartupFailure }) {
  const { kind, code, collection, message, missingBytes = 0 } = failure;
  const reference = collection ? `${code} \u00B7 ${collection}` : code;
  const t = useStrings();
  const details = useRef<HTMLPreElement>(null);
  const [isCopied, setIsCopied] = useState(false);

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(`${reference}\n\n${message}`);
      setIsCopied(true);
    } catch {
      // Opens and selects the details, so that the user can copy them by hand.
      details.current?.closest("details")?.setAttribute("open", "");
      if (details.current) getSelection()?.selectAllChildren(details.current);
    }
  };
  const openLogs = async () => {
    const answer = await tryInvoke("app:open-logs");
    if (!answer.ok) log.warn("boot", "log folder could not be opened", { code: answer.error.code });
  };

  return (
    <main className="flex min-h-svh items-center justify-center p-screen">
      <Card className="w-full max-w-lg">
        <CardHeader>
          <CardTitle render={<h1 />}>{t.startupFailedTitle}</CardTitle>
        </CardHeader>
        <CardContent className="grid gap-group">
          <Alert variant="destructive">{t[WORDS[kind].body]}</Alert>
          <p>{fill(t[WORDS[kind].next], { size: formatByteSize(missingBytes) })}</p>
          {kind === "unreadable" && <NewestCopy />}
          <div className="grid justify-items-start gap-tight">
            <span className="text-xs text-muted-foreground">{t.startupFailedCodeLabel}</span>
            <code dir="ltr" className="rounded-chip bg-muted px-near py-tight font-code text-sm">
              {reference}
            </code>
          </div>
          <div className="flex flex-wrap gap-near">
            {["full", "noRoom", "unreadable"].includes(kind) && (
              <Button onClick={() => location.reload()}>{t.tryAgain}</Button>
            )}
            <Button variant="outline" onClick={() => void copy()}>
              {isCopied ? t.startupFailedCopied : t.startupFailedCopy}
            </Button>
            <Button variant="outline" onClick={() => void openLogs()}>
              {t.startupFailedOpenLogs}
            </Button>
          </div>
          <details>
            <summary className="text-sm text-muted-foreground">{t.startupFailedDetails}</summary>
            <pre
              ref={details}
              dir="ltr"
              className="mt-near max-h-48 overflow-auto rounded-control bg-muted p-near font-code text-xs whitespace-pre-wrap"
            >
              {message}
            </pre>
          </details>
        </CardContent>
      </Card>
    </main>
  );
}

/** Anybody may restore it: nobody can sign in, and it shows nothing before somebody has. */
function NewestCopy() {
  const t = useStrings();
  const { isBusy, error, run } = useWrite("boot");
  const copy = useSnapshots().find(isSoundCopy);
  if (!copy) return null;
  const restore = () => invoke("backup:restore-snapshot", { id: copy.id, replacesDamage: true });
  return (
    <div className="grid justify-items-start gap-near">
      <p>{fill(t.startupFailedCopyFound, { time: instantOnThisComputer(copy.createdAt) })}</p>
      <ErrorRegion error={error} />
      <Button
        variant="outline"
        disabled={isBusy}
        onClick={() => void run("the newest snapshot could not be restored", restore)}
      >
        {t.snapshotRestore}
      </Button>
    </div>
  );
}
