/*
 * Holds everything that describes one Dubai tailor's as a single constant, built once when the
 * module loads, with the helpers turning short tuples into form fields along the way. The keys of
 * `lines` are also used as references: `clothFor` on the cloths names "mens" and "womens", so a
 * renamed line must be renamed there too. The `share` values are not percentages; they add up to
 * 23. Tax is 5 percent inside the price, so a Kandura at 190 contains 190 × 5 / 105, about 9.05.
 * Family names such as "Al Mansoori" are separate list items because `split(" ")` would cut them
 * in two.
 */
import { extras, laneCode, oneOf, type ShopDescription, sizesIn, written } from "#dev/shop/description.ts";

/**
 * `sizesIn` returns a function, so the unit and the 0.25 are fixed here once and each field below
 * adds only its label and two numbers. Those numbers are in inches: changing the unit text alone
 * would turn a 58 inch Kandura into a 58 cm one, and `words.trialChange` speaks of an inch as
 * well. The first number of every field made with `size` is a multiple of 0.25, for instance 18.5
 * = 74 × 0.25. The embroidery set is measured in "wajab" with 0.5, so it calls `sizesIn` itself.
 * This constant must stay above EMIRATES, whose literal calls it while the module loads.
 */
const size = sizesIn("in", 0.25);

