import { expect, test } from "vitest";
import { backupDesk } from "./backup-desk.ts";
import { stationsDesk } from "./stations-desk.ts";
import { auditFiscalProgram, auditHeadOffice, auditPapers, auditTill } from "./week/audit.ts";
import { closeDay, payOut, punch } from "./week/back-office.ts";
import type { Goods, Ticket } from "./week/books.ts";
import { openBranch, pullPlug, sendEverything, switchOn, untilDeclared, untilKnown } from "./week/branch.ts";
import {
  cancelOrder,
  checkOut,
  type Customer,
  handOver,
  resume,
  tagOf,
  takeAdvance,
  takeBack,
  takeOrder,
  type OrderRequest,
  enterOrder,
} from "./week/counter.ts";

/*
 * A week at a branch in Lahore, on two tills. The front till is Imran's, the manager's, and stays on overnight. The side
 * till is Hira's, and is switched off every night. Whatever is done goes into books that the test keeps itself
 * (week/books.ts), and on Saturday everybody's figures are held against them (week/audit.ts).
 */

const WEEK = ["2026-03-02", "2026-03-03", "2026-03-04", "2026-03-05", "2026-03-06"] as const;
const [MONDAY, TUESDAY, WEDNESDAY, THURSDAY, FRIDAY] = WEEK;
const SATURDAY = "2026-03-07";

const BOSKI = { sku: "BK", barcode: "2000000200019", price: 3_400, openingStock: 56 };
const LINING = { sku: "AS", barcode: "2000000400013", price: 260, openingStock: 30 };
const LACE = { sku: "LR", barcode: "2000000500010", price: 450, openingStock: 21 };
const CUFFLINKS = { sku: "CL", barcode: "2000000600017", price: 1_200, openingStock: 10 };

const AHMED = { name: "Ahmed Khan", phone: "03001234567" };
const AYESHA = { name: "Ayesha Malik", phone: "03217654321" };
const ZAINAB = { name: "Zainab Butt", phone: "03335550123" };

const SUIT: OrderRequest = { customer: AHMED, line: "mens", garment: { "شلوار قمیض": 2_600 }, cloth: [BOSKI, 3.5] };
const KURTA = { customer: AHMED, line: "mens", garment: { "کرتا پاجامہ": 2_400 }, cloth: [BOSKI, 2] } as const;
const DRESS: OrderRequest = {
  customer: AYESHA,
  line: "womens",
  garment: { "سادہ سوٹ": 2_200, پائپنگ: 350 },
  cloth: [LINING, 2.5],
  trialOn: THURSDAY,
};
const EMBROIDERY: OrderRequest = {
  customer: ZAINAB,
  line: "tappe",
  garment: { "گلا اور جیب": 8_500, "ریشمی دھاگا": 1_500 },
  strip: "103",
};
const buys = (customer: Customer, ...goods: readonly Goods[]): OrderRequest => ({ customer, line: "retail", goods });

