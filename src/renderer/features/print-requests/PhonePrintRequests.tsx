/*
 * Shows the print requests that wait at this till and the results of recent ones, for one order or
 * for all. The lists come from a store outside React, which the card subscribes to; pressing print
 * hands the request's id back to that store's module, and the row's progress and result return
 * through the same subscription. While printing is halted the buttons are disabled and point to a
 * notice that says why, either the screen's or the card's own.
 */
import Printer from "lucide-react/icons/printer";
import { useSyncExternalStore } from "react";
import { Link } from "react-router";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { requestSubject$ } from "#ui/db/orders/request-subject.ts";
import type { PrintRequest, RequestOutcome } from "#ui/features/print-requests/requests.ts";
import {
  getPrintRequests,
  printQueuedRequest,
  subscribeToPrintRequests,
} from "#ui/features/print-requests/till-consumer.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { instantIn } from "#ui/utils/brand-dates.ts";

/**
 * Links the card's own notice to the disabled buttons through `aria-describedby`.
 */
const OWN_HALTED_NOTICE_ID = "phone-requests-halted-notice";

interface PhonePrintRequestsProps {
  /** Without it, the requests of all orders. */
  readonly orderId?: string;
  /** The screen's own notice that printing is halted, if it shows one. */
  readonly haltedNoticeId?: string;
}

/** The requests that wait for a person to press print, and what became of the last few. Only in queue mode. */
export function PhonePrintRequests({ orderId, haltedNoticeId }: PhonePrintRequestsProps) {
  const t = useStrings();
  const brand = useBrand();
  const halted = usePrintingHalted();
  // React compares snapshots by identity, so `getPrintRequests` must return the same object until
  // something has changed, or the card would render without end.
  const { mode, pending, working, outcomes } = useSyncExternalStore(subscribeToPrintRequests, getPrintRequests);
  // Pending requests and outcomes both carry an `orderId`, so one test filters both lists.
  const isShown = (one: { readonly orderId: string }) => orderId === undefined || one.orderId === orderId;
  const rows = pending.filter(isShown);
  // The outcomes are pairs of request id and outcome. They are copied into an array before
  // sorting, which leaves the shared collection in its own order. The newest comes first.
  const results = [...outcomes].filter(([, outcome]) => isShown(outcome)).sort(([, a], [, b]) => b.at - a.at);
  // Stands after the hooks, because React needs them called in the same order on every render. The
  // rows need the brand to format their dates, so the card waits for it.
  if (mode !== "queue" || !brand || rows.length + results.length === 0) return null;
  return (
    <Card size="sm" className="shrink-0">
      <CardHeader>
        <CardTitle render={<h2 />}>{t.phoneRequestsTitle}</CardTitle>
      </CardHeader>
      <CardContent className="grid gap-near">
        {halted && !haltedNoticeId && (
          <Alert id={OWN_HALTED_NOTICE_ID} variant="warning" role="status">
            {t.printingHaltedNotice}
          </Alert>
        )}
        <ul className="divide-y empty:hidden">
          {rows.map((request) => (
            <RequestRow
              key={request.id}
              request={request}
              brand={brand}
              showOrder={orderId === undefined}
              working={working.has(request.id)}
              haltedNoticeId={halted ? (haltedNoticeId ?? OWN_HALTED_NOTICE_ID) : undefined}
            />
          ))}
        </ul>
        <div aria-live="polite" className="grid gap-near">
          {results.map(([id, entry]) => (
            <ResultLine key={id} entry={entry} />
          ))}
        </div>
      </CardContent>
    </Card>
  );
}

interface RequestRowProps {
  readonly request: PrintRequest;
  readonly brand: Brand;
  /**
   * False on the card of a single order, where the number is plain text instead of a link to the
   * order.
   */
  readonly showOrder: boolean;
  readonly working: boolean;
  /** Given only while printing is halted. */
  readonly haltedNoticeId: string | undefined;
}

/**
 * One waiting request with its print button. The button is disabled while this request is printing
 * and while printing is halted.
 */
function RequestRow({ request, brand, showOrder, working, haltedNoticeId }: RequestRowProps) {
  const t = useStrings();
  const zone = useStoreZone();
  const { id, kind, orderId, orderDetailId, requestedByName, createdAt } = request;
  // Until the stream delivers, the row shows the kind of request without a number. The note that
  // the order is not here yet needs an explicit `false`, so it does not appear while that is still
  // unknown.
  const subject = useTolerantStream("the order of a phone request", requestSubject$, { orderId, orderDetailId });
  const number = subject?.number && <Latin className="font-mono">{subject.number}</Latin>;
  return (
    <li className="flex items-center gap-group py-near">
      <div className="min-w-0 flex-1">
        <p className="font-label">
          {requestLabel(kind, t)}{" "}
          {number && showOrder ? (
            <Link to={pathTo(ROUTES.orderSummary, { orderId })} className="text-primary underline underline-offset-4">
              {number}
            </Link>
          ) : (
            number
          )}
        </p>
        <p className="text-xs text-muted-foreground">
          {t.phoneRequestFrom} <bdi>{requestedByName}</bdi> · <Latin>{instantIn(brand, zone, createdAt)}</Latin>
          {subject?.isHere === false && ` · ${t.phoneRequestNotHereYet}`}
        </p>
      </div>
      <Button
        variant="outline"
        size="sm"
        disabled={working || haltedNoticeId !== undefined}
        aria-describedby={haltedNoticeId}
        onClick={() => void printQueuedRequest(id)}
      >
        <Printer />
        {working ? t.phoneRequestPrinting : t.phoneRequestPrint}
      </Button>
    </li>
  );
}

/**
 * Looked up by the kind of outcome, so a new kind needs an entry here as well as a text in
 * `resultText`.
 */
const TONES = { printed: "success", failed: "warning", taken: "info", expired: "info", gone: "info" } as const;

function ResultLine({ entry }: { readonly entry: RequestOutcome }) {
  const t = useStrings();
  return (
    <Alert variant={TONES[entry.kind]} role="status">
      <p>
        {requestLabel(entry.requestKind, t)} — {resultText(entry, t)}
      </p>
    </Alert>
  );
}

/**
 * Outcomes other than a failure have a fixed text for their kind. A failure is told by its code:
 * two codes have a text of their own, and the rest show the recorded reason after a general
 * sentence.
 */
function resultText(entry: RequestOutcome, t: Strings) {
  if (entry.kind !== "failed") {
    const { phoneRequestPrinted: printed, phoneRequestTaken: taken } = t;
    return { printed, taken, expired: t.phoneRequestExpired, gone: t.phoneRequestGone }[entry.kind];
  }
  if (entry.code === "PRINTING_HALTED") return t.printingHaltedNotice;
  if (entry.code === "RECORD_NOT_FOUND") return t.phoneRequestOrderMissing;
  // The reason may run in another direction than the translated sentence, so `bdi` keeps the two
  // from reordering each other.
  return (
    <>
      {t.phoneRequestCouldNotPrint} <bdi>{entry.reason}</bdi>
    </>
  );
}

/** A kind that this build does not know is shown untranslated. */
function requestLabel(kind: string, t: Strings): string {
  // Keyed by any string and not just by the known kinds, so that a lookup may miss and fall back
  // to the kind itself.
  const labels: Readonly<Record<string, string>> = {
    customer_receipt: t.phoneRequestReceipt,
    garment_ticket: t.phoneRequestGarmentTicket,
    order_bundle: t.phoneRequestOrderBundle,
    return_slip: t.retPhoneRequestSlip,
  };
  return labels[kind] ?? kind;
}
