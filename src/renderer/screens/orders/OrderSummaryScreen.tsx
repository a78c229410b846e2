import Pencil from "lucide-react/icons/pencil";
import Plus from "lucide-react/icons/plus";
import Printer from "lucide-react/icons/printer";
import Tags from "lucide-react/icons/tags";
import { lazy, Suspense } from "react";
import { pieceCountOf } from "#shared/business/orders/order-rules.ts";
import { orderStatusOf } from "#shared/business/orders/order-status.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Below, NoticeArea, Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { customerOfOrder$ } from "#ui/db/customers/same-customer.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { garmentDesigns$ } from "#ui/db/tappe/garment-designs.ts";
import { CustomerLink } from "#ui/features/customers/CustomerLink.tsx";
import { GoodsStockCard } from "#ui/features/goods/GoodsStockNote.tsx";
import { CancelConfirm } from "#ui/features/order-actions/CancelConfirm.tsx";
import { CollectDialog } from "#ui/features/order-actions/CollectDialog.tsx";
import { Notice, OrderStatusBadge, OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { OrderNotFound } from "#ui/features/order-actions/OrderNotFound.tsx";
import { PhonePrintRequests } from "#ui/features/print-requests/PhonePrintRequests.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import { HandOverDialog } from "#ui/features/shelves/HandOverDialog.tsx";
import { ChangeTrialDateDialog } from "#ui/features/trials/ChangeTrialDateDialog.tsx";
import { TrialDialog } from "#ui/features/trials/TrialDialog.tsx";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useOrderView } from "#ui/hooks/orders.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { printsPieceTags } from "#ui/papers/piece-tags.ts";
import { BackLink, ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { GarmentsCard } from "#ui/screens/orders/GarmentsCard.tsx";
import { ReturnOrExchangeButton } from "#ui/screens/orders/GoodsLineReturns.tsx";
import { OrderTermsDialog } from "#ui/screens/orders/OrderTermsDialog.tsx";
import { PaymentHistoryCard } from "#ui/screens/orders/PaymentHistoryCard.tsx";
import { SummaryCard } from "#ui/screens/orders/SummaryCard.tsx";
import { TotalsCard } from "#ui/screens/orders/TotalsCard.tsx";
import { type SummaryModel, useOrderSummary } from "#ui/screens/orders/useOrderSummary.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

// Lazy, because it loads the pattern engine, which most orders never need.
const GarmentDesignDialog = lazy(async () => ({
  default: (await import("#ui/features/tappe/frozen/GarmentDesignDialog.tsx")).GarmentDesignDialog,
}));

/** The page of one committed order, with all the actions on it. */
export function OrderSummaryScreen({ orderId }: { readonly orderId: string }) {
  const brand = useBrand();
  const view = useOrderView(orderId);
  if (!brand || view === undefined) return <ScreenLoading />;
  return view ? <OrderSummary key={orderId} view={view} brand={brand} /> : <OrderNotFound />;
}

interface ModelProps {
  readonly model: SummaryModel;
}

function OrderSummary({ view, brand }: { readonly view: OrderView; readonly brand: Brand }) {
  const t = useStrings();
  const model = useOrderSummary(view, brand);
  const { order, garments } = view;
  return (
    <Screen>
      <ScreenHeader
        title={
          <span className="flex items-center gap-field">
            <span>{fillNodes(t.orderNumbered, { number: <OrderNumber order={order} /> })}</span>
            <OrderStatusBadge status={orderStatusOf(order, garments)} />
          </span>
        }
      >
        <HeaderActions model={model} />
      </ScreenHeader>
      <Banners model={model} />
      <ScreenBody className="grid auto-rows-max grid-cols-1 content-start gap-group">
        <PhonePrintRequests orderId={order.id} haltedNoticeId={model.haltedNoticeId} />
        <div className="grid grid-cols-1 items-start gap-group lg:grid-cols-[minmax(0,1fr)_minmax(0,22rem)]">
          <div className="grid grid-cols-1 gap-group lg:order-last">
            <TermsCard model={model} />
            <TotalsCard model={model} />
          </div>
          <div className="grid grid-cols-1 gap-group">
            <GarmentsCard model={model} />
            <GoodsStockCard note={model.stockNote} />
            <Below isWaiting={model.stockNote === undefined}>
              <PaymentHistoryCard
                view={view}
                brand={brand}
                refundOpen={model.refundOpen}
                onRefundOpenChange={model.setRefundOpen}
                onDiscountFirst={model.discountFirst}
                onDone={model.setPaymentDone}
              />
            </Below>
          </div>
        </div>
      </ScreenBody>
      <Dialogs model={model} />
    </Screen>
  );
}

function HeaderActions({ model: { view, offers, printer, haltedNoticeId } }: ModelProps) {
  const t = useStrings();
  const visitor = useRouteAccess();
  const { order, garments } = view;
  const pieceCount = pieceCountOf(garments);
  const printButton = {
    variant: "outline",
    size: "sm",
    disabled: printer.printing || printer.halted,
    "aria-describedby": printer.halted ? haltedNoticeId : undefined,
  } as const;
  return (
    <>
      <BackLink to={ROUTES.orders.path}>{t.ordersTitle}</BackLink>
      {offers.amend && isOpenTo(ROUTES.amendOrder, visitor) && (
        <ButtonLink variant="outline" size="sm" to={pathTo(ROUTES.amendOrder, { orderId: order.id })}>
          <Pencil />
          {t.orderAmend}
        </ButtonLink>
      )}
      <Button {...printButton} onClick={() => void printer.printReceipt(view)}>
        <Printer />
        {printer.printing ? t.orderPrinting : t.orderPrintReceipt}
      </Button>
      {printsPieceTags(order.businessLine) && !order.cancelledAt && pieceCount > 0 && (
        <Button {...printButton} onClick={() => void printer.printPieceTags(view)}>
          <Tags />
          {t.orderPrintPieceTags} <Latin>({pieceCount})</Latin>
        </Button>
      )}
      {offers.returnGoods && isOpenTo(ROUTES.returns, visitor) && <ReturnOrExchangeButton orderId={order.id} />}
      {isOpenTo(ROUTES.newOrder, visitor) && (
        <ButtonLink variant="outline" size="sm" to={ROUTES.newOrder.path}>
          <Plus />
          {t.orderNewTitle}
        </ButtonLink>
      )}
    </>
  );
}

function Banners({ model: { view, banners, printer, haltedNoticeId } }: ModelProps) {
  const t = useStrings();
  return (
    <NoticeArea>
      {banners.justTaken && <Notice tone="success">{t.orderCommitted}</Notice>}
      {banners.paymentMissed && (
        <Notice tone="warning">{banners.paymentPartlyMissed ? t.paymentPartlyRecorded : t.paymentNotRecorded}</Notice>
      )}
      {banners.collected && <Notice tone="success">{t.paymentRecorded}</Notice>}
      {banners.done && <Notice tone="success">{banners.done}</Notice>}
      {banners.paymentDone && <Notice tone="success">{banners.paymentDone}</Notice>}
      {printer.halted && (
        <Notice tone="warning" id={haltedNoticeId}>
          {t.printingHaltedNotice}
        </Notice>
      )}
      <OldTickets orderId={view.order.id} />
    </NoticeArea>
  );
}

function TermsCard({ model }: ModelProps) {
  const t = useStrings();
  const { brandId, customerId, customerName, customerPhone, promisedDeliveryDate, notes } = model.view.order;
  const named = { brandId, customerId, customerPhone };
  const customer = useTolerantStream("the record of an order's customer", customerOfOrder$, named);
  return (
    <SummaryCard
      title={t.orderTermsTitle}
      action={
        model.offers.amend && (
          <Button variant="ghost" size="sm" onClick={() => model.open("terms")}>
            <Pencil />
            {t.orderEditTerms}
          </Button>
        )
      }
    >
      <div className="grid justify-items-start gap-tight">
        <CustomerLink id={customer?.id ?? customerId} name={customerName} className="text-primary" />
        <Latin>{customerPhone}</Latin>
        {promisedDeliveryDate && (
          <p>
            {t.orderPromisedDate}: <Latin className="font-title">{dayText(promisedDeliveryDate, model.brand)}</Latin>
          </p>
        )}
        {notes && <TypedText text={notes} className="text-muted-foreground" />}
      </div>
    </SummaryCard>
  );
}

function Dialogs({ model }: ModelProps) {
  const { view, brand, actions, dialog, closeDialog: onClose } = model;
  return (
    <>
      <CollectDialog
        {...{ view, brand, actions, onClose }}
        open={dialog === "payment"}
        onCollected={() => model.onCollected()}
      />
      {typeof dialog === "object" && "handOver" in dialog && (
        <HandOverDialog
          {...dialog.handOver}
          {...{ brand, onClose }}
          order={view.order}
          onHandedOver={() => model.onHandedOver()}
        />
      )}
      {dialog === "terms" && (
        <OrderTermsDialog
          {...{ view, brand, actions, onClose }}
          onSaved={(createsRefund) => model.onTermsSaved(createsRefund)}
        />
      )}
      {typeof dialog === "object" && "cancel" in dialog && (
        <CancelConfirm
          {...{ view, actions, onClose }}
          target={dialog.cancel}
          onCancelled={({ orderLeftOpen }, isWholeOrder) => model.onCancelled(isWholeOrder, orderLeftOpen)}
        />
      )}
      {typeof dialog === "object" && "trialOf" in dialog && (
        <TrialDialog garment={dialog.trialOf} order={view.order} {...{ brand, onClose }} />
      )}
      {typeof dialog === "object" && "trialDateOf" in dialog && (
        <ChangeTrialDateDialog garment={dialog.trialDateOf} order={view.order} {...{ brand, onClose }} />
      )}
      {typeof dialog === "object" && "designOf" in dialog && <DesignDialog model={model} garmentId={dialog.designOf} />}
    </>
  );
}

/** The designs themselves are read only now. */
function DesignDialog({ model: { view, brand, closeDialog }, garmentId }: ModelProps & { readonly garmentId: string }) {
  const { order, garments } = view;
  const zone = useStoreZone();
  const designs = useTolerantStream("garment designs", garmentDesigns$, { brandId: brand.id, orderId: order.id });
  const versions = designs?.get(garmentId);
  const garment = garments.find(({ id }) => id === garmentId);
  return (
    versions &&
    garment && (
      <Suspense>
        <GarmentDesignDialog {...{ versions, garment, order, brand, zone }} onClose={closeDialog} />
      </Suspense>
    )
  );
}
