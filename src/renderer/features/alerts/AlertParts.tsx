/*
 * Draws the pieces that alert screens are built from: the frame and text of one alert, and the
 * notices for empty, offline, failed, loading and truncated lists. They make no requests and keep
 * no data of their own; a retry goes back through a callback. The text of an alert depends on the
 * wording context it is given, while the offline, failed and truncated notices take their strings
 * from the language hook and need no such context.
 */
import Check from "lucide-react/icons/check";
import CloudOff from "lucide-react/icons/cloud-off";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Empty, EmptyDescription, EmptyHeader, EmptyNotice, EmptyTitle } from "#ui/components/Empty.tsx";
import { Skeleton } from "#ui/components/Skeleton.tsx";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { alertSentence, alertTime, type AlertWordingContext } from "#ui/features/alerts/wording.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Who reads the alerts, and at which till. */
export interface AlertReader {
  readonly context: AlertWordingContext;
  /**
   * May be undefined. A row passes it to `alertAction` when it looks for the alert's link.
   */
  readonly deviceId: string | undefined;
  /**
   * Compared with `reviewedById` to tell the reader's own review from a colleague's.
   */
  readonly userId: string;
}

/**
 * The item is `relative` because the critical bar is positioned against its edges. The bar sits at
 * the inline start, so it changes sides in right-to-left text.
 */
export function AlertItem({ alert, children }: { readonly alert: TillAlert; readonly children: ReactNode }) {
  return (
    <li className="relative flex gap-near px-field py-field">
      {alert.critical && <span className="absolute inset-y-0 start-0 w-0.75 bg-destructive" />}
      {children}
    </li>
  );
}

interface AlertTextProps extends Omit<AlertReader, "deviceId"> {
  readonly alert: TillAlert;
  readonly isUnread?: boolean;
  /** Added to the line under the sentence. */
  readonly children?: ReactNode;
}

/**
 * With `userId` "u1", a reviewed alert whose `reviewedById` is "u1" says that the reader reviewed
 * it; with "u2" it names `reviewedByName`, or fills in an empty name if that is absent. Without
 * `reviewedAt` the reviewer is left out, whatever the other two fields hold.
 */
export function AlertText({ alert, context, userId, isUnread = false, children }: AlertTextProps) {
  const { t } = context;
  const { title, detail } = alertSentence(alert, context);
  return (
    <div className="grid min-w-0 flex-1 grid-cols-1 gap-tight wrap-break-word">
      <p className={cn(isUnread && "font-title")}>{title}</p>
      {detail && <p className="text-muted-foreground">{detail}</p>}
      <p className="flex flex-wrap items-center gap-x-field gap-y-tight text-xs text-muted-foreground">
        {alert.critical && <Badge variant="destructive">{t.alCritical}</Badge>}
        <bdi>{alertTime(alert.createdAt, context)}</bdi>
        {alert.reviewedAt && (
          <span className="flex items-center gap-tight">
            <Check className="size-3.5 text-success" />
            {alert.reviewedById === userId
              ? t.alReviewedByYou
              : fill(t.alReviewedBy, { name: alert.reviewedByName ?? "" })}
          </span>
        )}
        {children}
      </p>
    </div>
  );
}

export const AlertsEmpty = ({ text }: { readonly text: string }) => <EmptyNotice icon={Check} title={text} />;

export function AlertsOffline() {
  const t = useStrings();
  return (
    <Empty role="status">
      <EmptyHeader>
        <CloudOff />
        <EmptyTitle>{t.tlAlOffline}</EmptyTitle>
        <EmptyDescription>{t.tlAlOfflineDetail}</EmptyDescription>
      </EmptyHeader>
    </Empty>
  );
}

/**
 * The `alert` role interrupts a screen reader with the failure, while the offline notice uses the
 * more patient `status`.
 */
export function AlertsFailed({ text, onRetry }: { readonly text: string; readonly onRetry: () => void }) {
  const t = useStrings();
  return (
    <Empty role="alert">
      <EmptyHeader>
        <TriangleAlert />
        <p>{text}</p>
      </EmptyHeader>
      <Button variant="outline" size="sm" onClick={onRetry}>
        {t.alRetry}
      </Button>
    </Empty>
  );
}

/**
 * The index can serve as the key because the placeholders hold no state and are never reordered.
 */
export const AlertsLoading = ({ rows }: { readonly rows: number }) => (
  <div aria-busy className="grid gap-screen p-group">
    {Array.from({ length: rows }, (_, row) => (
      <div key={row} className="grid gap-near">
        <Skeleton className="w-4/5" />
        <Skeleton className="w-1/4" />
      </div>
    ))}
  </div>
);

export function AlertsTruncated() {
  const t = useStrings();
  return <p className="border-t p-field text-xs text-muted-foreground">{t.tlAlTruncated}</p>;
}
