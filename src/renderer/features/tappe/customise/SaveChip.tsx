/*
 * Turns the state of saving into a short line for the cashier's screen. Ordinary states show a
 * sign and a word, while the two that need a decision show a problem with one button: a failed
 * save offers a retry, an outdated design a reload.
 */
import Check from "lucide-react/icons/check";
import CircleAlert from "lucide-react/icons/circle-alert";
import { Button } from "#ui/components/Button.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import type { SaveStatus } from "#ui/features/tappe/customise/design-saver.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { useStrings } from "#ui/strings/language.tsx";

const CHECK = <Check aria-hidden className="size-4 text-success" />;
/**
 * The texts are keys of the strings, looked up at render, so the table holds for every language.
 */
const LOOKS = {
  saving: { text: "tdSaving", sign: <Spinner aria-hidden /> },
  dirty: { text: "tdUnsaved", sign: <span className="m-1 size-2 rounded-full bg-warning" /> },
  saved: { text: "tdSavedState", sign: CHECK },
  upToDate: { text: "tdUpToDate", sign: CHECK },
} as const;

interface SaveChipProps {
  readonly status: SaveStatus;
  readonly onRetry: () => void;
  /** Opens the design again, as it is stored now. */
  readonly onReload: () => void;
}

/**
 * The outer element stays mounted while its content changes, which lets a screen reader announce
 * each new status.
 */
export function SaveChip(props: SaveChipProps) {
  return (
    <div role="status" className="flex min-w-40 shrink-0 items-center gap-near font-label">
      <Status {...props} />
    </div>
  );
}

function Status({ status, onRetry, onReload }: SaveChipProps) {
  const t = useStrings();
  if (status.kind === "error") {
    return <Problem text={tappeWriteErrorText(t, status.code)} action={t.tdRetry} onAction={onRetry} />;
  }
  if (status.kind === "outdated") return <Problem text={t.tdErrConflict} action={t.tdReload} onAction={onReload} />;
  // Both problem kinds have returned by now, so the remaining kind must have an entry in the
  // table.
  const { sign, text } = LOOKS[status.kind];
  return (
    <>
      {sign}
      {t[text]}
    </>
  );
}

interface ProblemProps {
  readonly text: string;
  readonly action: string;
  readonly onAction: () => void;
}

const Problem = ({ text, action, onAction }: ProblemProps) => (
  <>
    <CircleAlert aria-hidden className="size-4 text-destructive" />
    <span className="text-destructive">{text}</span>
    <Button variant="outline" size="sm" onClick={onAction}>
      {action}
    </Button>
  </>
);
