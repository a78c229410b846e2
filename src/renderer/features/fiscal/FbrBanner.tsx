import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Fragment, type ReactNode, useState } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/components/Popover.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { finalsNeedUpdate$, recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { ordersMissingFinal$ } from "#ui/db/fiscal/missing-finals.ts";
import { type OverdueRecord, overdueRecords$ } from "#ui/db/fiscal/unaccepted.ts";
import { useFbrTier3, useImsDownSince, useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { timeIn } from "#ui/utils/brand-dates.ts";

/** Tells the staff of an integrated branch what has not been declared. */
export const FbrBanner = () => (
  <>
    <StuckRecords />
    <MissingFinals />
  </>
);

function MissingFinals() {
  const t = useStrings();
  const { database } = useBoot();
  const context = useActing();
  const orders = useTolerantStream("the missing FBR finals", ordersMissingFinal$, useFbrTier3() && context?.storeId);
  const write = useWrite("fbr");
  const [hasFailed, setFailed] = useState(false);
  const tillRefusal = useTillRefusal();
  const { brandId, storeId } = context ?? {};
  const needsUpdate = useTolerantStream(
    "whether the missing FBR finals need an update",
    finalsNeedUpdate$,
    brandId && storeId && orders?.length && { brandId, storeId, orderIds: orders.map(({ id }) => id) },
  );
  if (!context || !orders?.length) return null;

  const writeAgain = () =>
    write.run("could not write the final invoice", async () => {
      const outcomes = await Promise.all(orders.map(({ id }) => recordFinalInvoice(database, id, context)));
      setFailed(outcomes.includes("failed"));
    });
  const numbers = orders.map((order, place) => (
    <Fragment key={order.id}>
      {place > 0 && " · "}
      <Latin className="font-mono whitespace-nowrap">{formatOrderNumber(order)}</Latin>
    </Fragment>
  ));
  return (
    <Strip>
      <div className="flex items-center gap-field">
        <p>
          {fillNodes(t.fbrFinalMissing, { orders: numbers })}{" "}
          {tillRefusal ?? (needsUpdate ? t.fbrFinalNeedsUpdate : hasFailed && t.fbrFinalStillMissing)}
        </p>
        <Button variant="outline" size="xs" disabled={write.isBusy} onClick={() => void writeAgain()}>
          {t.shelvesFinalRetry}
        </Button>
      </div>
    </Strip>
  );
}

/** The program is down, or records are overdue. */
function StuckRecords() {
  const t = useStrings();
  const { brandId, deviceId, formerDeviceIds } = useBoot().terminal;
  const storeId = useSession().session?.activeStoreId;
  const brand = useBrand();
  const zone = useStoreZone();
  const isTier3 = useFbrTier3();
  const downSince = useImsDownSince();
  const scope = isTier3 && brandId && storeId && deviceId && { brandId, storeId, deviceId, formerDeviceIds };
  const overdue = useTolerantStream("the FBR overdue records", overdueRecords$, scope) ?? [];

  if (!isTier3 || !brand) return null;
  if (downSince !== undefined) {
    const time = <Latin>{timeIn(brand, zone, new Date(downSince).toISOString())}</Latin>;
    return (
      <Strip>
        <p>{fillNodes(t.fbrDown, { time })}</p>
      </Strip>
    );
  }
  if (overdue.length === 0) return null;
  const headline = overdue.length === 1 ? t.fbrNearOne : fill(t.fbrNearMany, { n: overdue.length });
  return (
    <Strip>
      <div className="flex items-center gap-field">
        <p className="font-title">{headline}</p>
        {/* Over the screen: in the strip the list would lift the button, and a second press would meet something else. */}
        <Popover>
          <PopoverTrigger
            render={(trigger, { open }) => (
              <Button {...trigger} variant="outline" size="xs">
                {open ? t.fbrNearHide : t.fbrNearDetails}
              </Button>
            )}
          />
          <PopoverContent aria-label={headline} side="top" initialFocus={false} className="w-96">
            <ul ref={scrollStop} className="max-h-40 list-disc overflow-y-auto ps-5">
              {overdue.map((record) => (
                <OverdueRow key={record.id} {...record} />
              ))}
            </ul>
            <p>{t.fbrNearFoot}</p>
          </PopoverContent>
        </Popover>
      </div>
    </Strip>
  );
}

function OverdueRow({ invoiceNumber, waitedMinutes }: OverdueRecord) {
  const t = useStrings();
  const age = fill(t.fbrAge, { h: Math.floor(waitedMinutes / 60), m: String(waitedMinutes % 60).padStart(2, "0") });
  return <li>{fillNodes(t.fbrNearRow, { age, invoice: <Latin className="font-mono">{invoiceNumber}</Latin> })}</li>;
}

const Strip = ({ children }: { readonly children: ReactNode }) => (
  <Alert variant="warning" className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
    <TriangleAlert />
    {children}
  </Alert>
);
