/*
 * Follows garments from the counter to their owner along three paths, with the screens of one till
 * on one side and the head office's archive on the other. openShop sets the brand's workflow and
 * returns the shop that the scenarios share; each scenario takes a garment of its own, moves it
 * from station to station and hands it over. Steps that happen on other devices are written
 * straight into the archive. What the till did is read there too, often by waiting, since its work
 * arrives with a delay.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { startTill } from "./running-till.ts";
import { stationsDesk } from "./stations-desk.ts";

const SYNCED = { timeout: 40_000, interval: 100 };

/** Men's work is cut, tried on, and may be redone by another tailor. Women's work goes to one artisan. */
const WORKFLOW = {
  mens: { requiresDesignerStep: true, requiresCuttingStep: true, offersTrial: true, faultToAnotherArtisan: true },
  womens: { requiresDesignerStep: true },
};

async function openShop(country: CountryCode) {
  const till = await startTill({ country });
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const brand = archive.all("brands")[0]!;
  // Only the entries for mens and womens are replaced, each as a whole; the brand's other lines
  // keep their workflow. This comes before signing in, so the rules stand before the first order
  // is taken.
  archive.commit([["brands", { ...brand, businessLineWorkflow: { ...brand.businessLineWorkflow, ...WORKFLOW } }]]);
  const cashier = await Cashier.pairAndSignIn(till, "store_manager");
  const { page, t } = cashier;
  const { actAt, press, confirm, giveTo, ...stations } = stationsDesk(cashier);
  const dialog = stations.dialog();
  const storeId = archive.all("pairing_codes")[0]?.storeId ?? "";
  // The scenarios expect commission, so nobody with agreed pay and no salaried hand designer may
  // be picked. Digital designers may belong to any store, while the others must work in the store
  // of the pairing code.
  const artisans = (role: User["role"]) =>
    archive
      .all("users")
      .filter((user) => user.role === role && user.active && user.compensationModel !== "agreed")
      .filter((user) => role !== "hand_designer" || user.compensationModel !== "salary")
      .filter((user) => role === "digital_designer" || user.storeIds.includes(storeId));

  async function takeGarment(line: BusinessLine) {
    const order = await cashier.takeOrder(line);
    const id = archive.all("order_details").find(({ orderId }) => orderId === order.id)?.id ?? "";
    const tag = formatOrderNumber({ ...order, detailNumber: 1 });
    // Reads the archive anew at each call, because the document changes as the till's work
    // arrives.
    const stored = () => archive.get("order_details", id)!;
    const spells = () => archive.all("designer_assignments").filter(({ orderDetailId }) => orderDetailId === id);
    return {
      tag,
      stored,
      spells,
      at: (station: string, action: string, path?: string) => actAt(station, tag, action, path),
      // Lays the given fields over the garment as it is stored now, and puts it into one commit
      // with the spells. Empty fields leave the garment as it was.
      editAtHeadOffice(fields: Partial<OrderDetail>, ...spellsToo: DesignerAssignment[]) {
        archive.commit([
          ["order_details", { ...stored(), ...fields }],
          ...spellsToo.map((spell) => ["designer_assignments", spell] as const),
        ]);
      },
      // The whole list is compared, so a spell too many, one missing or another order fails as
      // well.
      hasSpells: (...expected: string[]) =>
        vi.waitFor(() => expect(spells().map(describeSpell)).toEqual(expected), SYNCED),
    };
  }

  async function handOver(garment: Awaited<ReturnType<typeof takeGarment>>) {
    await garment.at(t.navShelves, t.shelvesHandOver);
    await confirm(t.shelvesHandOverOne);
    await vi.waitFor(() => expect(garment.stored().status).toBe("delivered"), SYNCED);
    expect(garment.stored().shelfId).toBeUndefined();
  }

  const shoot = (name: string) =>
    page.screenshot({
      path: join(import.meta.dirname, "..", "artefacts", "garment-life", `${country}-${name}.png`),
      animations: "disabled",
    });
  return { till, cashier, t, dialog, artisans, press, confirm, giveTo, takeGarment, handOver, shoot };
}

type Shop = Awaited<ReturnType<typeof openShop>>;

/**
 * Only hand designers are named and judged by pay: a commission of 0 or none at all reads as
 * unpaid. A master's finished spell reads master completed.
 */
const describeSpell = ({ designerName, outcome, commissionAmount, designerRole }: DesignerAssignment) =>
  designerRole === "hand_designer"
    ? `${designerName} ${outcome} ${commissionAmount ? "paid" : "unpaid"}`
    : `${designerRole} ${outcome}`;

