import type { ErrorCode } from "#shared/errors.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { NoticeCard } from "#ui/routes/NoticeCard.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const DETAIL = {
  unavailable: "screenUnavailableDetail",
  full: "errorDiskFull",
  render: "screenFailedDetail",
} as const;

export function ScreenFailed({
  code,
  kind,
  inline,
  onRetry,
}: {
  readonly code: ErrorCode;
  /** "unavailable": the screen's chunk failed to load, and a retry would not help. */
  readonly kind: keyof typeof DETAIL;
  readonly inline: boolean;
  readonly onRetry: () => void;
}) {
  const t = useStrings();
  return (
    <NoticeCard
      title={t.screenFailedTitle}
      notice={<Alert variant="destructive">{t[DETAIL[kind]]}</Alert>}
      code={code}
      isPage={!inline}
      heading={inline ? "h2" : "h1"}
    >
      {kind !== "unavailable" && <Button onClick={onRetry}>{t.tryAgain}</Button>}
      {kind === "unavailable" && inline && <ButtonLink to="/">{t.goHome}</ButtonLink>}
      {/* Outside the shell there is no router. Loading the page afresh also asks for the failed chunk again. */}
      {kind === "unavailable" && !inline && <Button onClick={() => location.assign("/")}>{t.goHome}</Button>}
    </NoticeCard>
  );
}
