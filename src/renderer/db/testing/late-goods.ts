import { from, switchMap } from "rxjs";
import { vi } from "vitest";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Holds back the products, and with them the catalogue, until the returned function is called. */
export function holdBackGoods(database: TillDatabase): () => void {
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const find = database.products.find.bind(database.products);
  vi.spyOn(database.products, "find").mockImplementation((query) => {
    const products = find(query);
    return Object.create(products, { $: { value: from(released).pipe(switchMap(() => products.$)) } });
  });
  return release;
}