async function cutTriedOnAndRedone(shop: Shop) {
  const { cashier, t, dialog, artisans, press, confirm, giveTo } = shop;
  const [maker, other] = artisans("hand_designer") as [User, User];
  const suit = await shop.takeGarment("mens");
  // 86,400,000 milliseconds are one day: the trial was due yesterday, so the garment is looked for
  // among the missed ones.
  suit.editAtHeadOffice({ trialDate: new Date(Date.now() - 86_400_000).toISOString().slice(0, 10) });

  await suit.at(t.navGarments, t.designGiveMasterTitle);
  await giveTo(artisans("master")[0]!);
  await suit.at(t.navDesigners, t.designCuttingDone, t.designPathCutting);
  await press(t.designCuttingDone);
  await giveTo(maker);
  await suit.at(t.navDesigners, t.trialCompleteReady, t.designPathHand);
  await confirm(t.trialCompleteReady);

  await cashier.openScreen(t.navTrials);
  await cashier.button(t.trialsMissed).click();
  await suit.at(t.navTrials, t.trialRecord);
  await cashier.waitForFocus(dialog.getByRole("radio").first());
  // Two presses lead from the first option to the third; before the first has the focus they would
  // go elsewhere.
  await cashier.press("ArrowDown", "ArrowDown");
  await press(t.trialContinue);
  await dialog.getByText(maker.name).click();
  await cashier.enter(dialog.locator("textarea"), "Shorten the sleeves");
  await confirm(t.trialSend);
  await suit.at(t.navShelves, t.shelvesComplete);
  await confirm(t.shelvesComplete);

  // A seam is found open: off the shelf, and to another tailor at the first one's cost.
  await suit.at(t.navShelves, t.shelvesTakeOff);
  await suit.at(t.navGarments, t.designFaultFixTitle);
  await cashier.enter(dialog.getByRole("textbox", { name: t.faultFixQ }), "The left seam is open");
  await giveTo(other, () => cashier.use(dialog.getByRole("radio").first(), "Space"));
  await suit.at(t.navShelves, t.shelvesComplete);
  await confirm(t.shelvesComplete);
  await shop.handOver(suit);

  // In order: the cutting, the sewing, the alteration after the trial, which earns its maker
  // nothing more, and the repair of the seam, which is paid to the other tailor.
  await suit.hasSpells(
    "master completed",
    `${maker.name} completed paid`,
    `${maker.name} completed unpaid`,
    `${other.name} completed paid`,
  );
  // The second spell is the sewing. Matching an array also fixes its length, so exactly one
  // deduction, of the full commission, may stand against it.
  const [, sewing] = suit.spells();
  expect(correctionsOn(shop, sewing)).toMatchObject([{ type: "deduction", amount: sewing?.commissionAmount }]);
}

async function sewnByHandAndBookedTwice(shop: Shop) {
  const { cashier, t, artisans, confirm, giveTo } = shop;
  const [maker, other] = artisans("hand_designer") as [User, User];
  const dress = await shop.takeGarment("womens");
  await dress.at(t.navGarments, t.designGiveAnyTitle);
  await giveTo(maker);
  await dress.at(t.navShelves, t.shelvesComplete);
  await confirm(t.shelvesComplete);
  await shop.handOver(dress);
  await dress.hasSpells(`${maker.name} completed paid`);

  // Another till, which was offline, had given it to somebody else and finished it too.
  const ids = { id: newId(), clientDesignerAssignmentId: newClientId() };
  // A copy of the finished spell with ids of its own and another designer makes two commissions
  // for one garment.
  const twin = { ...dress.spells()[0]!, ...ids, designerId: other.id, designerName: other.name };
  dress.editAtHeadOffice({}, twin);
  await cashier.use(cashier.page.getByRole("link", { name: t.navPayouts }).first());
  const notice = cashier.page.getByRole("alert").filter({ hasText: t.payTwiceTitle });
  await notice.getByText(dress.tag).first().waitFor();
  await shop.shoot("earned-twice");
  expect(await notice.getByRole("listitem").count()).toBe(2);
  await cashier.use(notice.getByRole("button", { name: fill(t.faultActionDeduct, { name: other.name }) }));
  await confirm(t.designCorrectConfirm);
  await notice.waitFor({ state: "detached" });
  // The deduction is made at the till, so the correction on the twin has to be waited for at the
  // head office.
  await vi.waitFor(() => expect(correctionsOn(shop, twin)).toMatchObject([{ amount: twin.commissionAmount }]), SYNCED);
}

async function drawnDigitally(shop: Shop) {
  const { t, artisans, confirm, giveTo } = shop;
  const panel = await shop.takeGarment("womens");
  await panel.at(t.navGarments, t.designGiveAnyTitle);
  await giveTo(artisans("digital_designer")[0]!);
  await panel.hasSpells("digital_designer in_progress");
  // The edit below starts from the stored documents, so both the spell and the status must have
  // arrived; otherwise it would be built on an older state.
  await vi.waitFor(() => expect(panel.stored().status).toBe("with_designer"), SYNCED);

  // Digital designers finish in their own application.
  const finished = { ...panel.spells()[0]!, outcome: "completed", endedAt: new Date().toISOString() } as const;
  panel.editAtHeadOffice({ status: "returned_from_designer" }, finished);
  await panel.at(t.navShelves, t.shelvesShelve);
  await confirm(t.shelvesShelve);
  await shop.handOver(panel);
  await panel.hasSpells("digital_designer completed");
}

const correctionsOn = ({ till }: Shop, spell: DesignerAssignment | undefined) =>
  till.office.archive.all("designer_pay_corrections").filter((row) => row.designerAssignmentId === spell?.id);

// COUNTRIES=IR,PK,AE runs it in all three languages.
test.each((process.env["COUNTRIES"] ?? "IR").split(",") as CountryCode[])(
  "in %s a garment on each path goes from the counter to its owner, and each piece of work is paid once",
  async (country) => {
    // One shop serves all three scenarios, so the errors checked at the end are those of the whole
    // run.
    const shop = await openShop(country);
    await cutTriedOnAndRedone(shop);
    await sewnByHandAndBookedTwice(shop);
    await drawnDigitally(shop);
    expect(shop.till.pageErrors).toEqual([]);
  },
);
