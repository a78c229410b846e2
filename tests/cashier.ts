import type { Locator } from "playwright-core";
import { vi } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { isShopifyLinked } from "#shared/business/stock/goods-verdicts.ts";
import { computeOnHand } from "#shared/business/stock/ledger.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { type Strings, stringsFor } from "#ui/strings/string-table.ts";
import type { RunningTill } from "./running-till.ts";
import { collectionsPulled } from "./stocked-till.ts";

interface Person {
  readonly username?: string;
  readonly languageCode?: LanguageCode;
}

/**
 * A person at a running till, who uses the keyboard only and reads the till's language:
 *
 *     const cashier = await Cashier.pairAndSignIn(await startTill({ country: "PK" }));
 *     const order = await cashier.takeOrder("mens");   // head office's copy of it
 */
export class Cashier {
  readonly till: RunningTill;
  readonly language: LanguageCode;
  readonly t: Strings;

  private constructor(till: RunningTill, language: LanguageCode) {
    this.till = till;
    this.language = language;
    this.t = stringsFor(language);
  }

  /** Returns a cashier for whoever is signed in already. */
  static at(till: RunningTill, language: LanguageCode): Cashier {
    return new Cashier(till, language);
  }

  /** Pairs a new till with the first branch. */
  static pairAndSignIn(till: RunningTill, role = "cashier"): Promise<Cashier> {
    return Cashier.pairAndSignInAs(till, personWith(till, role), till.office.pairingCodes[0]?.code ?? "");
  }

  static async pairAndSignInAs(till: RunningTill, person: Person, pairingCode: string): Promise<Cashier> {
    await till.page.getByRole("textbox").fill(pairingCode);
    await till.page.keyboard.press("Enter");
    const cashier = await Cashier.signInAs(till, person);
    await cashier.waitUntilPulled();
    return cashier;
  }

  static signIn(till: RunningTill, role = "cashier"): Promise<Cashier> {
    return Cashier.signInAs(till, personWith(till, role));
  }

  static async signInAs(till: RunningTill, { username = "", languageCode = "en" }: Person): Promise<Cashier> {
    const cashier = new Cashier(till, languageCode);
    await Cashier.enterPassword(till, username);
    await cashier.waitForShell();
    return cashier;
  }

  /** Fills in the sign-in screen, without waiting for what follows. */
  static async enterPassword(till: RunningTill, username = ""): Promise<void> {
    const cashier = new Cashier(till, "en");
    await till.page.locator("input[type=password]").waitFor();
    await cashier.enter(till.page.getByRole("textbox").first(), username, "Tab");
    await cashier.type(STAFF_PASSWORD, "Enter");
  }

  // ── Keys and controls ──────────────────────────────────────────────────────

  get page() {
    return this.till.page;
  }

  get dialog(): Locator {
    return this.page.getByRole("dialog");
  }

  get scanBox(): Locator {
    return this.page.locator("#goods-scan-box input");
  }

  button(name: string): Locator {
    return this.page.getByRole("button", { name });
  }

