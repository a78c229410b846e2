import { useEffect, useState } from "react";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { type StockElsewhere, stockElsewhere } from "#ui/db/stock/elsewhere.ts";
import { useSession } from "#ui/session/session-value.ts";

export type OtherBranchesRead = StockElsewhere | { readonly kind: "idle" } | { readonly kind: "loading" };

export interface OtherBranches {
  readonly read: OtherBranchesRead;
  readonly reload: () => void;
}

/** Asks head office for the product's stock at the other branches, if `enabled` and the user may know it. */
export function useOtherBranches(productId: string, enabled: boolean): OtherBranches {
  const { session, can } = useSession();
  const userId = session?.user.userId ?? "";
  const asks = enabled && can("inventory.stock_elsewhere");
  const [retries, setRetries] = useState(0);
  const [answer, setAnswer] = useState<{ readonly question: string; readonly read: StockElsewhere }>();
  const question = `${productId} ${userId} ${retries}`;

  useEffect(() => {
    if (!asks) return undefined;
    let isCurrent = true;
    void stockElsewhere(productId, userId).then((read) => isCurrent && setAnswer({ question, read }));
    return () => {
      isCurrent = false;
    };
  }, [asks, productId, userId, question]);

  return {
    read: answer?.question === question ? answer.read : { kind: asks ? "loading" : "idle" },
    reload: () => setRetries(retries + 1),
  };
}

/** The branch with the most comes first. */
export const branchesFor = (read: OtherBranchesRead, variantId: string) =>
  (read.kind === "ok" ? read.items : [])
    .filter((item) => item.variantId === variantId)
    .sort((a, b) => b.onHand - a.onHand || a.storeName.localeCompare(b.storeName));

export const elsewhereTotal = (read: OtherBranchesRead, variantId: string): number =>
  sumStockQuantities(branchesFor(read, variantId).map(({ onHand }) => Math.max(0, onHand)));
