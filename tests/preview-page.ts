import type { Cashier } from "./cashier.ts";

/** Starts an order with one embroidered garment, and turns its preview to the sheet. */
export async function startEmbroideredGarment(cashier: Cashier) {
  const { page, t, till } = cashier;
  await cashier.openNewOrder();
  await cashier.chooseLine("tappe");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.addGarment();
  const pane = page.getByRole("complementary", { name: t.previewTitle });
  await pane.getByRole("button", { name: t.tappeViewSet, exact: true }).press("Enter");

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
