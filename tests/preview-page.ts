import { mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { vi } from "vitest";
import type { Cashier } from "./cashier.ts";

/** Starts an order with one embroidered garment. Its line has no picture layers, so the preview shows the sheet. */
export async function startEmbroideredGarment(cashier: Cashier) {
  await cashier.openNewOrder();
  await cashier.chooseLine("tappe");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.addGarment();
  return findSheet(cashier);
}

/** Finds the open embroidered garment's preview. `stripBox` is the input for the default design's first strip. */
export async function findSheet(cashier: Cashier) {
  const { page, t, till } = cashier;
  const pane = page.getByRole("complementary", { name: t.previewTitle });
  await pane.getByRole("button", { name: t.tappeViewSet, exact: true, pressed: true }).waitFor();

  const { archive } = till.office;
  const defaultSet = archive.all("tappe_sets").find(({ isDefault }) => isDefault);
  const fieldId = defaultSet?.groupBindings.find(({ groupId }) => groupId === "ring-1")?.fieldId ?? "";
  const group = archive.get("attribute_groups", archive.get("attribute_fields", fieldId)?.groupId ?? "");
  if (!defaultSet || !group) throw new Error("The sample shop's default design asks for no strip.");
  const stripBox = page.locator(`#garment-field-${fieldId} input`);
  if (!(await stripBox.isVisible()))
    await cashier.use(page.getByRole("button", { name: group.label, expanded: false }));

  const sheet = pane.getByRole("img", { name: t.tappeSheetAlt });
  const drawnSheet = sheet.and(page.locator("[aria-busy=false]"));
  return { pane, defaultSet, fieldId, stripBox, drawnSheet };
}

/** Saves the sheet with the export bar that the keyboard can reach, and returns the file. */
export async function exportedFile(cashier: Cashier, kind: "svg" | "png" | "ai"): Promise<Buffer> {
  const { page, till } = cashier;
  const folder = mkdtempSync(join(till.userData, "export-"));
  const file = join(folder, `sheet.${kind}`);
  till.answerDialogs(file);
  const button = page.getByRole("button", { name: kind === "ai" ? ".ai" : kind.toUpperCase(), exact: true });
  await cashier.use(button);
  await vi.waitUntil(() => readdirSync(folder).length > 0, { timeout: 40_000 });
  await page.locator("[aria-busy=false]").filter({ has: button }).waitFor();
  return readFileSync(file);
}
