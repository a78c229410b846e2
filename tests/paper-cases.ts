import type { PrintDocument, PrintJob } from "#bridge/print-job.ts";
import { FBR_NUMBER, samplePapers, TRACKING } from "#bridge/testing/sample-papers.ts";
import { garment } from "#shared/business/testing/documents.ts";
import { composeGarmentTicket } from "#ui/papers/order-jobs.ts";
import { contextOf } from "#ui/papers/testing/contexts.ts";

interface PaperCase {
  readonly name: string;
  readonly documents: readonly PrintDocument[];
  readonly printer?: "Roll" | "Labels";
  readonly size: string;
  /** What a scanner must read on each page; so also how many pages there are. */
  readonly codesByPage: readonly (readonly string[])[];
}

const SIZES = { a4: "210x297", a5: "148x210", a6: "105x148", letter: "216x279", label50: "50x48", roll80: "80x297" };
type Paper = keyof typeof SIZES;
const [ORDER, GARMENT] = ["CODE-128:T3-0046", "CODE-128:T3-0046-2"];
const [TRACK, FBR, EAN] = [`QR-Code:${TRACKING}`, `QR-Code:${FBR_NUMBER}`, "EAN-13:6260000000019"];
const times = <T>(count: number, value: T): T[] => Array.from({ length: count }, () => value);

/** Fourteen answers, one of which names the design, its codes, and the boxes for the print size. */
function fullPatternTicket(language: PrintJob["language"]): PrintDocument {
  const { heading, rows, footer } = samplePapers(language).workTicket;
  const appliedAttributes = times(7, rows.slice(0, 2))
    .flat()
    .map(({ label = "", values }, ordinal) => {
      const answer = {
        fieldId: `field${ordinal}`,
        inputType: "TEXT" as const,
        ordinal: 0,
        textValue: values.join(" "),
      };
      return { groupId: `group${ordinal}`, groupLabel: label, ordinal, showOnCustomerReceipt: false, fields: [answer] };
    });
  const boxes = ["W", "H", "Pw", "Ph"].map((label) => ({ id: label, label }));
  const order = contextOf({
    language,
    order: { businessLine: "tappe" },
    garments: [garment(2, 4750, { appliedAttributes })],
    gridGroups: new Map([["size", { businessLine: "tappe", label: "Print size", ordinal: 14, fields: boxes }]]),
    embroidery: new Map([["g2", { design: rows[0]!.values[0]!, codes: times(11, "203K") }]]),
  });
  const [ticket] = composeGarmentTicket(order, "g2")!.documents;
  return { ...ticket, heading, footer } as PrintDocument;
}

