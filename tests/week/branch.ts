import { expect, onTestFinished, vi } from "vitest";
import { startFiscalProgram } from "#dev/fiscal/program.ts";
import { changed } from "#dev/head-office/devices.ts";
import type { HeadOffice } from "#dev/head-office/start.ts";
import { Cashier } from "../cashier.ts";
import { MovableClock } from "../movable-clock.ts";
import { canPrint, startPrintServer } from "../print-server.ts";
import { type RunningTill, startSecondTill, startTill } from "../running-till.ts";
import { Books, type Ticket } from "./books.ts";
import { keepPapers } from "./papers.ts";

/** Generous, for a busy machine. */
export const LONG_WAIT = { timeout: 90_000, interval: 100 };

export type Branch = Awaited<ReturnType<typeof openBranch>>;

/** The Lahore shop's second branch, which declares to the FBR, on its first morning: goods on the shelves, and no trade yet. */
export async function openBranch(firstDay: string) {
  const clock = new MovableClock(inLahore(firstDay, "10:00"));
  onTestFinished(() => clock.stop());
  // Without our print server, the week's receipts must not come out of the machine's own printer.
  vi.stubEnv("CUPS_SERVER", "/no-print-server");
  const [printers, fiscalProgram] = await Promise.all([
    canPrint() ? startPrintServer() : undefined,
    startFiscalProgram(),
  ]);
  onTestFinished(() => printers?.stop());
  onTestFinished(() => fiscalProgram.stop());
  vi.stubEnv("KORVANEST_DEV_FBR_ORIGIN", fiscalProgram.origin);

  const first = await startTill({ country: "PK", size: "empty", clock });
  onTestFinished(() => first.stop());
  const { office } = first;
  const { id: pairingCode = "", storeId = "" } = office.archive.all("pairing_codes")[1] ?? {};
  transferStaff(office, storeId);

  const tills: RunningTill[] = [];
  async function install(till: RunningTill, username: string): Promise<Cashier> {
    tills.push(till);
    const cashier = await Cashier.pairAndSignInAs(till, { username, languageCode: "en" }, pairingCode);
    await till.invoke("print:set-routing", { documentType: "customer_receipt", deviceName: "Roll" });
    return cashier;
  }

  async function addTill(username: string): Promise<Cashier> {
    const till = await startSecondTill(first);
    onTestFinished(() => till.stop());
    return install(till, username);
  }

  const books = new Books();
  return {
    office,
    storeId,
    fiscalProgram,
    books,
    /** `undefined` where the print server cannot run. */
    papers: printers && keepPapers(printers, books),
    /** The phone numbers that were registered. */
    customers: new Set<string>(),
    firstTill: await install(first, "imran"),
    addTill,
    /** Also those that are switched off or dead. */
    tills: tills as readonly RunningTill[],
    /** By username. */
    person: (name: string) => office.archive.all("users").find(({ username }) => username === name)!,

    turnTo: async (day: string, time: string): Promise<void> => {
      books.today = day;
      await clock.set(inLahore(day, time));
    },
    cutLine: () => office.setFaults([{ kind: "gone" }]),
    mendLine: () => office.setFaults([]),
  };
}

const inLahore = (day: string, time: string): string => `${day}T${time}:00+05:00`;

export async function switchOn(...cashiers: readonly Cashier[]): Promise<void> {
  await Promise.all(cashiers.map((cashier) => cashier.till.start().then(() => cashier.waitForShell())));
}

/** Not while an invoice is on its way to the fiscal program: a person would have to settle that one. */
export async function pullPlug(branch: Branch, ...cashiers: readonly Cashier[]): Promise<void> {
  await untilDeclared(branch);
  await Promise.all(cashiers.map(({ till }) => till.crash()));
}

/** Waits until the fiscal program has every visit, and the tills have stored its answers. */
export async function untilDeclared({ fiscalProgram, books, tills }: Branch): Promise<void> {
  await vi.waitFor(() => {
    expect(fiscalProgram.accepted).toHaveLength(books.visits.length);
    const answers = tills.flatMap((till) => till.log().match(/fiscal record sent to the IMS.*/g) ?? []).join();
    for (const { USIN } of fiscalProgram.accepted) expect(answers).toContain(USIN);
  }, LONG_WAIT);
}

/** Waits until the till has heard that the order has this status. */
export async function untilKnown(cashier: Cashier, { number }: Ticket, status: string): Promise<void> {
  await cashier.openOrder(number);
  await cashier.page.getByRole("heading", { level: 1, name: status }).waitFor();
}

/** Waits until head office has all that the tills wrote, and nothing was refused. */
export async function sendEverything(...cashiers: readonly Cashier[]): Promise<void> {
  const send = async (cashier: Cashier) => {
    const { page, t } = cashier;
    const count = (label: string) => page.locator(`p:text-is("${label}") + p`).innerText();
    await cashier.openScreen(t.navSync);
    await expect
      .poll(() => Promise.all([t.syncWaitingCard, t.syncRefusedCard].map(count)), LONG_WAIT)
      .toEqual(["0", "0"]);
  };
  await Promise.all(cashiers.map(send));
}

/** Everybody works here this week, and reads English. */
function transferStaff({ archive }: HeadOffice, storeId: string): void {
  const staff = archive.all("users").filter(({ role }) => role !== "brand_admin");
  archive.commit(staff.map((person) => ["users", changed(person, { storeIds: [storeId], languageCode: "en" })]));
}
