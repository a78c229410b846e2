/*
 * Renders one person's alerts as an offline notice, a failure with a retry, a skeleton, an empty
 * notice or up to three titled sections. Rows do not come straight from the view: `usePanelRows`
 * lays the results of this panel's own actions over it. A press on review or archive goes through
 * `actOn` to `act`, and its result shows on the next render, while links and switches of person
 * are handed up to the caller.
 */
import { type ReactNode, useId } from "react";
import { cn } from "#ui/components/cn.ts";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import type { AlertActions, AlertSnapshot } from "#ui/features/alerts/alert-store.ts";
import {
  type AlertReader,
  AlertsEmpty,
  AlertsFailed,
  AlertsLoading,
  AlertsOffline,
  AlertsTruncated,
} from "#ui/features/alerts/AlertParts.tsx";
import { AlertRow, WaitingRow } from "#ui/features/alerts/AlertRows.tsx";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { type AlertSection, usePanelRows } from "#ui/features/alerts/usePanelRows.ts";

interface AlertPanelProps extends AlertReader, Pick<AlertSnapshot, "view" | "state"> {
  readonly act: AlertActions["act"];
  readonly onRetry: () => void;
  readonly onFollow: (alert: TillAlert, href: string) => void;
  readonly onSwitch: (userId: string) => void;
  /** Whether it limits its height and scrolls inside. */
  readonly bounded?: boolean;
}

/** The open alerts. Give it a `key` that changes with the person: it keeps the rows that were acted on. */
export function AlertPanel({
  view,
  state,
  act,
  onRetry,
  onFollow,
  onSwitch,
  bounded = true,
  ...reader
}: AlertPanelProps) {
  const { t } = reader.context;
  const { rowsOf, actOn, busyId } = usePanelRows(view, act);

  // Must come before the check of the view: going offline also clears the view, so the skeleton
  // would show instead.
  if (state === "offline") return <AlertsOffline />;
  // A refusal fills the panel only when there is no view to show; otherwise the rows read earlier
  // stay.
  if (!view)
    return state === "refused" ? <AlertsFailed text={t.alLoadFailed} onRetry={onRetry} /> : <AlertsLoading rows={3} />;

  const rowsIn = (section: AlertSection) =>
    rowsOf(section).map((alert) => (
      <AlertRow
        key={alert.id}
        {...reader}
        alert={alert}
        isBusy={alert.id === busyId}
        onFollow={(href) => onFollow(alert, href)}
        onAct={(action) => void actOn(section, alert.id, action)}
      />
    ));
  const branch = rowsIn("branch");
  const forYou = rowsIn("forYou");
  const waiting = view.others.map((person) => <WaitingRow key={person.userId} person={person} onSwitch={onSwitch} />);
  // Counted after the hook has filtered the rows, so archiving the last one shows the empty notice
  // without waiting for a refresh.
  if (branch.length + forYou.length + waiting.length === 0) return <AlertsEmpty text={t.alEmpty} />;

  return (
    <div ref={scrollStop} className={cn("@container", bounded && "max-h-[min(70vh,36rem)] overflow-y-auto")}>
      <PanelSection title={t.tlAlSectionBranch} rows={branch} />
      <PanelSection title={t.tlAlSectionForYou} rows={forYou} />
      <PanelSection title={t.tlAlSectionWaiting} rows={waiting} />
      {view.truncated && <AlertsTruncated />}
    </div>
  );
}

function PanelSection({ title, rows }: { readonly title: string; readonly rows: readonly ReactNode[] }) {
  // Called before the early return, because React needs the same hooks on each render when a
  // section goes from empty to filled.
  const headingId = useId();
  if (rows.length === 0) return null;
  return (
    <section aria-labelledby={headingId} className="not-first:border-t">
      <h3 id={headingId} className="bg-muted px-field py-tight text-xs font-label text-muted-foreground">
        {title}
      </h3>
      <ul className="divide-y">{rows}</ul>
    </section>
  );
}
