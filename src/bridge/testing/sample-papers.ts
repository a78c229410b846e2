import type { PrintDocument, PrintDocumentOf, PrintJob, ReceiptFiscal } from "#bridge/print-job.ts";

/** Sample documents, as a composer would produce them, in the given language. Spread one to vary it. */
export function samplePapers(language: PrintJob["language"]) {
  const say = (en: string, fa: string) => (language === "en" ? en : fa);
  const money = (amount: string) => say(`Rs ${amount}`, `${amount},000 تومان`);
  const numbered = (value: string) => ({ registered: true, printedNumber: value, barcode: { value } }) as const;
  const shop = { storeName: say("Gulberg Tailors", "خیاطی گلبرگ"), logoDataUrl: LOGO };
  const customer = { customerName: say("Ayesha Siddiqui", "مریم ریگی"), customerPhone: "0912 345 6789" };
  const takenAt = say("26/12/2026 11:38", "1405/10/05 11:38");
  const takenBy = say("Bilal Ahmed", "سارا بلوچ");
  const promisedDate = say("09/01/2027", "1405/10/19");
  const footer = {
    address: say("14 Main Boulevard, Gulberg III, Lahore", "زاهدان، خیابان امیرالمؤمنین، پاساژ نور، پلاک 14"),
    phone: "042 3571 2345",
    instagramHandle: "gulberg.tailors",
  };
  const totals = {
    grossTotal: money("9,500"),
    discount: money("500"),
    payable: money("9,000"),
    amountPaid: money("4,000"),
    paidVia: say("Cash", "نقد"),
    balanceDue: money("5,000"),
  };
  const rows = [
    { label: say("Garment", "لباس"), values: [say("Shalwar kameez", "پیراهن بلوچی")] },
    { label: say("Collar", "یقه"), values: [say("Band", "گرد"), "K-104"] },
  ];
  const cells = (labels: string) => labels.split(",").map((label, place) => ({ label, value: `${38 + place}.5` }));

  const line = (position: number): PrintDocumentOf<"customer_receipt">["lines"][number] => ({
    position,
    detailNumber: `T3-0046-${position}`,
    description: rows,
    quantity: "1",
    unitAmount: say("4,750", "4,750,000"),
    lineTotal: say("4,750", "4,750,000"),
    cancelled: false,
  });

  const receipt: PrintDocumentOf<"customer_receipt"> = {
    kind: "customer_receipt",
    heading: {
      ...shop,
      ...customer,
      identity: numbered("T3-0046"),
      trackingCode: { value: TRACKING },
      takenBy,
      takenAt,
    },
    lines: [line(1), line(2)],
    totals,
    promisedDate,
    footer,
  };

  const workTicket: PrintDocumentOf<"designer_ticket"> = {
    kind: "designer_ticket",
    businessLine: "mens",
    heading: {
      ...shop,
      ...customer,
      brandName: say("Gulberg", "گلبرگ"),
      identity: numbered("T3-0046-2"),
      takenBy,
      takenAt,
      promisedDate,
      rush: say("RUSH", "فوری"),
    },
    rows: [
      ...rows,
      {
        label: say("Upper body", "بالاتنه"),
        values: [],
        grid: cells(say("Length,Chest,Shoulder,Sleeve,Neck", "قد پیراهن,دور سینه,سرشانه,قد آستین,دور یقه")),
      },
    ],
    notes: say("Leave the cuffs loose.", "سرآستین‌ها آزاد باشد."),
    orderTotals: totals,
    footer,
  };

  const productTag: PrintDocumentOf<"product_tag"> = {
    kind: "product_tag",
    paper: "tag50x25",
    count: 1,
    barcode: { value: "6260000000019" },
    productName: say("Embroidered lawn shawl", "شال نخی سوزن‌دوزی"),
    variantLabel: say("Indigo / L", "نیلی / L"),
    skuText: "SHW-104-L",
    price: { now: money("2,450"), was: money("2,900") },
  };

  const pieceTag: PrintDocumentOf<"piece_tag"> = {
    kind: "piece_tag",
    paper: "tag50x25",
    orderNumber: "T3-0046",
    total: 2,
    readyDay: say("Sat 9", "شنبه 19"),
    customerName: say("A. Siddiqui", "مریم ریگی"),
    pieces: [1, 2].map((index) => ({ index, code: { value: `T3-0046-${index}` } })),
  };

  const piece = { name: say("Lawn shawl", "شال نخی"), variantLabel: say("Indigo", "نیلی"), amount: "2,450" };
  const slip: PrintDocumentOf<"return_slip"> = {
    kind: "return_slip",
    variant: "return",
    heading: {
      ...shop,
      ...customer,
      reference: "R-000132",
      recordedAt: takenAt,
      originalSale: { number: "T3-0046", date: say("20/12/2026", "1405/09/29") },
      recordedBy: takenBy,
    },
    comingBack: [{ ...piece, details: [say("Too small", "کوچک بود"), say("Back in stock", "به انبار برگشت")] }],
    goingOut: [{ ...piece, amount: "2,000", details: [] }],
    ticketTotal: { before: money("9,000"), after: money("8,550") },
    money: [{ label: say("Refunded", "بازپرداخت"), value: money("450"), strong: true, note: [say("Cash", "نقد")] }],
    code: { value: "T3-0046" },
    footer,
  };

  const design: PrintDocumentOf<"tappe_design"> = {
    kind: "tappe_design",
    heading: { ...shop, customerName: customer.customerName, garmentNumber: "T3-0046-2", printedOn: takenAt },
    imageDataUrl: DESIGN,
    codes: ["101", "104", "203"],
  };

  const fiscal: ReceiptFiscal = {
    kind: "invoice",
    standing: { state: "accepted", fbrNumber: { value: FBR_NUMBER } },
    usin: "01JFXK3M9Q8R7T6V5W4X3Y2Z1A",
    invoiceNumber: "T3-0112",
    paymentMode: "mixed",
    methods: ["card", "cash"],
    fee: { mode: "charged", charged: money("1"), payToday: money("4,001") },
  };

  const job = (...documents: PrintDocument[]): PrintJob => ({
    language,
    direction: language === "fa" ? "rtl" : "ltr",
    documents,
  });
  return { job, line, receipt, workTicket, productTag, pieceTag, slip, design, fiscal };
}

export const TRACKING = "https://track.example.com/o/k7Qm2xVb9LpR4sTw8ZcN1d";
export const FBR_NUMBER = "812345-261226113805-0001";

const svgAddress = (width: number, height: number, shapes: string) =>
  `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${shapes}</svg>`)}`;

const LOGO = svgAddress(
  240,
  120,
  '<path d="M60 10l50 50-50 50-50-50zM180 10l50 50-50 50-50-50z" fill="#7c2d12"/><circle cx="120" cy="60" r="26"/>',
);
const DESIGN = svgAddress(
  680,
  1000,
  '<g fill="none" stroke="#000"><path d="M60 60h560v880H60z" stroke-width="30" stroke-dasharray="30 12"/>' +
    '<path d="M340 200l200 300-200 300-200-300z" stroke-width="8"/></g>',
);
