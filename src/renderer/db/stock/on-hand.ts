import { defer, distinctUntilChanged, firstValueFrom, map, type Observable } from "rxjs";
import { computeOnHand, isStockAnchor, type LedgerRow } from "#shared/business/stock/ledger.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { followDocuments } from "#ui/db/projection.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** By variant. One that is missing has never moved here, and counts as 0. */
export type OnHandByVariant = ReadonlyMap<string, number>;

type VariantAtBranch = Branch & { readonly variantId: string };

/**
 * The branch's stock. The ledger is read once per session; after that each movement is added as it comes, and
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
  readonly #variants = new Map<string, VariantLedger>();
  readonly #touched = new Set<string>();
  #figures: OnHandByVariant = new Map();

  /** `movement` is `undefined` when a row is removed, which happens when the till moves to another branch. */
  take(id: string, movement: StockMovement | undefined): void {
    const variantId = movement?.variantId ?? this.#variantOfRow.get(id);
    if (variantId === undefined) return;
    const ledger = this.#variants.get(variantId) ?? new VariantLedger();
    this.#variants.set(variantId, ledger);
    this.#touched.add(variantId);
    if (movement) {
      ledger.put(ledgerRowOf(movement));
      this.#variantOfRow.set(id, variantId);
    } else {
      ledger.remove(id);
      this.#variantOfRow.delete(id);
    }
  }

  /** The same map as last time while no figure has changed. */
  figures(): OnHandByVariant {
    let changed: Map<string, number> | undefined;
    for (const variantId of this.#touched) {
      const onHand = this.#variants.get(variantId)?.onHand();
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

/**
 * A best seller has thousands of rows, so they are summed again only after a count, or when a row changes or is
 * removed.
 */
class VariantLedger {
  readonly #rows = new Map<string, LedgerRow>();
  #running: { onHand: number; readonly counts: readonly LedgerRow[] } | undefined;

  put(row: LedgerRow): void {
    const known = this.#rows.get(row.id);
    // Head office sends our own rows back.
    if (known && sameJson(known, row)) return;
    this.#rows.set(row.id, row);
    if (!this.#running || known || isStockAnchor(row)) {
      this.#running = undefined;
      return;
    }
    // A row that arrives late may be older than the latest count, which already includes it.
    const { onHand, counts } = this.#running;
    this.#running.onHand = sumStockQuantities([onHand, computeOnHand([...counts, row]), -computeOnHand(counts)]);
  }

  remove(id: string): void {
    this.#rows.delete(id);
    this.#running = undefined;
  }

  /** `undefined` without rows. */
  onHand(): number | undefined {
    if (this.#rows.size === 0) return undefined;
    if (!this.#running) {
      const rows = [...this.#rows.values()];
      this.#running = { onHand: computeOnHand(rows), counts: rows.filter(isStockAnchor) };
    }
    return this.#running.onHand;
  }
}

/** Only this much of each movement stays in memory. */
function ledgerRowOf(movement: StockMovement): LedgerRow {
  const { id, storeId, variantId, reason, quantity, countedQuantity, occurredAt } = movement;
  return { id, storeId, variantId, reason, quantity, countedQuantity, occurredAt };
}
