/*
 * Gathers what a return needs about the branch, its goods, its stock and the connection into one
 * shop object, and leads through finding a sale, filling its cart and the result. The outer
 * component supplies the live data and shows a loading state until brand, store and zone are
 * known. The inner one holds the current step, which its children change through callbacks. Goods
 * returned without a ticket are handled in a dialog beside these steps.
 */
import WifiOff from "lucide-react/icons/wifi-off";
import { useState } from "react";
import { useLocation, useSearchParams } from "react-router";
import { resolveInventorySettings } from "#shared/business/stock/inventory-settings.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { useActiveStore, useBrand, useStoreZoneOf } from "#ui/hooks/frame.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { DoneStep } from "#ui/screens/returns/DoneStep.tsx";
import { FindStep } from "#ui/screens/returns/FindStep.tsx";
import { ReturnCart } from "#ui/screens/returns/ReturnCart.tsx";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { UnlinkedRefundDialog } from "#ui/screens/returns/UnlinkedRefundDialog.tsx";
import { type RecordedVisit, useSlipPrint } from "#ui/screens/returns/useSlipPrint.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Each step carries just the data it needs, so a cart cannot exist without an order or a result
 * without a recorded visit.
 */
type Step =
  | { readonly kind: "find" }
  | { readonly kind: "cart"; readonly orderId: string }
  | { readonly kind: "done"; readonly visit: RecordedVisit };

const FIND: Step = { kind: "find" };

/** Goods come back for money or for other goods. `?order=<id>` starts on that order's cart. */
export function ReturnsScreen() {
  const t = useStrings();
  const brand = useBrand();
  const store = useActiveStore();
  const zone = useStoreZoneOf(brand, store);
  const online = useReplication().connection.state === "online";
  // Differs for each navigation. As part of the key of Steps, it makes a new link start afresh,
  // and so does a change of store.
  const { key } = useLocation();
  const branch = brand && store && { brandId: brand.id, storeId: store.id };
  const catalogue = useFreshStream(goodsCatalogue$, branch);
  const onHand = useFreshStream(onHandByVariant$, branch);
  return (
    <Screen>
      <ScreenHeader title={t.retTitle}>
        {/* Comes and goes with the connection. Here it moves nothing that is about to be pressed. */}
        {!online && (
          <Alert variant="warning" role="status" className="max-w-120 py-1 text-xs leading-4">
            <WifiOff />
            {t.retOfflineBanner}
          </Alert>
        )}
      </ScreenHeader>
      {brand && branch && zone ? (
        <Steps
          // A link may lead from one cart to another.
          key={`${key} ${branch.storeId}`}
          shop={{ brand, branch, zone, online, catalogue, onHand, settings: resolveInventorySettings(brand) }}
        />
      ) : (
        <ScreenLoading />
      )}
    </Screen>
  );
}

function Steps({ shop }: { readonly shop: ReturnsShop }) {
  const orderId = useSearchParams()[0].get("order");
  // The initial value counts only on mount. A later `?order=` takes effect because the key set by
  // the parent mounts this component anew.
  const [step, setStep] = useState<Step>(orderId ? { kind: "cart", orderId } : FIND);
  // Part of the cart's key: raising it mounts the same order's cart again with its local state
  // gone.
  const [reloads, setReloads] = useState(0);
  const [isUnlinkedOpen, setUnlinkedOpen] = useState(false);
  // Held above the steps, so a print begun on finishing is still followed once the result is
  // shown.
  const printer = useSlipPrint(shop.brand);

  // The result is shown without waiting for the printer, so a failed slip does not hide a return
  // that is already recorded.
  function finish(visit: RecordedVisit) {
    setStep({ kind: "done", visit });
    printer.printReturn(visit);
  }

  return (
    <ScreenBody className="@container flex flex-col gap-field">
      {step.kind === "find" && (
        <FindStep
          shop={shop}
          onOpen={(id) => setStep({ kind: "cart", orderId: id })}
          onUnlinked={() => setUnlinkedOpen(true)}
        />
      )}
      {step.kind === "cart" && (
        <ReturnCart
          key={`${step.orderId}:${reloads}`}
          shop={shop}
          orderId={step.orderId}
          onChangeTicket={() => setStep(FIND)}
          onReload={() => setReloads(reloads + 1)}
          onRecorded={finish}
        />
      )}
      {step.kind === "done" && (
        <DoneStep brand={shop.brand} visit={step.visit} printer={printer} onNext={() => setStep(FIND)} />
      )}
      {isUnlinkedOpen && <UnlinkedRefundDialog shop={shop} onClose={() => setUnlinkedOpen(false)} />}
    </ScreenBody>
  );
}
