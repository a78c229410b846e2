import { act } from "react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { resolveGarmentDesign } from "#pattern/design/capture.ts";
import { answering, asked, aSet, aTile } from "#pattern/testing/documents.ts";
import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { GarmentDesignDialog } from "#ui/features/tappe/frozen/GarmentDesignDialog.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

const set = aSet({
  isDefault: true,
  groupBindings: [asked("ring-1", "edge")],
  exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: false },
});

/**
 * Freezes a design from one answer and its matching tile. `fields` is spread last, so a test can
 * override any stored value, such as `createdAt` or `templateVersion`.
 */
const version = (designRevision: number, edge: string, fields: Partial<GarmentDesign> = {}) =>
  documentFor("garment_designs", {
    id: `design-${designRevision}`,
    designRevision,
    ...resolveGarmentDesign({ ...answering({ edge }), sets: [set], tiles: [aTile(edge)] }),
    ...fields,
  });

beforeEach(() => {
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.spyOn(URL, "createObjectURL").mockReturnValue("blob:sheet");
  vi.spyOn(URL, "revokeObjectURL").mockReturnValue();
});
// One test moves the clock forward by a year, which must not reach the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function open(versions: readonly GarmentDesign[]) {
  const files: { name: string; text: string }[] = [];
  // Answers `saved: false` after recording the name and decoded text, so an export counts here
  // even though nothing is written.
  standInForHost({
    "export:save-file": ({ suggestedName, bytes }) => {
      files.push({ name: suggestedName, text: new TextDecoder().decode(bytes) });
      return { saved: false };
    },
  });
  const { database } = await openTestTill();
  await database.brands.insert(
    documentFor("brands", { id: "b", countryCode: "IR", calendarSystem: "jalali", deletedAt: "" }),
  );
  const order = { deviceCode: "T3", orderNumber: 46, customerName: "Mina" };
  const screen = renderScreen(
    <GarmentDesignDialog
      versions={versions}
      garment={{ detailNumber: 1 }}
      order={order}
      brand={undefined}
      zone={undefined}
      onClose={() => {}}
    />,
    { database },
  );
  onTestFinished(screen.remove);
  return files;
}

const svgButton = () => [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "SVG");

async function exportSvg() {
  act(() => svgButton()?.click());
  await vi.waitUntil(() => document.querySelector("[aria-busy=false]"), { timeout: 20_000 });
}

test("the newest version is shown first, and an older one exports the same file a year later", async () => {
  const files = await open([version(2, "12"), version(1, "7")]);
  await exportSvg();
  expect(document.body.textContent).toMatch(/\u2068\d+ × \d+\u2069/);
  // The second radio is version 1, because the list is newest first.
  act(() => document.querySelectorAll<HTMLElement>("[role=radio]")[1]?.click());
  await exportSvg();
  vi.setSystemTime(Date.now() + 365 * 86_400_000);
  await exportSvg();

  // Device T3, order 46 and garment 1 give `T3-0046-1`, followed by the revision.
  expect(files.map(({ name }) => name)).toEqual(["T3-0046-1-v2", "T3-0046-1-v1", "T3-0046-1-v1"]);
  expect(files[2]?.text).toBe(files[1]?.text);
});

test("the file has the branch's day in the brand's calendar, not that in London", async () => {
  // 21:00 UTC is 00:30 on 11 March in Tehran, which is 1404-12-20 in the Jalali calendar. In
  // London it is still 10 March, or 1404-12-19.
  const files = await open([version(1, "7", { createdAt: "2026-03-10T21:00:00.000Z" })]);
  // The bar shows before it has read the brand, which decides the time zone.
  await vi.waitFor(async () => {
    // Each retry exports again, so only the last file is compared.
    await exportSvg();
    expect(files.at(-1)?.text).toContain("1404-12-20");
  });
});

test("a version of another sheet layout says so, and offers no export", async () => {
  await open([version(1, "7", { templateVersion: 99 })]);
  expect(document.body.textContent).toContain(WORDS.gdUnavailable);
  expect(svgButton()).toBeUndefined();
});
