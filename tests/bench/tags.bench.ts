/*
 * Checks that the tags screen keeps drawing frames while it handles a delivery of 500 variants,
 * and that it opens within a second in shops of both sizes. The first part prepares its own till
 * and print server and writes the delivery into head office's archive before pairing. The second
 * uses a stocked till and needs no printer.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { Write } from "#dev/head-office/archive.ts";
import { ean13CheckDigit } from "#shared/utils/codes.ts";
import { Cashier } from "../cashier.ts";
import { canPrint, type PrintServer, startPrintServer } from "../print-server.ts";
import { type RunningTill, startTill } from "../running-till.ts";
import { startStockedTill } from "../stocked-till.ts";
import { longestFrameGapDuring } from "./frames.ts";
import { median } from "./keys.ts";
import { recordWait } from "./waits.ts";

const ROWS = 500;
/**
 * Looks for any table row straight after the click and then once per frame. A row left from an
 * earlier screen would end the time at once, so the caller has to leave the tags first.
 */
const TIME_TO_FIRST_ROW = `new Promise((done) => {
  const startedAt = performance.now();
  document.querySelector("nav a[href$='/tags']").click();
  const look = () => document.querySelector("tbody tr") ? done(performance.now() - startedAt) : requestAnimationFrame(look);
  look();
})`;

describe.skipIf(!canPrint())("the tags screen with a delivery of 500 variants", () => {
  let server: PrintServer;
  let till: RunningTill;

  beforeAll(async () => {
    server = await startPrintServer();
    till = await startTill();
    // Committed before the till is paired, so the delivery is already there when the till first
    // signs in.
    till.office.archive.commit(largeDelivery(till));
    await Cashier.pairAndSignIn(till);
    await till.invoke("print:set-routing", { documentType: "product_tag", deviceName: "Labels" });
  }, 120_000);
  afterAll(async () => {
    await till?.stop();
    await server?.stop();
  });

  test("keeps moving while it opens, counts and prints", async () => {
    const { page } = till;
    const rows = page.locator("tbody tr");
    const opening = await longestFrameGapDuring(page, async () => {
      await page.locator("nav a[href$='/tags']").click();
      // Waits for the 500th row, so the measured span covers the whole list and not just its
      // beginning.
      await rows.nth(ROWS - 1).waitFor();
    });
    const counting = await longestFrameGapDuring(page, async () => {
      await rows.first().locator("input").fill("2");
      await page.keyboard.press("Tab");
      // Each variant arrived with a quantity of 1. Raising the first to 2 makes 499 + 2 = 501
      // tags, the number the button has to show.
      await page.locator("button", { hasText: String(ROWS + 1) }).waitFor();
    });
    const printing = await longestFrameGapDuring(page, async () => {
      await page.locator("button", { hasText: String(ROWS + 1) }).click();
      // The same total in the status line marks the end of the printing span.
      await page.locator("p[role=status]", { hasText: String(ROWS + 1) }).waitFor({ timeout: 60_000 });
    });
    console.log(`longest wait for a frame: opening ${opening} ms   counting ${counting} ms   printing ${printing} ms`);
    expect(Math.max(opening, counting, printing)).toBeLessThan(250);
  }, 120_000);
});

test.each(["small", "large"] as const)(
  "%s shop: the newest delivery shows within a second",
  async (size) => {
    const till = await startStockedTill(size);
    try {
      const { page, t } = await Cashier.signIn(till);
      const times: number[] = [];
      for (let visit = 0; visit < 5; visit++) {
        await page.locator("nav a").filter({ hasText: t.navHome }).click();
        // Shows that the tags screen is gone before its opening is timed again.
        await page.locator("fieldset").waitFor({ state: "detached" });
        times.push(Math.round(await page.evaluate<number>(TIME_TO_FIRST_ROW)));
      }
      console.log(`from the click to the first row: ${times.join(", ")} ms`);
      recordWait("Tags: opens", { [size]: median(times) }, 1000);
      expect(median(times)).toBeLessThan(1000);
    } finally {
      await till.stop();
    }
  },
  1_200_000,
);

/**
 * Builds the delivery from an opening movement and its variant, so the copies keep every field
 * that isn't replaced. All arrivals share one reference number and the present time, which makes
 * them one delivery and the newest.
 */
function largeDelivery({ office: { archive } }: RunningTill): Write[] {
  const opening = archive.all("stock_movements").find(({ reason }) => reason === "opening")!;
  const variant = archive.get("product_variants", opening.variantId)!;
  const arrival = {
    ...opening,
    reason: "received",
    quantity: 1,
    referenceNumber: "GRN-9",
    occurredAt: new Date().toISOString(),
  } as const;
  // Each place gives a variant and the movement that refers to it, in that order; flattening one
  // level yields 1,000 writes for a single commit.
  return Array.from({ length: ROWS }, (_, place): Write[] => {
    const id = `TAGGED-${place}`;
    // Place 12 gives 626000000012, and the check digit completes a valid EAN-13 that no other
    // place shares.
    const digits = String(626_000_000_000 + place);
    const barcodes = [{ kind: "internal", value: `${digits}${ean13CheckDigit(digits)}` }] as const;
    return [
      ["product_variants", { ...variant, id, sku: id, barcodes }],
      ["stock_movements", { ...arrival, id, variantId: id }],
    ];
  }).flat();
}