/** Every kind of document on every paper that it can have, then the papers that are hardest to lay out. */
export function paperCases(language: PrintJob["language"]): PaperCase[] {
  const { receipt, line, workTicket, slip, design, productTag, pieceTag, fiscal } = samplePapers(language);
  const label = { ...workTicket, businessLine: "sareeg", garmentPrice: workTicket.orderTotals?.amountPaid } as const;

  const on = (paper: Paper, name: string, documents: PrintDocument[], ...codesByPage: string[][]): PaperCase => ({
    name: `${name} on ${paper}`,
    documents: documents.map((document) => ({ ...document, paper }) as PrintDocument),
    ...(paper === "roll80" && { printer: "Roll" }),
    size: SIZES[paper],
    codesByPage,
  });

  const crowded = {
    ...receipt,
    heading: {
      ...receipt.heading,
      storeName: "Gulberg Tailors and Embroiderers خیاطی و سوزن‌دوزی گلبرگ",
      customerName: "Syeda Ayesha Fatima Siddiqui-Qureshi محمدزهی شه‌بخش",
    },
    lines: Array.from({ length: 40 }, (_, place) => ({ ...line(place + 1), cancelled: place === 2 })),
    notes: "Ring before delivery. لطفاً پیش از تحویل تماس بگیرید.",
  };
  const invoice = {
    buyerName: "Al Noor Trading",
    buyerStrn: "100234567800003",
    lines: times(2, { excl: "4,523.81", tax: "226.19", total: "4,750.00" }),
    excl: "9,047.62",
    tax: "452.38",
    total: "9,500.00",
    afterDiscount: { excl: "8,571.43", tax: "428.57" },
  };
  const vat = {
    ...receipt,
    lines: [line(1), { ...line(2), quantity: "2" }],
    taxWording: "vat",
    taxRegistration: { strn: "100987654300003" },
    salesTaxInvoice: { ...invoice, rate: "5%", buyerAddress: "Deira, Dubai" },
  } satisfies PrintDocument;
  const declared = {
    ...receipt,
    taxRegistration: { strn: "32-77-8761-234-55", ntn: "4271234-8", taxOffice: "RTO Lahore" },
    taxIncluded: [{ rate: "18%", tax: "1,372.88" }],
    fiscal,
  };
  const preBill = {
    ...receipt,
    heading: { storeName: receipt.heading.storeName, identity: { registered: false, notice: "PROVISIONAL" } },
    notTaxInvoice: true,
  } satisfies PrintDocument;
  const creditNote = {
    ...slip,
    creditNote: { excl: "381.36", taxReversed: "68.64" },
    windowNote: "The new piece may be returned within 7 days.",
    fiscal: { ...fiscal, kind: "credit", standing: { state: "offline" }, refs: [FBR_NUMBER] },
  } satisfies PrintDocument;
  const fullTag = { ...productTag, brandName: "Gulberg", label: "Hand made", taxNote: "Price includes sales tax" };
  const { barcode, kind, paper, price } = productTag;
  const longName = { kind, paper, barcode, price, count: 1, productName: crowded.heading.storeName.repeat(3) };

  const LONG = "FRONT1-0046-2";
  const identity = { registered: true, printedNumber: LONG, barcode: { value: LONG } } as const;
  const longTicket = { ...workTicket, heading: { ...workTicket.heading, identity } };
  const longReceipt = { ...receipt, heading: { ...receipt.heading, identity } };
  const longPieces = [LONG, "T12-10046-2", "T12-10046-12"].map((value) => ({ index: 1, code: { value } }));

  return [
    ...(["a4", "a5", "a6", "letter"] as const).flatMap((paper) => [
      on(paper, "receipt, slip and ticket", [receipt, slip, workTicket], [ORDER, TRACK], [ORDER], [GARMENT]),
      on(paper, "design and label ticket", [design, label], [], [GARMENT]),
    ]),
    on("roll80", "receipt, slip and design", [receipt, slip, design], [ORDER, TRACK], [ORDER], []),
    on("roll80", "slip alone", [creditNote], [ORDER]),
    on("label50", "receipt", [receipt], [TRACK], [ORDER], []),
    on("label50", "return slip and design", [slip, design], [], [], [ORDER], [], [], []),
    on("label50", "sheet ticket", [workTicket], [GARMENT], [], []),
    on("label50", "label ticket", [label], ...times(3, [GARMENT])),
    {
      name: "product tags and piece tags",
      documents: [
        { ...productTag, count: 2 },
        fullTag,
        longName,
        { ...pieceTag, customerName: crowded.heading.customerName },
        { ...pieceTag, pieces: longPieces },
      ],
      printer: "Labels",
      size: "50x25",
      codesByPage: [
        ...times(4, [EAN]),
        ["CODE-128:T3-0046-1"],
        [GARMENT],
        ...longPieces.map(({ code }) => [`CODE-128:${code.value}`]),
      ],
    },
    {
      name: "receipt on the paper of a roll printer",
      documents: [vat],
      printer: "Roll",
      size: SIZES.roll80,
      codesByPage: [[ORDER, TRACK]],
    },

    on("a4", "40 lines with the longest names", [crowded], [ORDER, TRACK], [ORDER], [ORDER]),
    on("letter", "40 lines", [crowded], [ORDER], [], [], [TRACK]),
    on("a6", "long numbers", [longReceipt, longTicket], [`CODE-128:${LONG}`, TRACK], [`CODE-128:${LONG}`]),
    on("roll80", "long number", [longReceipt], [`CODE-128:${LONG}`, TRACK]),
    on("label50", "long number", [{ ...longTicket, businessLine: "sareeg" }], ...times(3, [`CODE-128:${LONG}`])),
    on("a6", "full pattern ticket", [fullPatternTicket(language)], [GARMENT]),
    on("a6", "VAT invoice", [{ ...vat, lines: [...vat.lines, line(3), line(4)] }], [ORDER, TRACK], [ORDER]),
    on(
      "a4",
      "FBR receipt, pre-bill and credit note",
      [declared, preBill, creditNote],
      [ORDER, FBR, TRACK],
      [],
      [ORDER],
    ),
    on(
      "roll80",
      "FBR receipt, VAT invoice and pre-bill",
      [declared, vat, preBill],
      [ORDER, FBR, TRACK],
      [ORDER, TRACK],
      [],
    ),
    on(
      "letter",
      "FBR receipt, VAT invoice and pre-bill",
      [declared, vat, preBill],
      [ORDER, FBR, TRACK],
      [ORDER, TRACK],
      [],
    ),
  ];
}
