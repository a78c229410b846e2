/*
 * Describes a Chicago tailor and dry cleaner as one constant, with a list of area codes after it
 * that only the phone function reads. Sales tax applies to the line named in `salesTaxableLines`,
 * "retail", which must remain a key of `lines`. Both stores charge 10.25 percent, and 4 dollars
 * then carry exactly 41 cents, so the unit prices of goods are multiples of 4: a tie at 48 bears
 * 4.92. A price of 50 would bear 5.125, and a new rate would call for new prices. This shop has no
 * "tappe" line and no digital designer on its staff.
 */
import { extras, oneOf, type ShopDescription, sizesIn, written } from "#dev/shop/description.ts";

/**
 * Inches and the 0.25 are bound here, and the literal below calls the result at load time, so this
 * must stay above it. Each field then gives a label and two numbers in inches; 15.75 for the neck
 * is 63 × 0.25, and the other first numbers are multiples of 0.25 too. The same label may carry
 * different figures in different lines, such as a waist of 34 in alterations, 35.5 for men and 30
 * for women, so changing one leaves the rest as they are. Cloth is sold in "m", so a body
 * measurement and a length of cloth cannot be compared directly.
 */
const size = sizesIn("in", 0.25);

/** A tailor and dry cleaner in Chicago. Prices of goods keep the sales tax of every line a whole number of cents. */
export const UNITED_STATES: ShopDescription = {
  language: "en",
  brand: {
    name: "Maple Street Tailors",
    calendarSystem: "gregorian",
    smsProvider: "zeptomail",
    instagramHandle: "@maplestreettailors",
    customerReceiptPaper: "roll80",
    defaultPaymentMethod: "card",
    timeZone: "America/Chicago",
    salesTaxableLines: ["retail"],
    cashRounding: "down_to_5",
  },
  stores: [
    {
      name: "Lincoln Square",
      phone: "(773) 555-0142",
      address: {
        street: "4712 N Lincoln Ave",
        city: "Chicago",
        province: "IL",
        countryCode: "US",
        postalCode: "60625",
      },
      salesTaxRatePercent: 10.25,
    },
    {
      name: "Oak Park",
      phone: "(708) 555-0117",
      address: { street: "126 N Marion St", city: "Oak Park", province: "IL", countryCode: "US", postalCode: "60301" },
      salesTaxRatePercent: 10.25,
    },
  ],
  hours: { opens: 8, closes: 18.5 },
  holidays: { "01-01": "New Year’s Day", "07-04": "Independence Day", "12-25": "Christmas Day" },
  staff: [
    { name: "Elena Marchetti", username: "elena", role: "brand_admin", phone: "(773) 555-0143", pay: { salary: 0 } },
    { name: "Marcus Bell", username: "marcus", role: "store_manager", phone: "(773) 555-0151", pay: { salary: 4_800 } },
    { name: "Joy Okafor", username: "joy", role: "cashier", phone: "(312) 555-0126", pay: { salary: 3_100 } },
    { name: "Daniel Reyes", username: "daniel", role: "cashier", phone: "(312) 555-0174", pay: { salary: 3_000 } },
    { name: "Sal Ferrante", username: "sal", role: "master", pay: { salary: 5_200 } },
    { name: "Mei Lin", username: "mei", role: "hand_designer", pay: { share: 0.45 } },
    { name: "Rosa Delgado", username: "rosa", role: "hand_designer", pay: { share: 0.45 } },
    { name: "Viktor Hrytsenko", username: "viktor", role: "hand_designer", pay: { agreed: true } },
  ],
  people: {
    women:
      "Olivia Emma Sofia Grace Hannah Maria Aisha Linda Karen Susan Priya Nicole Rachel Claire Denise Angela Monica Tanya Julia Ruth".split(
        " ",
      ),
    men: "James Michael David Robert Carlos Kevin Brian Anthony Omar Steven Paul Eric Jason Andre Luis Peter Samuel Greg Victor Ryan".split(
      " ",
    ),
    families:
      "Johnson Williams Garcia Miller Davis Rodriguez Martinez Wilson Anderson Thomas Taylor Moore Jackson Lee Thompson White Harris Clark Lewis Young Walker Nowak Patel Kim Nguyen O’Brien Schmidt Cohen Rossi Kowalski".split(
        " ",
      ),
    addresses: ["2214 W Leland Ave, Apt 3", "5031 N Wolcott Ave", "1920 W Montrose Ave", "4455 N Damen Ave, Unit 2B"],
    // AREA_CODES is declared further down, which works because an arrow function reads it only
    // when called; calling `phone` before the module has finished loading would throw a
    // ReferenceError, and so would using the list directly in the literal. Only the last two
    // digits vary within an area, so picking "312" and "07" gives "(312) 555-0107". With 100 area
    // codes that allows 100 × 100 = 10,000 different numbers. Repeats become likely long before
    // that many customers, and the staff and store numbers above have the same form, so uniqueness
    // is for the caller to ensure. Shortening the list shrinks the supply by 100 numbers for each
    // code removed.
    phone: (random) => `(${random.pick(AREA_CODES)}) 555-01${random.digits(2)}`,
  },
  lines: {
    alterations: {
      share: 9,
      customers: "all",
      daysToMake: 5,
      pieces: 4,
      workflow: { requiresDesignerStep: true, offersTrial: true, maxTrials: 1 },
      form: [
        {
          label: "Garment",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([["Pants", undefined, { frequency: 5 }], ["Jacket"], ["Dress"], ["Skirt"], ["Coat"]]),
            written("Color", "Navy", "Charcoal", "Black", "Tan", "Gray check"),
          ],
        },
        {
          label: "Work",
          onReceipt: true,
          fields: [
            extras(
              [
                ["Hem", 18, { frequency: 6 }],
                ["Take in", 26, { frequency: 3 }],
                ["Let out", 28],
                ["Replace zipper", 30],
                ["Reline", 110, { frequency: 0.3 }],
              ],
              { isRequired: true },
            ),
          ],
        },
        { label: "Finished size", fields: [size("Length", 31, 2), size("Waist", 34, 3)] },
      ],
    },
    cleaning: {
      share: 9,
      customers: "all",
      daysToMake: 2,
      pieces: 6,
      form: [
        {
          label: "Item",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Shirt, laundered", 4, { frequency: 6 }],
              ["Two-piece suit", 17, { frequency: 3 }],
              ["Dress", 18, { frequency: 2 }],
              ["Pants", 9, { frequency: 3 }],
              ["Winter coat", 24],
              ["Comforter", 38, { frequency: 0.5 }],
            ]),
            extras([
              ["Stain treatment", 5],
              ["Replace button", 2, { per: "button", most: 6 }],
            ]),
          ],
        },
      ],
    },
    mens: {
      share: 2,
      customers: "men",
      daysToMake: 28,
      pieces: 2,
      workflow: {
        requiresDesignerStep: true,
        requiresCuttingStep: true,
        offersTrial: true,
        profilePrompt: "auto_open",
      },
      form: [
        {
          label: "Garment",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Two-piece suit", 890, { frequency: 3 }],
              ["Sport coat", 620],
              ["Tuxedo", 1_150, { frequency: 0.5 }],
            ]),
            oneOf([["Notch lapel"], ["Peak lapel"], ["Shawl collar"]]),
            extras([
              ["Working buttonholes", 60],
              ["Monogram", 25],
            ]),
          ],
        },
        {
          label: "Measurements",
          asGrid: true,
          fields: [
            size("Chest", 41, 3),
            size("Waist", 35.5, 3.5),
            size("Hip", 40, 2.5),
            size("Shoulder", 18.5, 0.75),
            size("Sleeve", 25, 1),
            size("Neck", 15.75, 0.75),
            size("Outseam", 41, 1.5),
          ],
        },
      ],
    },
    womens: {
      share: 2,
      customers: "women",
      daysToMake: 24,
      pieces: 1,
      workflow: {
        requiresDesignerStep: true,
        requiresCuttingStep: true,
        offersTrial: true,
        profilePrompt: "auto_open",
      },
      form: [
        {
          label: "Garment",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Evening dress", 680],
              ["Bridesmaid dress", 420],
              ["Skirt", 180],
            ]),
            extras([
              ["Built-in bustle", 85],
              ["Beading", 240],
            ]),
          ],
        },
        {
          label: "Measurements",
          asGrid: true,
          fields: [size("Bust", 37, 3), size("Waist", 30, 3), size("Hip", 40, 3), size("Hollow to hem", 57, 2.5)],
        },
      ],
    },
    retail: { share: 2, customers: "all", daysToMake: 0, pieces: 2, form: [] },
  },
  goods: [
    {
      title: "Silk tie",
      code: "TIE",
      category: "Accessories",
      maker: "Halsted & Co.",
      unit: "pcs",
      price: 48,
      perSale: [1, 2],
      colours: [
        ["Navy", "NVY"],
        ["Burgundy", "BRG"],
        ["Forest", "FOR"],
      ],
    },
    { title: "Pocket square", code: "PSQ", category: "Accessories", unit: "pcs", price: 24, perSale: [1, 2] },
    { title: "Garment bag", code: "BAG", category: "Care", unit: "pcs", price: 16, perSale: [1, 2] },
    { title: "Cedar hanger", code: "HNG", category: "Care", unit: "pcs", price: 12, perSale: [1, 4] },
    {
      title: "Wool suiting",
      code: "WOL",
      category: "Cloth",
      maker: "Biella",
      unit: "m",
      price: 96,
      perSale: [3, 3.5],
      colours: [
        ["Charcoal", "CHR"],
        ["Navy", "NVY"],
      ],
      clothFor: ["mens"],
    },
  ],
  tenders: { cash: 2, card: 7, bank_transfer: 0.2 },
  roundSum: 5,
  words: {
    till: "Counter",
    profile: "Regular fit",
    garmentNotes: [
      "Needs it for a wedding on Saturday",
      "Same as last time",
      "Keep the original hem",
      "Customer will call",
    ],
    ownCloth: "Customer’s own cloth",
    orderCancelled: "Customer changed their mind",
    paymentVoided: "Entered twice",
    cashShort: "Change for one customer to be settled tomorrow",
    walkIn: "Walk-in customer",
    trialChange: "Take in the waist by half an inch",
    bonus: "Clean work, ahead of time",
    leave: { sick: "Sick leave", yearly: "Vacation" },
    tags: ["Bridal party", "Corporate", "Regular"],
  },
};

/** Numbers from 555-0100 to 555-0199 belong to nobody, so a busy shop needs many areas. */
const AREA_CODES =
  "312 773 872 708 847 630 224 331 815 779 309 217 618 219 574 317 463 765 812 260 262 414 608 715 920 313 248 586 734 810 616 517 989 906 269 212 718 646 917 347 415 510 650 408 213 310 323 818 626 714 619 858 206 425 253 303 720 602 480 713 281 832 214 972 469 512 210 404 678 770 305 786 954 407 813 215 267 610 412 617 857 508 202 301 410 703 804 919 704 615 901 502 513 614 216 330 816 314 612 651".split(
    " ",
  );