/** A tailor's in Dubai, registered for value added tax. */
export const EMIRATES: ShopDescription = {
  language: "en",
  brand: {
    name: "Marina Tailors",
    calendarSystem: "gregorian",
    smsProvider: "zeptomail",
    instagramHandle: "@marina.tailors",
    customerReceiptPaper: "roll80",
    defaultPaymentMethod: "card",
    fbrTier: 2,
    taxRegistration: { strn: "100384756200003" },
    taxSettings: { pricing: "included", rateMode: "single", ratePercent: 5, tagTaxNote: true },
    cashRounding: "down_to_25",
  },
  stores: [
    {
      name: "Dubai Marina",
      phone: "04 552 0187",
      address: { street: "Shop 6, Marina Walk, Al Marsa St", city: "Dubai", province: "Dubai", countryCode: "AE" },
    },
    {
      name: "Al Karama",
      phone: "04 396 2471",
      address: { street: "Shop 22, Building 12B, 18B St", city: "Dubai", countryCode: "AE" },
    },
  ],
  hours: { opens: 10, closes: 22 },
  holidays: { "01-01": "New Year’s Day", "12-02": "National Day", "12-03": "National Day" },
  staff: [
    { name: "Khalid Al Balushi", username: "khalid", role: "brand_admin", phone: "050 641 2287", pay: { salary: 0 } },
    { name: "Joseph Mathew", username: "joseph", role: "store_manager", phone: "055 830 4419", pay: { salary: 7_500 } },
    { name: "Maricel Santos", username: "maricel", role: "cashier", phone: "056 217 9034", pay: { salary: 4_200 } },
    { name: "Arif Khan", username: "arif", role: "cashier", phone: "052 968 1170", pay: { salary: 4_000 } },
    { name: "Master Iqbal", username: "iqbal", role: "master", pay: { salary: 6_500 } },
    { name: "Noor Raisi", username: "noor", role: "digital_designer", phone: "054 377 6025", pay: { share: 0.12 } },
    { name: "Abdul Karim", username: "karim", role: "hand_designer", pay: { share: 0.35 } },
    { name: "Sunita Devi", username: "sunita", role: "hand_designer", pay: { pieceRate: 35 } },
    { name: "Rafiqul Islam", username: "rafiqul", role: "hand_designer", pay: { agreed: true } },
  ],
  people: {
    women:
      "Fatima Mariam Aisha Noura Shamma Hessa Latifa Moza Priya Anjali Deepa Sarah Emily Grace Reem Dina Hala Amal Zainab Khadija".split(
        " ",
      ),
    men: "Mohammed Ahmed Khalid Saeed Rashid Sultan Hamdan Omar Yousef Rajesh Anil Suresh Imran Tariq James Daniel Karim Faisal Nasser Ali".split(
      " ",
    ),
    families: [
      "Al Mansoori",
      "Al Balushi",
      "Al Suwaidi",
      "Al Ketbi",
      "Al Marri",
      "Al Zarooni",
      "Al Hashimi",
      "Al Nuaimi",
      ..."Khan Nair Menon Pillai Sharma Fernandes Haddad Khoury Hassan Raisi Mengal Hussain Ahmed Smith Clarke Dsouza Cruz Reyes Farooq".split(
        " ",
      ),
    ],
    addresses: [
      "Marina Gate 2, Apt 1104",
      "JLT Cluster D, Tower 3",
      "Villa 18, Al Barsha 2",
      "Hotel concierge, Marina Walk",
    ],
    // Builds a number in the same spacing as the staff phones above: a three-digit prefix, a group
    // of three and a group of four. Picking "050", then 4, "17" and "2330" gives "050 417 2330".
    // The middle group is drawn in two parts so that its first digit comes from the range 2 to 9
    // and is not 0 or 1. All chance comes from the `random` argument, and the parts are drawn from
    // left to right, so with a seeded generator an added or reordered draw also changes whatever
    // is drawn later. Nothing is remembered between calls, so a caller that needs distinct numbers
    // must check for repeats.
    phone: (random) =>
      `${random.pick(["050", "052", "054", "055", "056", "058"])} ${random.whole(2, 9)}${random.digits(2)} ${random.digits(4)}`,
  },
  lines: {
    mens: {
      share: 6,
      customers: "men",
      daysToMake: 7,
      pieces: 4,
      workflow: { requiresDesignerStep: true, requiresCuttingStep: true, offersTrial: true, maxTrials: 2 },
      form: [
        {
          label: "Garment",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Kandura", 190, { frequency: 6 }],
              ["Kandura, winter wool", 340],
              ["Kandura, boy", 120, { frequency: 2 }],
              ["Kurta", 150],
            ]),
            oneOf([["Emirati, no collar"], ["Saudi collar"], ["Kuwaiti collar"]]),
            extras([
              ["Tarboosh", 15],
              ["Hand-finished buttonholes", 40],
            ]),
          ],
        },
        {
          label: "Measurements",
          asGrid: true,
          fields: [
            size("Length", 58, 2.5),
            size("Shoulder", 18.5, 0.75),
            size("Sleeve", 24.5, 1),
            size("Chest", 43, 3),
            size("Neck", 16, 0.75),
            size("Hem width", 32, 2),
          ],
        },
      ],
    },
    womens: {
      share: 5,
      customers: "women",
      daysToMake: 9,
      pieces: 3,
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
              ["Abaya", 350, { frequency: 5 }],
              ["Jalabiya", 420, { frequency: 2 }],
              ["Salwar suit", 180, { frequency: 2 }],
              ["Evening gown", 1_250, { frequency: 0.5 }],
            ]),
            extras([
              ["Lining", 60],
              ["Lace trim", 18, { per: "m", most: 8 }],
            ]),
          ],
        },
        {
          label: "Measurements",
          asGrid: true,
          fields: [
            size("Length", 56, 2.5),
            size("Shoulder", 15, 0.75),
            size("Sleeve", 27, 1.5),
            size("Bust", 38, 3),
            size("Hip", 42, 3),
          ],
        },
      ],
    },
    tappe: {
      share: 2,
      customers: "women",
      daysToMake: 12,
      pieces: 1,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "Embroidery",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Full Balochi set", 620, { frequency: 3 }],
              ["Yoke and pocket", 380],
              ["Yoke only", 190],
            ]),
            oneOf([["Cotton thread"], ["Silk thread", 80]]),
            written("Colors", "Maroon and gold", "Black, red, white", "Emerald", "As the old dress"),
          ],
        },
        {
          label: "Design",
          fields: [
            oneOf([["Classic"], ["Diamonds"], ["With triangle"]], { meaning: "pattern_set", isRequired: false }),
          ],
        },
        {
          label: "Strip codes",
          asGrid: true,
          fields: [laneCode(1, "Zeh"), laneCode(2, "Tanab"), laneCode(3, "Tat")],
        },
        { label: "Size", fields: [sizesIn("wajab", 0.5)("Set size", 5, 0.4, { meaning: "pattern_size" })] },
      ],
    },
    alterations: {
      share: 4,
      customers: "all",
      daysToMake: 3,
      pieces: 3,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "Work",
          onReceipt: true,
          inSummary: true,
          fields: [
            extras(
              [
                ["Shorten trousers", 30, { frequency: 5 }],
                ["Take in sides", 45, { frequency: 3 }],
                ["Shorten sleeves", 50],
                ["Replace zip", 40],
              ],
              { isRequired: true },
            ),
            written("Garment", "Blue jeans", "Gray trousers", "Black dress", "Blazer"),
          ],
        },
      ],
    },
    cleaning: {
      share: 3,
      customers: "all",
      daysToMake: 2,
      pieces: 5,
      form: [
        {
          label: "Item",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["Kandura, press only", 8, { frequency: 5 }],
              ["Abaya", 25, { frequency: 3 }],
              ["Suit", 45],
              ["Ghutra", 6, { frequency: 2 }],
            ]),
          ],
        },
      ],
    },
    retail: { share: 3, customers: "all", daysToMake: 0, pieces: 2, form: [] },
  },
  goods: [
    {
      title: "Kandura poplin",
      code: "KP",
      category: "Cloth for men",
      maker: "Toyobo",
      unit: "m",
      price: 45,
      perSale: [3.5, 4],
      colours: [
        ["White", "WHT"],
        ["Cream", "CRM"],
        ["Sand", "SND"],
      ],
      clothFor: ["mens"],
    },
    {
      title: "Nida crepe",
      code: "NC",
      category: "Cloth for women",
      unit: "m",
      price: 55,
      perSale: [3, 4.5],
      colours: [
        ["Black", "BLK"],
        ["Navy", "NVY"],
      ],
      clothFor: ["womens"],
    },
    {
      title: "Ghutra",
      code: "GH",
      category: "Accessories",
      unit: "pcs",
      price: 85,
      perSale: [1, 3],
      sizes: [
        ["52 in", "52"],
        ["55 in", "55"],
      ],
    },
    { title: "Agal", code: "AG", category: "Accessories", unit: "pcs", price: 60, perSale: [1, 1] },
    { title: "Shayla", code: "SH", category: "Accessories", unit: "pcs", price: 75, perSale: [1, 2] },
  ],
  tenders: { cash: 3, card: 6, bank_transfer: 0.5 },
  roundSum: 10,
  words: {
    till: "Counter",
    profile: "Regular",
    garmentNotes: [
      "For Eid, please be early",
      "Same as last order",
      "Leave extra in the seams",
      "Deliver to the hotel",
    ],
    ownCloth: "Customer’s own cloth",
    orderCancelled: "Customer travelled",
    paymentVoided: "Entered twice",
    cashShort: "Change for one customer to be settled tomorrow",
    walkIn: "Walk-in customer",
    trialChange: "Shorten by one inch",
    bonus: "Clean work, ahead of time",
    leave: { sick: "Sick leave", yearly: "Annual leave" },
    tags: ["Hotel guest", "Corporate", "Regular"],
  },
};
