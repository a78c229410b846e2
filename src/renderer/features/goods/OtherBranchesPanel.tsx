/*
 * Shows the stock of a variant at other branches, by the state of a read that the caller owns. The
 * panel renders nothing while the read is idle, a line of text while it loads, and the list once
 * it is ok. A read of another kind ends in a warning whose button calls `reload`. The list is
 * mounted only for an ok read, so it can use `readAt` without a check.
 */
import WifiOff from "lucide-react/icons/wifi-off";
import type { ProductUnit } from "#shared/constants/products.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import type { StockElsewhere } from "#ui/db/stock/elsewhere.ts";
import { branchesFor, type OtherBranches } from "#ui/features/goods/other-branches.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, instantIn } from "#ui/utils/brand-dates.ts";

interface Subject {
  readonly variantId: string;
  readonly unit: ProductUnit;
  readonly brand: BrandDateSettings;
}

export function OtherBranchesPanel({ read, reload, ...subject }: OtherBranches & Subject) {
  const t = useStrings();
  if (read.kind === "idle") return null;
  if (read.kind === "loading") return <p className="text-xs text-muted-foreground">{t.goodsAskingHeadOffice}</p>;
  if (read.kind === "ok") return <BranchList read={read} {...subject} />;
  // Idle, loading and ok have returned above. Offline gets its own icon and text, and a kind that
  // is not offline falls through to the general message.
  const isOffline = read.kind === "offline";
  return (
    <Alert variant="warning" role="presentation" className="text-xs">
      {isOffline && <WifiOff />}
      <AlertTitle>{t.goodsOtherBranches}</AlertTitle>
      {isOffline ? (
        <p>
          <span className="font-title">{t.goodsNeedsConnection}</span> {t.goodsNeedsConnectionTill}
        </p>
      ) : (
        <p>{t.goodsElsewhereUnavailable}</p>
      )}
      <Button variant="outline" size="xs" className="mt-tight w-fit" onClick={reload}>
        {t.retry}
      </Button>
    </Alert>
  );
}

function BranchList({ read, variantId, unit, brand }: Subject & { readonly read: StockElsewhere & { kind: "ok" } }) {
  const t = useStrings();
  const zone = useStoreZone();
  // With no rows, the title and the time of the read still show around the "no other branches"
  // text, so an empty answer differs from a read that is still idle.
  const rows = branchesFor(read, variantId);
  return (
    <div className="grid gap-tight text-xs">
      <p className="font-title">{t.goodsOtherBranches}</p>
      {rows.length === 0 && <p className="text-muted-foreground">{t.goodsNoOtherBranches}</p>}
      {rows.map(({ storeId, storeName, onHand }) => (
        <p key={storeId} className="flex min-w-0 justify-between gap-near">
          <bdi className="truncate">{storeName}</bdi>
          <span className={cn("shrink-0 font-title", onHand < 0 && "text-destructive")}>
            <QuantityText quantity={onHand} unit={unit} />
          </span>
        </p>
      ))}
      <p className="text-muted-foreground">
        {fillNodes(t.goodsReadAt, { time: <Latin>{instantIn(brand, zone, read.readAt)}</Latin> })}
      </p>
    </div>
  );
}
