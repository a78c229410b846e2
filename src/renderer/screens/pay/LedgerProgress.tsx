import { Caption } from "#ui/components/Caption.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { spellsReadSoFar$ } from "#ui/db/pay/earned-spells.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { Count } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown while the ledger adds up years of work, which takes a few seconds once after each start. */
export function LedgerProgress({ desk: { context } }: { readonly desk: PayDesk }) {
  const t = useStrings();
  const spellsRead = useStream(spellsReadSoFar$, { brandId: context.brandId, storeId: context.storeId });
  if (!spellsRead) return null;
  return (
    <div data-slot="ledger-progress" className="flex flex-col gap-tight">
      <Progress aria-label={t.loading} />
      <Caption>{fillNodes(t.payoutsAddingUp, { count: <Count value={spellsRead} /> })}</Caption>
    </div>
  );
}
