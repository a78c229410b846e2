import StoreIcon from "lucide-react/icons/store";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { brandStores$ } from "#ui/screens/sign-in/brand-stores.ts";
import { servableStores } from "#ui/session/reach.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The active store's name, linked to the store chooser if the user has more than one. */
export function ActiveStore() {
  const t = useStrings();
  const { terminal } = useBoot();
  const { session, user, setActiveStore } = useSession();
  const stores = useTolerantStream("the store switcher", brandStores$, terminal.brandId) ?? [];
  const active = stores.find(({ id }) => id === session?.activeStoreId);
  if (!active) return null;
  const reachable = user ? servableStores(user, stores, terminal.storeId).length : 0;
  const label = (
    <>
      <StoreIcon className="size-4 shrink-0 text-muted-foreground" />
      <bdi className="max-w-44 truncate">{active.name}</bdi>
    </>
  );
  if (reachable <= 1) return <span className="flex min-w-4 items-center gap-near font-label">{label}</span>;
  return (
    <Button variant="outline" size="sm" title={t.switchStore} onClick={() => void setActiveStore()}>
      {label}
      <Badge variant="secondary">
        <Latin>{formatNumber(reachable)}</Latin>
      </Badge>
    </Button>
  );
}
