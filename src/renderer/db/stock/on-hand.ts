import { defer, distinctUntilChanged, firstValueFrom, map, type Observable } from "rxjs";
import { computeOnHand, type LedgerRow } from "#shared/business/stock/ledger.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { followDocuments } from "#ui/db/projection.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** By variant. One that is missing has never moved here, and counts as 0. */
export type OnHandByVariant = ReadonlyMap<string, number>;

type VariantAtBranch = Branch & { readonly variantId: string };

/**
 * The branch's stock. The ledger is read once per session; after that a movement costs the sum of its own variant, and
 * every subscriber has the figures at once. A new map is emitted only when a figure has changed.
 */
export const onHandByVariant$ = keptForSession((database, { brandId, storeId }) =>
  defer(() => {
    const ledger = new BranchLedger();
    return followDocuments(database, "stock_movements", (id, movement) => {
      ledger.take(id, movement?.brandId === brandId && movement.storeId === storeId ? movement : undefined);
    }).pipe(
      map(() => ledger.figures()),
      distinctUntilChanged(),
    );
  }),
);

export const onHandHere$ = (database: TillDatabase, place: VariantAtBranch): Observable<number> =>
  onHandByVariant$(database, place).pipe(
    map((onHand) => onHand.get(place.variantId) ?? 0),
    distinctUntilChanged(),
  );

export const onHandHere = (database: TillDatabase, place: VariantAtBranch): Promise<number> =>
  firstValueFrom(onHandHere$(database, place));

class BranchLedger {
  readonly #variantOfRow = new Map<string, string>();
  readonly #rowsOfVariant = new Map<string, Map<string, LedgerRow>>();
  readonly #touched = new Set<string>();
  #figures: OnHandByVariant = new Map();

  /** The same row may come twice: head office sends ours back. Rows go when the till moves to another branch. */
  take(id: string, movement: StockMovement | undefined): void {
    const variantId = movement?.variantId ?? this.#variantOfRow.get(id);
    if (variantId === undefined) return;
    const rows = this.#rowsOfVariant.get(variantId) ?? new Map<string, LedgerRow>();
    this.#rowsOfVariant.set(variantId, rows);
    this.#touched.add(variantId);
    if (movement) {
      rows.set(id, ledgerRowOf(movement));
      this.#variantOfRow.set(id, variantId);
    } else {
      rows.delete(id);
      this.#variantOfRow.delete(id);
    }
  }

  /** The same map as last time while no figure has changed. */
  figures(): OnHandByVariant {
    let changed: Map<string, number> | undefined;
    for (const variantId of this.#touched) {
      const rows = [...(this.#rowsOfVariant.get(variantId)?.values() ?? [])];
      const onHand = rows.length > 0 ? computeOnHand(rows) : undefined;
      if (onHand === this.#figures.get(variantId)) continue;
      changed ??= new Map(this.#figures);
      if (onHand === undefined) changed.delete(variantId);
      else changed.set(variantId, onHand);
    }
    this.#touched.clear();
    this.#figures = changed ?? this.#figures;
    return this.#figures;
  }
}

/** Only this much of each movement stays in memory. */
function ledgerRowOf(movement: StockMovement): LedgerRow {
  const { id, storeId, variantId, reason, quantity, countedQuantity, occurredAt } = movement;
  return { id, storeId, variantId, reason, quantity, countedQuantity, occurredAt };
}
