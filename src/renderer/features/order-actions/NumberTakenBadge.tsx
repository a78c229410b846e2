import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { useStrings } from "#ui/strings/language.tsx";

const outboxRow$ = (database: TillDatabase, garmentId: string) =>
  database.sync_state.get$(syncStateId("order_details", garmentId));

/** Two offline tills that each add a garment give it the same number. This marks the one that head office refused. */
export function NumberTakenBadge({ garmentId }: { readonly garmentId: string }) {
  const t = useStrings();
  const row = useFreshStream(outboxRow$, garmentId);
  return row?.failureCode === "DUPLICATE" && <Badge variant="destructive">{t.garmentNumberTaken}</Badge>;
}