test("after a week in the shop, everybody agrees on the money and the stock", async () => {
  const branch = await openBranch(MONDAY);
  const { books, office, fiscalProgram, person, turnTo } = branch;
  const front = branch.firstTill;
  let side = await branch.addTill("hira");
  const { t } = front;
  const workshop = stationsDesk(front);
  const [hira, imran, cutter] = [person("hira"), person("imran"), person("rafiq")];
  const [akram, shabbir, razia] = [person("akram"), person("shabbir"), person("razia")];

  async function morning(day: string): Promise<void> {
    await turnTo(day, "11:00");
    if (day !== MONDAY) await switchOn(side);
    await punch(side, hira, "in");
  }

  async function evening(): Promise<void> {
    await turnTo(books.today, "21:00");
    await punch(side, hira, "out");
    await sendEverything(front, side);
    await side.till.quit();
  }

  async function passFromCutter(ticket: Ticket, tailor: typeof cutter): Promise<void> {
    await workshop.actAt(t.navDesigners, tagOf(ticket), t.designCuttingDone, t.designPathCutting);
    await workshop.press(t.designCuttingDone);
    await workshop.giveTo(tailor);
  }

  // Monday: a suit with cloth from the shelf, a dress that is to be tried on, and some trimmings.
  await morning(MONDAY);
  const suit = await takeOrder(branch, front, SUIT, { cash: 5_000 });
  const dress = await takeOrder(branch, side, DRESS, { card: 1_000 });
  const trimmings = await takeOrder(branch, side, buys(AHMED, LACE, LACE, LACE, CUFFLINKS), {
    cash: 2_000,
    card: 550,
  });
  await evening();
  await closeDay(branch, front);

  // Tuesday: the line is down all day. The power fails as Zainab is about to pay, and again once the cutter has his work.
  await morning(TUESDAY);
  await Promise.all([untilKnown(front, dress, t.orderStatusPending), untilKnown(side, suit, t.orderStatusPending)]);
  branch.cutLine();
  await enterOrder(branch, front, EMBROIDERY);
  await pullPlug(branch, front);
  await switchOn(front);
  await resume(front, EMBROIDERY);
  const embroidery = await checkOut(branch, front, EMBROIDERY, { bank_transfer: 4_000 });
  const kurta = await takeOrder(branch, side, KURTA, { cash: 3_000 });
  await takeAdvance(branch, side, suit, { cash: 2_000 });
  for (const ticket of [suit, dress]) {
    await workshop.actAt(t.navGarments, tagOf(ticket), t.designGiveMasterTitle);
    await workshop.giveTo(cutter);
  }
  await pullPlug(branch, front, side);
  branch.mendLine();
  await switchOn(front, side);
  await evening();
  await closeDay(branch, front);

  // Wednesday: the tailors get their work, and Ahmed asks Imran to take back a roll of lace and cancel the kurta.
  // The fiscal program is down when Zainab pays more. Imran sells until after midnight, and forgets to close the day.
  await morning(WEDNESDAY);
  await passFromCutter(suit, akram);
  await passFromCutter(dress, shabbir);
  await workshop.actAt(t.navGarments, tagOf(embroidery), t.designGiveAnyTitle);
  await workshop.giveTo(razia);
  await takeBack(branch, front, trimmings, LACE);
  await cancelOrder(branch, front, kurta, KURTA.cloth);
  await untilDeclared(branch);
  await fiscalProgram.stop();
  await takeAdvance(branch, side, embroidery, { cash: 2_500 });
  await evening();
  await fiscalProgram.resume();
  await turnTo(THURSDAY, "00:20");
  await takeOrder(branch, front, buys(ZAINAB, CUFFLINKS, CUFFLINKS), { cash: 2_400 });

  // Thursday: the dress fits. With the line down again, the side till makes a sale and a backup, and then dies for good.
  await morning(THURSDAY);
  await closeDay(branch, front, WEDNESDAY);
  await workshop.actAt(t.navDesigners, tagOf(dress), t.trialCompleteReady, t.designPathHand);
  await workshop.confirm(t.trialCompleteReady);
  books.payOf(shabbir.name).earned += 1_071; // 42 % of the sewing, and nothing of the cloth
  await workshop.actAt(t.navTrials, tagOf(dress), t.trialRecord);
  await front.use(front.dialog.getByRole("radio").first(), "Space");
  await workshop.press(t.trialContinue);
  await workshop.press(t.trialPutOnShelf);
  await workshop.confirm(t.shelvesShelve);

  branch.cutLine();
  await takeOrder(branch, side, buys(ZAINAB, LACE, LACE, LACE, LACE), { card: 1_800 });
  await untilDeclared(branch);
  await side.switchTo(imran.name);
  const oldDesk = backupDesk(side.till, "en");
  await oldDesk.openScreen();
  await oldDesk.setUp();
  const backup = await oldDesk.backUp();
  await pullPlug(branch, side);
  branch.mendLine();

  side = await branch.addTill("imran");
  const newDesk = backupDesk(side.till, "en");
  await newDesk.openScreen();
  await newDesk.prepareRestore(backup, oldDesk.folder);
  await newDesk.restore();
  await evening();
  await closeDay(branch, front);

  // Friday: both garments go home, the dress from the new till while the line is down. Akram draws some of his pay.
  await morning(FRIDAY);
  await workshop.actAt(t.navShelves, tagOf(suit), t.shelvesComplete);
  await workshop.confirm(t.shelvesComplete);
  books.payOf(akram.name).earned += 1_170; // 45 %
  await workshop.actAt(t.navShelves, tagOf(embroidery), t.shelvesComplete);
  await workshop.confirm(t.shelvesComplete);
  books.payOf(razia.name).earned += 900; // her rate for a piece
  await handOver(branch, front, suit, { cash: 2_500, bank_transfer: 5_000 });
  await untilKnown(side, dress, t.orderStatusReadyForDelivery);
  branch.cutLine();
  await handOver(branch, side, dress, { cash: 2_200 });
  await payOut(branch, front, akram, 1_000);
  await takeOrder(branch, side, buys(AHMED, LACE), { cash: 450 });
  await pullPlug(branch, side);
  await switchOn(side);
  branch.mendLine();
  await evening();
  await closeDay(branch, front);

  // Saturday: the audit.
  await turnTo(SATURDAY, "10:00");
  await switchOn(side);
  await sendEverything(front, side);
  await Promise.all([auditTill(branch, front, WEEK), auditTill(branch, side, WEEK)]);
  auditHeadOffice(branch, WEEK);
  await auditFiscalProgram(branch);
  if (branch.papers) auditPapers(branch, branch.papers.kept);

  const { archive } = office;
  expect(archive.all("garment_designs").flatMap(({ tiles }) => tiles.map(({ code }) => code))).toContain(
    EMBROIDERY.strip,
  );
  const garments = archive.all("order_details").filter(({ goodsLine }) => !goodsLine);
  expect(garments.toSorted((a, b) => a.createdAt.localeCompare(b.createdAt))).toMatchObject([
    { status: "delivered" },
    { status: "delivered", trials: [{ outcome: "fits" }] },
    { status: "ready_for_delivery" },
    { status: "cancelled" },
  ]);
  const punches = archive.all("time_punches").filter(({ storeId }) => storeId === branch.storeId);
  expect(punches.map(({ businessDate, kind, at }) => [businessDate, kind, new Date(at).getUTCHours() + 5])).toEqual(
    WEEK.flatMap((day) => [
      [day, "in", 11],
      [day, "out", 21],
    ]),
  );
  expect(branch.tills.flatMap(({ pageErrors }) => pageErrors)).toEqual([]);
}, 1_200_000);
