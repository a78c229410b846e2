import Info from "lucide-react/icons/info";
import OctagonX from "lucide-react/icons/octagon-x";
import type { ReactNode } from "react";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import type { Money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NoticeArea, Screen, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { ledgerNeedsUpdate$ } from "#ui/db/pay/ledger.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { useStream } from "#ui/hooks/streams.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown for a figure that cannot be computed. */
export const DASH = "—";

export const garmentNumberOf = (subject: GarmentWithOrder | null | undefined): string =>
  subject ? formatGarmentNumber(subject) : DASH;

export const Amount = ({ money }: { readonly money: Money | undefined }) =>
  money ? <MoneyText money={money} /> : DASH;

export const Count = ({ value }: { readonly value: number | undefined }) =>
  value === undefined ? DASH : <Latin>{formatNumber(value)}</Latin>;

export const Tiles = ({ busy, children }: { readonly busy?: boolean; readonly children: ReactNode }) => (
  <div
    data-slot="figures"
    aria-live="polite"
    aria-busy={busy}
    className="flex flex-wrap gap-field *:min-w-fit *:flex-[1_1_10rem]"
  >
    {children}
  </div>
);

export const Block = ({ heading, children }: { readonly heading: ReactNode; readonly children: ReactNode }) => (
  <section className="flex flex-col gap-field rounded-card border bg-card p-group">
    <h2 className="text-sm font-title first-letter:uppercase">{heading}</h2>
    {children}
  </section>
);

export const Problem = ({ text }: { readonly text: string }) => (
  <Alert variant="destructive">
    <OctagonX />
    {text}
  </Alert>
);

export const DoneNotices = ({ text }: { readonly text: string | undefined }) => (
  <NoticeArea>{text && <Notice tone="success">{text}</Notice>}</NoticeArea>
);

/** Says why the ledger keeps loading: on a new or restored till, or on one that is older than the records. */
export function StillReceiving() {
  const t = useStrings();
  const context = useActing();
  const branch = context && { brandId: context.brandId, storeId: context.storeId };
  const needsUpdate = useStream(ledgerNeedsUpdate$, branch);
  return (
    <Alert variant="info" role="status">
      <Info />
      {needsUpdate ? t.payLedgerNeedsUpdate : t.errorLedgerNotReceived}
    </Alert>
  );
}

export const LoadingScreen = ({ title }: { readonly title: string }) => (
  <Screen>
    <ScreenHeader title={title} />
    <ScreenLoading />
  </Screen>
);
