/*
 * Renders the notices above a new order in one status region: a count of what a copy left out, a
 * warning that a draft is gone, and a banner for the order just taken. Everything shown comes from
 * the model, and nothing is stored here. The last two notices need a draft without garments, so
 * the first garment added hides them without any state being cleared. The visitor's access decides
 * which links the banner offers.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import Tag from "lucide-react/icons/tag";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { formatOrderNumber } from "#shared/utils/order-number.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { isOpenTo, useVisitor } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { type JustTaken, takenOrderPath } from "#ui/screens/new-order/useTakeOrder.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function NoticeStrip({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const { dropped, taking, ticket, replacesMissing } = model;
  const isBlank = ticket.draft.garments.length === 0;
  // The count is compared with 0 because React would print a bare 0 as text. With no notice to
  // show, the container has no child and `empty:hidden` takes its border and padding away.
  return (
    <div role="status" className="grid gap-near border-b bg-card px-field py-near empty:hidden">
      {dropped.count > 0 && (
        <Notice
          tone="warning"
          actions={
            <Button variant="outline" size="xs" onClick={dropped.dismiss}>
              {t.dismiss}
            </Button>
          }
        >
          {t.orderCopyDroppedCount} <Latin>{dropped.count}</Latin>
        </Notice>
      )}
      {replacesMissing && isBlank && <Notice tone="warning">{t.orderDraftGone}</Notice>}
      {taking.takenOrder && isBlank && <TakenBanner order={taking.takenOrder} isRetail={ticket.draft.businessLine === "retail"} />}
    </div>
  );
}

function TakenBanner({ order, isRetail }: { readonly order: JustTaken; readonly isRetail: boolean }) {
  const t = useStrings();
  const visitor = useVisitor();
  // Any value of `recorded` other than "all" turns the banner into a warning and adds the unpaid
  // sentence. The remark about printing is separate: it needs an order that is neither printed nor
  // already taken before.
  const isPaidAsTyped = order.recorded === "all";
  return (
    <Notice
      tone={isPaidAsTyped ? "success" : "warning"}
      actions={
        <>
          {isOpenTo(ROUTES.orderSummary, visitor) && (
            <ButtonLink variant="outline" size="xs" to={takenOrderPath(order.orderId)}>
              {t.orderOpenTicket}
            </ButtonLink>
          )}
          {isRetail && <PrintTagsLink />}
        </>
      }
    >
      {order.already ? t.orderAlreadyTaken : t.orderTakenBanner}{" "}
      <Latin data-slot="taken-number" className="mx-tight font-mono font-title">
        {formatOrderNumber(order)}
      </Latin>{" "}
      {!isPaidAsTyped && <strong className="font-title">{t.orderTakenUnpaid} </strong>}
      {!order.printed && !order.already && t.orderNotPrinted}
    </Notice>
  );
}

/**
 * The hook is called inside the condition's argument, so it runs on every render, as React
 * requires, even when no link results.
 */
function PrintTagsLink() {
  const t = useStrings();
  return (
    isOpenTo(ROUTES.printTags, useVisitor()) && (
      <ButtonLink variant="outline" size="xs" to={ROUTES.printTags.path}>
        <Tag />
        {t.tagsFromOrder}
      </ButtonLink>
    )
  );
}

/**
 * `tone` sets both the alert's variant and its icon, so the two cannot disagree.
 */
interface NoticeProps {
  readonly tone: "success" | "warning";
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

/** For use inside a live region. */
export const Notice = ({ tone, actions, children }: NoticeProps) => (
  <Alert variant={tone} role="presentation" className="py-1.5">
    {tone === "success" ? <CircleCheck /> : <TriangleAlert />}
    <div className="flex flex-wrap items-center gap-near">
      <p className="flex-1">{children}</p>
      {actions}
    </div>
  </Alert>
);