  async press(...keys: readonly string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  /** Types wherever the focus is, as fast as a scanner. */
  async type(text: string, ...thenKeys: readonly string[]): Promise<void> {
    await this.page.keyboard.type(text);
    await this.press(...thenKeys);
  }

  /** Stands for the presses of Tab that lead to the control, and fails where none would. */
  async reach(control: Locator): Promise<void> {
    await control.and(this.page.locator(":not(:disabled, [tabindex='-1'])")).focus();
  }

  async use(control: Locator, key = "Enter"): Promise<void> {
    await this.reach(control);
    await this.press(key);
  }

  async enter(box: Locator, text: string, ...thenKeys: readonly string[]): Promise<void> {
    await this.reach(box);
    await this.press("Control+A");
    await this.type(text, ...thenKeys);
  }

  /** If it waits in vain, the error shows what has the focus, and then each dialog that is there. */
  async waitForFocus(control: Locator): Promise<void> {
    try {
      await control.and(this.page.locator(":focus")).waitFor();
    } catch (error) {
      throw new Error(`The focus is elsewhere:\n${await this.page.evaluate<string>(FOCUS_AND_DIALOGS)}`, {
        cause: error,
      });
    }
  }

  waitForShell(): Promise<void> {
    return this.page.getByRole("link", { name: this.t.navNewOrder }).first().waitFor();
  }

  /** Opens a screen from the menu. */
  async openScreen(name: string): Promise<void> {
    await this.use(this.page.getByRole("link", { name, exact: true }).first());
    await this.page.getByRole("heading", { level: 1, name }).waitFor();
  }

  /** Scans the ticket into the finder, and goes on to the order's own page. */
  async openOrder(ticket: string): Promise<void> {
    const finder = this.page.getByRole("dialog", { name: this.t.orderFinderTitle });
    await this.press("F2");
    await this.waitForFocus(finder.locator("input"));
    await this.type(ticket, "Enter");
    await this.use(finder.getByRole("link", { name: this.t.orderOpenTicket }));
    await finder.waitFor({ state: "detached" });
    await this.page.getByRole("heading", { level: 1, name: ticket }).waitFor();
  }

  /** Hands the till to a colleague, without signing out. */
  async switchTo(name: string): Promise<void> {
    await this.press("Control+U");
    await this.use(this.dialog.getByRole("button", { name }));
    await this.enter(this.dialog.getByLabel(this.t.switchPassword), STAFF_PASSWORD, "Enter");
    await this.dialog.waitFor({ state: "detached" });
  }

  /** Signing in does not wait for the first replication to end. */
  async waitUntilPulled(): Promise<void> {
    await vi.waitUntil(async () => (await collectionsPulled(this.page)) >= COLLECTION_NAMES.length, {
      ...WAIT,
      // Looking takes as long as pulling a page of documents.
      interval: 250,
    });
  }

  // ── Taking an order ────────────────────────────────────────────────────────

  /** One garment, or one piece of goods, paid in full. Returns the order once head office has it. */
  async takeOrder(line: BusinessLine) {
    await this.openNewOrder();
    await this.chooseLine(line);
    await this.findCustomer(this.customers()[0]?.phone ?? "");
    if (line === "retail") await this.scan(this.piecesForSale()[0]?.barcode ?? "");
    else await this.addGarment();
    await this.openPayment();
    return this.orderAtHeadOffice(await this.confirmPayment());
  }

  async openNewOrder(): Promise<void> {
    await this.press("F1");
    await this.button(this.t.orderTake).waitFor();
  }

  async chooseLine(line: BusinessLine): Promise<void> {
    const select = this.page.locator("#order-business-line");
    const name = businessLineLabel(line, this.t);
    if ((await select.innerText()).trim() === name) return;
    await this.reach(select);
    await this.chooseOption(name);
  }

  async findCustomer(phone: string): Promise<void> {
    await this.enter(this.page.getByLabel(this.t.orderCustomerSearch), phone);
    await this.page.getByRole("button").filter({ hasText: phone }).waitFor();
    await this.press("ArrowDown", "Enter");
    await this.button(this.t.orderChangeCustomer).waitFor();
  }

  async scan(barcode: string): Promise<void> {
    await this.page.getByRole("region", { name: this.t.goodsModeGoods }).getByRole("listitem").first().waitFor();
    await this.enter(this.scanBox, barcode, "Enter");
  }

  /** Leaves the form as it opens. */
  async addGarment(): Promise<void> {
    await this.use(this.button(this.t.orderAddGarment));
    await this.page.locator("[id^=garment-field-]").first().waitFor();
  }

  /** Adds a length of stock cloth to the open garment. */
  async cutCloth(sku: string, length: string): Promise<void> {
    const section = this.page.locator("#garment-field-__cloth__");
    await this.use(section.getByRole("button", { name: this.t.clothModeStock, exact: true }), "Space");
    await this.enter(section.getByPlaceholder(this.t.clothFindLabel), sku);
    await this.use(section.getByRole("button").filter({ hasText: sku }).first());
    await section.locator("input[inputmode=decimal]:focus").waitFor();
    await this.type(length, "Tab");
  }

  /** Presses F10, and fills in each missing value that the till leads to, until the payment dialog opens. */
  async openPayment(): Promise<void> {
    const payment = this.page.getByRole("dialog", { name: this.t.paymentTitle });
    const question = this.page.getByRole("dialog", { name: this.t.profileUseTitle });
    const missing = this.page.locator("[id^=garment-field-]:has([aria-invalid=true], [data-invalid=true]) :focus");
    const answer = payment.or(question).or(missing).first();
    await vi.waitUntil(async () => {
      if (await payment.isVisible()) return true;
      if (await question.isVisible()) await this.press("Escape");
      else if ((await missing.count()) === 0) {
        await this.press("F10");
        // The till ignores the next key while it checks the order, and a second F10 would make it check again.
        await answer.waitFor({ timeout: 3000 }).catch(() => {});
      }
      // A slow page may show for a moment that the value is still missing.
      else if (await missing.and(this.page.locator("input, textarea")).count()) await this.press("Control+A", "3", "0");
      else if (await missing.and(this.page.getByRole("combobox")).count()) await this.chooseLastOption();
      else await this.press("Space");
      return false;
    }, WAIT);
    await payment.locator("input:focus").waitFor();
  }

  /** Chooses the named option of the focused select. */
  async chooseOption(name: string): Promise<void> {
    const options = this.page.getByRole("option", { disabled: false });
    await this.press("Enter");
    await this.page.locator("[role=option]:focus").waitFor();
    await this.press("Home");
    // The focus follows a frame after the key. A key before that would pass the option.
    for (let at = 0; ; at++) {
      await this.waitForFocus(options.nth(at));
      if ((await options.nth(at).innerText()).trim() === name) break;
      await this.press("ArrowDown");
    }
    await this.press("Enter");
    await this.page.getByRole("listbox").waitFor({ state: "hidden" });
  }

  /** Chooses the last option of the focused select. */
  async chooseLastOption(): Promise<void> {
    await this.press("Enter");
    await this.page.locator("[role=option]:focus").waitFor();
    await this.press("End");
    await this.waitForFocus(this.page.getByRole("option").last());
    await this.press("Enter");
    await this.page.getByRole("listbox").waitFor({ state: "hidden" });
  }

  /** Confirms the dialog as it stands, and returns the printed number of the order. */
  async confirmPayment(): Promise<string> {
    await this.press("Enter");
    await this.dialog.waitFor({ state: "detached" });
    return this.page.locator("[data-slot=taken-number]").innerText();
  }

  // ── What head office knows ─────────────────────────────────────────────────

  /** Customers without saved measurements come first, so that no dialog opens by itself. */
  customers() {
    const { archive } = this.till.office;
    const measured = new Set(archive.all("customer_profiles").map(({ customerId }) => customerId));
    const live = archive.all("customers").filter(({ deletedAt }) => deletedAt === "");
    return live.sort((a, b) => Number(measured.has(a.id)) - Number(measured.has(b.id)));
  }

  /** Variants that are sold by the piece and can be scanned, those with the most stock at this branch first. */
  piecesForSale() {
    const { archive } = this.till.office;
    const storeId = firstStoreId(this.till);
    const ledgers = groupBy(
      archive.all("stock_movements").filter((row) => row.storeId === storeId),
      (row) => row.variantId,
    );
    const pieces = archive.all("product_variants").flatMap((variant) => {
      const product = archive.get("products", variant.productId);
      const barcode = variant.barcodes[0]?.value;
      if (!barcode || !variant.active || !variant.tracked || product?.status !== "active" || product.unit !== "pcs")
        return [];
      if (isShopifyLinked({ product, variant })) return [];
      return { product, variant, barcode, onHand: computeOnHand(ledgers.get(variant.id) ?? []) };
    });
    return pieces.sort((a, b) => b.onHand - a.onHand);
  }

  /** Waits until head office has the order and a line of it. */
  orderAtHeadOffice(number: string) {
    const { archive } = this.till.office;
    return vi.waitUntil(() => {
      const order = archive.all("orders").find((one) => formatOrderNumber(one) === number);
      return archive.all("order_details").some(({ orderId }) => orderId === order?.id) && order;
    }, WAIT);
  }
}

const FOCUS_AND_DIALOGS = `[document.activeElement, ...document.querySelectorAll("[role=dialog], [role=alertdialog]")]
  .map((element) => element?.cloneNode().outerHTML + element?.textContent.slice(0, 80))
  .join("\\n")`;

const WAIT = { timeout: 40_000, interval: 50 };

const firstStoreId = ({ office }: RunningTill): string => office.archive.all("pairing_codes")[0]?.storeId ?? "";

export function personWith({ office }: RunningTill, role: string) {
  const person = office.signIns.find((one) => one.role === role);
  if (!person) throw new Error(`The sample shop has no ${role}.`);
  return person;
}
