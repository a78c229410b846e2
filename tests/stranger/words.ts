import type { Archive } from "#dev/head-office/archive.ts";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import type { Random } from "#dev/shop/random.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import type { View } from "./view.ts";

/** None of these may look like a missing string: the till shows much of it again. */
const JUNK: readonly string[] = [
  ..."0 -1 -0 0.001 0.5 1.005 007 1e9 1e999 0x1F 1,2,3 1..2 . - 1/0 3½ 101 99999 2147483648".split(" "),
  ..."۱۲۳ ٤٥٫٦ ۱۲/۵ 24:61 00:00 23:59 0000-00-00 9999-12-31 1405/13/32 1900-01-01 +98 T1- 001-0".split(" "),
  ..."( [a- \\ * % $& $' __proto__ constructor toString ../../x CON a:b|c? 👗🧵 ي‌ك ـــ İß".split(" "),
  " a  b ",
  '<img src=x onerror="throw 1">&amp;',
  "'\"; --",
  "\u202Eabc\u200F",
  "\u200C\u200B",
  "a\u0000\u0007b",
  "one\ntwo\tthree",
];

const ODD_NUMBERS = ["0", "0.001", ...[4, 7, 9, 11, 12, 13, 15, 15, 22, 400].map((digits) => "9".repeat(digits))];
const ODD_LENGTHS = ["   ", "W".repeat(70), "W".repeat(260), "سوزن دوزی ".repeat(600), `a${"🧵".repeat(600)}`];
const NUMERIC = /numeric|decimal|number/;

/** Most junk never gets past a box for numbers, so it is mostly given numbers. */
export function junkText(accepts: string, random: Random): string {
  if (NUMERIC.test(accepts)) return random.pick(random.chance(0.75) ? ODD_NUMBERS : JUNK);
  return random.pick(random.pick([JUNK, JUNK, ODD_LENGTHS, ODD_LENGTHS, ODD_NUMBERS]));
}

const NAMES = ["Sara", "مریم", "عائشہ خان", "Blue trim", "لباس عید"];

/** What somebody who knows the shop would type into a box, guessed from the keys of its label and from its type. */
export function plausibleText(label: string, accepts: string, archive: Archive, random: Random): string {
  const phone = () =>
    random.pick(
      archive
        .all("customers")
        .map((customer) => customer.phone)
        .concat("0"),
    );
  const ticket = () => random.pick(archive.all("orders").slice(-25).map(formatOrderNumber).concat("1"));
  const barcode = () =>
    random.pick(
      archive
        .all("product_variants")
        .map(({ barcodes, sku }) => barcodes[0]?.value ?? sku ?? "")
        .concat("1"),
    );

  if (/phrase/i.test(label)) return "a long and secret phrase";
  if (accepts.includes("password")) return STAFF_PASSWORD;
  if (/username/i.test(label)) return random.pick(archive.all("users").slice(0, 3)).username ?? "";
  if (/customer\w*search/i.test(label)) return phone();
  if (/goods|tags|cloth|scanCart|exchange/i.test(label) && /scan|search/i.test(label)) return barcode();
  if (/scan|search|find|lookup|ticket/i.test(label)) return random.pick([ticket, ticket, ticket, phone, barcode])();
  if (/phone|tel/i.test(label + accepts)) return phone().slice(0, -4) + random.whole(1000, 9999);
  if (/time/i.test(label + accepts)) return `${random.whole(10, 19)}:${random.whole(10, 59)}`;
  if (/mail/i.test(label + accepts)) return "sara@example.com";
  if (NUMERIC.test(accepts)) return String(random.pick([1, 2, 3, 12, 30, 30, 45, 500]));
  return `${random.pick(NAMES)} ${random.whole(1, 99)}`;
}

/** A text of the dictionaries. Several keys may share it. */
export interface Wording {
  readonly english: string;
  readonly keys: string;
}

/** Returns a function that recognises the texts of a language, so that the walk knows a control in all three. */
export function wordingFinder(language: string): (text: string) => Wording | undefined {
  const english: Readonly<Record<string, string>> = stringsFor("en");
  const found = new Map<string, Wording | undefined>();
  for (const [key, text] of Object.entries<string>(stringsFor(language))) {
    found.set(text, { english: english[key] ?? key, keys: `${found.get(text)?.keys ?? ""} ${key}` });
  }
  const templates = [...found]
    .map(([text, wording]) => ({ wording, pieces: text.split(/\{\w+\}/).map((piece) => piece.trim()) }))
    .filter(({ pieces }) => pieces.length > 1 && pieces.join("").length > 3)
    .sort((a, b) => b.pieces.join("").length - a.pieces.join("").length);
  return (text) => {
    if (!found.has(text)) {
      found.set(text, templates.find(({ pieces }) => pieces.every((piece) => text.includes(piece)))?.wording);
    }
    return found.get(text);
  };
}

const LEFT_OVER = /\{[A-Za-z]+\}|undefined|NaN|Infinity|∞|\bnull\b|\[object |Invalid Date|\de\+\d/;

export function isBrokenText(text: string, { language, hasMarks }: View): boolean {
  const t = stringsFor(language);
  // This message refers to marked fields, so it is wrong when nothing is marked.
  if (text.includes(t.errorValidationFailed)) return !hasMarks;
  return LEFT_OVER.test(text) || text.includes(t.errorUnexpected) || text.includes(t.screenFailedTitle);
}
