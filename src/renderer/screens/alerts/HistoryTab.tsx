/*
 * Shows the history of handled or archived alerts for one person. `useAlertHistory` supplies a
 * state, and each status but "ready" returns early with its own placeholder, so the list below can
 * rely on a loaded history. Each row then gets the reader's fields spread into its props.
 */
import {
  AlertItem,
  type AlertReader,
  AlertsEmpty,
  AlertsFailed,
  AlertsLoading,
  AlertsOffline,
  AlertsTruncated,
  AlertText,
} from "#ui/features/alerts/AlertParts.tsx";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { alertAction, alertSentence, alertTime } from "#ui/features/alerts/wording.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { type HistoryView, useAlertHistory } from "#ui/screens/alerts/useAlertHistory.ts";
import { fill } from "#ui/strings/fill.ts";

export function HistoryTab({ view, reader }: { readonly view: HistoryView; readonly reader: AlertReader }) {
  const { t } = reader.context;
  const { state, retry } = useAlertHistory(reader.userId, view);
  if (state.status === "offline") return <AlertsOffline />;
  if (state.status === "failed") return <AlertsFailed text={t.tlAlHistoryFailed} onRetry={retry} />;
  // Catches every remaining status, which also narrows the type so that `state.history` can be
  // read.
  if (state.status !== "ready") return <AlertsLoading rows={4} />;

  const { items, truncated } = state.history;
  if (items.length === 0) {
    return <AlertsEmpty text={view === "handled" ? t.tlAlHistoryEmptyHandled : t.tlAlHistoryEmptyArchived} />;
  }
  return (
    <>
      <ul className="divide-y">
        {items.map((alert) => (
          <HistoryRow key={alert.id} alert={alert} {...reader} />
        ))}
      </ul>
      {truncated && <AlertsTruncated />}
    </>
  );
}

function HistoryRow({ alert, context, deviceId, userId }: AlertReader & { readonly alert: TillAlert }) {
  const { t } = context;
  // Not every alert has an action; without one the row has no link. The link's `aria-label` adds
  // the alert's title, because the visible label alone may be the same on several rows.
  const link = alertAction(alert, deviceId, t);
  // The time of handling shows only for an alert that was resolved without being reviewed.
  return (
    <AlertItem alert={alert}>
      <AlertText alert={alert} context={context} userId={userId}>
        {!alert.reviewedAt && alert.resolvedAt && (
          <span>{fill(t.tlAlHandledAt, { date: alertTime(alert.resolvedAt, context) })}</span>
        )}
      </AlertText>
      {link && (
        <ButtonLink
          to={link.href}
          variant="outline"
          size="sm"
          className="self-center"
          aria-label={`${link.label} ${alertSentence(alert, context).title}`}
        >
          {link.label}
        </ButtonLink>
      )}
    </AlertItem>
  );
}
