/*
 * Draws the two kinds of row in the panel: an alert with its actions, and a colleague who has
 * alerts waiting. Neither row changes data itself; a press calls back to the panel, which runs the
 * action or passes the request up. Both begin with the same dot column, which takes its space even
 * when no dot is shown.
 */
import Archive from "lucide-react/icons/archive";
import ArrowLeftRight from "lucide-react/icons/arrow-left-right";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { AlertItem, type AlertReader, AlertText } from "#ui/features/alerts/AlertParts.tsx";
import type { TillAlert, TillAlertWaiting } from "#ui/features/alerts/till-alert.ts";
import { alertAction, alertSentence } from "#ui/features/alerts/wording.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface AlertRowProps extends AlertReader {
  readonly alert: TillAlert;
  /**
   * True while an action on this alert is running. It disables review and archive but not the
   * link.
   */
  readonly isBusy: boolean;
  readonly onFollow: (href: string) => void;
  readonly onAct: (action: "review" | "archive") => void;
}

/**
 * The alert's fields decide which buttons appear. Kind `to_review` with `canReview` true and no
 * `reviewedAt` gives both review and archive; once `reviewedAt` is set both disappear, and only
 * the link remains, if the alert has one.
 */
export function AlertRow({ alert, context, deviceId, userId, isBusy, onFollow, onAct }: AlertRowProps) {
  const { t } = context;
  const link = alertAction(alert, deviceId, t);
  const isOpen = !alert.reviewedAt;
  // Repeated in the `aria-label` of each button, because the same short label on every row would
  // not tell a screen reader user which alert it acts on.
  const { title } = alertSentence(alert, context);
  // Shared by review and archive. `focusableWhenDisabled` lets the pressed button keep keyboard
  // focus while the request runs, and `as const` keeps `size` a literal type that the button
  // accepts.
  const action = { size: "sm", disabled: isBusy, focusableWhenDisabled: true } as const;
  return (
    <AlertItem alert={alert}>
      <Dot label={alert.readAt ? undefined : t.alUnread} className="mt-near bg-primary" />
      <div className="flex min-w-0 flex-1 flex-col gap-near @2xl:flex-row @2xl:items-center @2xl:gap-group">
        <AlertText alert={alert} context={context} userId={userId} isUnread={!alert.readAt} />
        {(isOpen || link) && (
          <div className="flex flex-wrap gap-near">
            {link && (
              <Button
                variant="outline"
                size="sm"
                aria-label={`${link.label} ${title}`}
                onClick={() => onFollow(link.href)}
              >
                {link.label}
              </Button>
            )}
            {isOpen && alert.kind === "to_review" && alert.canReview && (
              <Button
                variant="outline"
                {...action}
                aria-label={`${t.alMarkReviewed} ${title}`}
                onClick={() => onAct("review")}
              >
                {t.alMarkReviewed}
              </Button>
            )}
            {isOpen && (
              <Button
                variant="ghost"
                {...action}
                aria-label={`${t.alArchive} ${title}`}
                onClick={() => onAct("archive")}
              >
                <Archive />
                {t.alArchive}
              </Button>
            )}
          </div>
        )}
      </div>
    </AlertItem>
  );
}

interface WaitingRowProps {
  readonly person: TillAlertWaiting;
  readonly onSwitch: (userId: string) => void;
}

/**
 * The dot marks a person with critical alerts, while the count shows in either case. `bdi`
 * isolates the name, so that one written in another direction does not reorder the text around it.
 */
export function WaitingRow({ person: { userId, name, count, critical }, onSwitch }: WaitingRowProps) {
  const t = useStrings();
  return (
    <li className="flex items-center gap-near px-field py-near">
      <Dot label={critical ? t.tlAlWaitingCritical : undefined} className="bg-destructive" />
      <div className="min-w-0 flex-1">
        <bdi className="name-fit font-label">{name}</bdi>
        <p className="text-xs text-muted-foreground">{fill(t.tlAlWaitingCount, { n: count })}</p>
      </div>
      <Button variant="outline" size="sm" className="max-w-3/5" onClick={() => onSwitch(userId)}>
        <ArrowLeftRight />
        <span className="truncate">{fill(t.tlAlSwitchTo, { name })}</span>
      </Button>
    </li>
  );
}

/** Without a label it only keeps its space, so that the rows stay aligned. */
const Dot = ({ label, className }: { readonly label: string | undefined; readonly className: string }) =>
  label ? (
    <span role="img" aria-label={label} className={cn("size-2 shrink-0 rounded-full", className)} />
  ) : (
    <span className="size-2 shrink-0" />
  );
