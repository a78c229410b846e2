/*
 * Times four steps of order taking in one browser page, first against the small shop and again
 * after far more products and stock movements are loaded through that page. Both runs use the same
 * head office and till, and each starts in a fresh browser. The small figures are only printed for
 * comparison, while the limits apply to the large run.
 */
import { expect, onTestFinished, test } from "vitest";
import { startHeadOffice } from "#dev/head-office/start.ts";
import { ask, stockCounter } from "../counter-page.ts";
import { PageUnderTest } from "../page-under-test.ts";
import { median } from "./keys.ts";

type Figures = Record<"start" | "scan" | "search" | "commit", number[]> & { readonly orders: number };

const MOVEMENTS = 100_000;
const MORE_PRODUCTS = 3000;
const PAGE = 5000;

test("taking orders with 100,000 stock movements and 3,000 products, beside the small shop", async () => {
  const office = await startHeadOffice({ size: "small" });
  const browser = await PageUnderTest.serve("tests/pages/orders.ts");
  onTestFinished(() => office.close());
  onTestFinished(() => browser.close());
  let page = await browser.open();
  const { till } = await stockCounter(page, office);
  // Reassigns the outer `page`, so the loads that follow go to the browser opened last and not to
  // the killed one.
  const measure = async () => {
    await browser.kill();
    page = await browser.open();
    return ask<Figures>(page, "measure", till);
  };
  const small = await measure();

  const [product] = office.archive.all("products");
  const [variant] = office.archive.all("product_variants");
  // Their ids sort first, so the orders go on selling the shop's own goods, which have all the movements.
  const ids = Array.from({ length: MORE_PRODUCTS }, (_, at) => String(at).padStart(13, "0"));
  await ask(page, "load", {
    products: ids.map((id) => ({ ...product, id, title: `${product?.title} ${Number(id)}` })),
    product_variants: ids.map((id) => ({
      ...variant,
      id,
      productId: id,
      sku: id,
      barcodes: [{ value: id, kind: "supplier" }],
    })),
  });
  const ledger = office.archive.all("stock_movements").filter(({ storeId }) => storeId === till.storeId);
  // Repeats the till's own movements under new ids in 20 loads of 5,000. With a ledger of 40 rows,
  // from = 5000 and at = 3 copies entry 5003 % 40 = 3 as `row-5003`. MOVEMENTS has to stay a
  // multiple of PAGE, or the last load overshoots it.
  for (let from = 0; from < MOVEMENTS; from += PAGE) {
    const rows = Array.from({ length: PAGE }, (_, at) => ({
      ...ledger[(from + at) % ledger.length],
      id: `row-${from + at}`,
    }));
    await ask(page, "load", { stock_movements: rows });
  }
  const large = await measure();

  const steps = {
    start: "reading catalogue and stock, once per session",
    scan: "a scan becomes a checked line",
    search: "a key in the goods search",
    commit: "committing an order of three goods",
  } as const;
  for (const step of Object.keys(steps) as (keyof typeof steps)[]) {
    const [ours, floor] = [large, small].map((figures) => median(figures[step]).toFixed(1).padStart(9));
    console.log(`${steps[step].padEnd(58)} ${ours} ms   small shop ${floor} ms`);
  }
  expect(large.orders).toBe(30);
  expect(median(large.scan)).toBeLessThan(50);
  expect(median(large.search)).toBeLessThan(16);
  expect(median(large.commit)).toBeLessThan(150);
}, 600_000);
