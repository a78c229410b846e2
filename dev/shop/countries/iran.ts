/*
 * Describes a Zahedan dressmaker's as one constant, put together at load time from a few shared
 * field lists and the helpers. The shared parts come first because the large literal reads them at
 * once, and several order forms then reuse them. Holiday keys are Gregorian month and day although
 * the brand's calendar is "jalali": Nowruz stands under "03-21", not "01-01". Opening hours are
 * decimal, so 9.5 to 20.5 means 09:30 to 20:30. Colour codes belong to this shop's goods: "CRM" is
 * crimson here and cream is "CRE". In the hand-work line each `handRate` is below its price, as
 * with 2,400,000 against 4,800,000.
 */
import {
  extras,
  laneCode,
  oneOf,
  type ShopDescription,
  type SizeDescription,
  sizesIn,
  written,
} from "#dev/shop/description.ts";

/**
 * Fixes centimetres and the 0.5 for the body measurements, leaving a label and two numbers to each
 * call. It has to be the first of these constants, since `upperBody` and `trousers` call it as
 * soon as they are evaluated; moved below them, it would throw a ReferenceError on import. Every
 * number passed through it is in centimetres, so a change of unit means converting them all, as
 * well as the two centimetres mentioned in `words.trialChange`. The embroidery set size does not
 * use it: that field is in "وجب" and makes its own function with `sizesIn`.
 */
const size = sizesIn("سانت", 0.5);

/**
 * Five measurements that the women's and the men's forms have in common, spread into each after
 * that form's own garment length: 118 for women, 108 for men. Spreading copies the list but not
 * its entries, so both forms hold the same five objects, and a changed label or number here shows
 * in both. The chest is therefore 98 in either form; to give one of them a different figure, take
 * the field out of this list and write it in each form. The order here is also the order inside
 * both grids.
 */
const upperBody: readonly SizeDescription[] = [
  size("سرشانه", 38, 2),
  size("دور سینه", 98, 8),
  size("دور کمر", 84, 9),
  size("قد آستین", 57, 2.5),
  size("دور مچ", 19, 1.5),
];
/**
 * Closes both measurement grids. It is kept apart from `upperBody` because each form puts a field
 * of its own between the two lists: hips (106) for women, neck (40) for men. Merging the lists
 * would push that field to the start or the end. Either grid comes to nine fields: one length,
 * five from `upperBody`, one of its own and these two. As with `upperBody`, the entries are shared
 * rather than copied, so the 98 for trouser length applies to both forms. `readonly` stops changes
 * to the list at compile time only.
 */
const trousers: readonly SizeDescription[] = [size("قد شلوار", 98, 4), size("دمپا", 34, 3)];

/**
 * The first argument is the field's label and the five after it are sample answers. One object
 * serves three lines: "tappe" in its thread section, "zehdoozi" in its stitching section and
 * "sareeg" in its border section. A new wording or another colour therefore reaches all three, and
 * code that altered the object in one form would alter it in the others. One sample contains
 * commas of its own, "قرمز، مشکی، سفید"; it is a single answer naming three colours, not three
 * answers. Like the lists above, it must be defined before IRAN is evaluated.
 */
const threadColours = written("رنگ نخ", "زرشکی و طلایی", "قرمز، مشکی، سفید", "سبز یشمی", "نارنجی و سرمه‌ای", "هفت‌رنگ");

/** A dressmaker's in Zahedan that specialises in Balochi embroidery. */
export const IRAN: ShopDescription = {
  language: "fa",
  brand: {
    name: "خیاطی و سوزن‌دوزی یاس",
    calendarSystem: "jalali",
    smsProvider: "kavenegar",
    instagramHandle: "@khayati.yas",
    reportFooterText: "خیاطی یاس، از ۱۳۸۴",
    customerReceiptPaper: "roll80",
    defaultPaymentMethod: "card",
  },
  stores: [
    {
      name: "شعبه دانشگاه",
      phone: "۰۵۴-۳۳۲۴۱۱۸۰",
      address: {
        street: "خیابان دانشگاه، نبش دانشگاه ۲۲، پلاک ۴",
        city: "زاهدان",
        province: "سیستان و بلوچستان",
        countryCode: "IR",
        postalCode: "9816743111",
      },
    },
    {
      name: "شعبه چابهار",
      phone: "۰۵۴-۳۵۳۲۲۰۶۴",
      address: { street: "بلوار امام خمینی، مجتمع تیس، طبقه همکف", city: "چابهار", countryCode: "IR" },
    },
  ],
  hours: { opens: 9.5, closes: 20.5 },
  holidays: {
    "02-11": "پیروزی انقلاب",
    "03-20": "ملی شدن صنعت نفت",
    "03-21": "نوروز",
    "03-22": "نوروز",
    "03-23": "نوروز",
    "03-24": "نوروز",
    "04-01": "روز جمهوری اسلامی",
    "04-02": "سیزده‌به‌در",
    "06-04": "رحلت امام خمینی",
    "06-05": "قیام ۱۵ خرداد",
  },
  staff: [
    { name: "مهناز ریگی", username: "mahnaz", role: "brand_admin", phone: "09155412087", pay: { salary: 0 } },
    {
      name: "یوسف نارویی",
      username: "yousef",
      role: "store_manager",
      phone: "09153406621",
      pay: { salary: 24_000_000 },
    },
    { name: "زهرا شهنوازی", username: "zahra", role: "cashier", phone: "09370241593", pay: { salary: 15_500_000 } },
    { name: "سمیه براهویی", username: "somayeh", role: "cashier", phone: "09159487702", pay: { salary: 15_000_000 } },
    { name: "استاد عبدالغنی دهواری", username: "dehvari", role: "master", pay: { salary: 26_000_000 } },
    { name: "الهام کیخا", username: "elham", role: "digital_designer", phone: "09151930046", pay: { share: 0.12 } },
    { name: "گل‌بی‌بی شه‌بخش", username: "golbibi", role: "hand_designer", pay: { pieceRate: 450_000 } },
    { name: "زرخاتون میربلوچزهی", username: "zarkhatoon", role: "hand_designer", pay: { pieceRate: 450_000 } },
    { name: "نادر گرگیج", username: "nader", role: "hand_designer", pay: { share: 0.4 } },
    { name: "مریم سارانی", username: "maryam", role: "hand_designer", pay: { share: 0.38 } },
  ],
  people: {
    women: [
      ..."فاطمه زهرا حلیمه مریم ماه‌گل گل‌جان نازگل زینب خدیجه صغری شهناز آمنه مهوش نرگس سمیرا پروین راضیه".split(" "),
      ..."عایشه هاجر بی‌بی‌گل لیلا مهرناز صدیقه سارا حمیرا ملیحه نورجهان بانو درخاتون ساره".split(" "),
    ],
    men: "محمد عبدالله یوسف عبدالرحمان نادر امین مهران خدابخش دادمحمد ابراهیم اسماعیل حامد یاسر عمر رضا میلاد نصیر پیرمحمد".split(
      " ",
    ),
    families: [
      ..."ریگی نارویی براهویی شه‌بخش شهنوازی گرگیج کرد هاشم‌زهی میربلوچزهی دهواری سارانی کیخا شهرکی سرگزی".split(" "),
      ..."رخشانی بامری ملازهی رئیسی دامنی سپاهی بلوچ درازهی اربابی میرکازهی حسین‌بر گمشادزهی کهرازهی پیری".split(" "),
    ],
    addresses: [
      "خیابان دانشگاه، دانشگاه ۱۴",
      "بلوار جام جم، کوچه ۷",
      "خیابان مصطفی خمینی، جنب نانوایی",
      "شهرک گلدشت، بلوک ۳",
      "خیابان شریعتی، شریعتی ۲۶",
      "میرجاوه، خیابان اصلی",
    ],
    // Joins a four-digit prefix, one digit from the range 2 to 9 and six more digits into eleven
    // digits without spaces, the form the staff phones use. The callback gives "0915" a weight of
    // 6 and the four other prefixes 1 each, so out of a total of 10 about six numbers in ten start
    // with "0915"; a prefix added to the list gets weight 1 and lowers that proportion. Drawing
    // "0937", 4 and "120598" gives "09374120598". The prefixes must stay strings, since a number
    // would lose its leading zero. The digits written here are Latin, while the store phones above
    // are in Persian digits. Repeats are possible, as no earlier result is kept.
    phone: (random) =>
      `${random.weighted(["0915", "0937", "0936", "0901", "0990"], (code) => (code === "0915" ? 6 : 1))}${random.whole(2, 9)}${random.digits(6)}`,
  },
  lines: {
    tappe: {
      share: 7,
      customers: "women",
      daysToMake: 12,
      pieces: 2,
      workflow: { requiresDesignerStep: true, faultToAnotherArtisan: true },
      form: [
        {
          label: "کار",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["ست کامل", 5_200_000, { frequency: 5 }],
              ["جیگ و پندول", 3_100_000, { frequency: 3 }],
              ["جیگ و آستین", 2_700_000, { frequency: 2 }],
              ["فقط جیگ", 1_450_000],
              ["آستین و پاچه", 1_600_000],
            ]),
          ],
        },
        {
          label: "نخ",
          onReceipt: true,
          fields: [
            oneOf([["دمسه"], ["ابریشم", 650_000], ["گلابتون", 1_100_000, { frequency: 0.4 }]]),
            extras([["رنگ اضافه", 95_000, { per: "رنگ", most: 6 }]]),
            threadColours,
          ],
        },
        {
          label: "طرح",
          fields: [oneOf([["کلاسیک"], ["لوزی کنار جیب"], ["با سه‌گوش"]], { meaning: "pattern_set", isRequired: false })],
        },
        {
          label: "کد حاشیه",
          asGrid: true,
          fields: [laneCode(1, "زه"), laneCode(2, "طناب"), laneCode(3, "تت")],
        },
        {
          label: "اندازه",
          fields: [sizesIn("وجب", 0.5)("اندازه ست", 5, 0.4, { meaning: "pattern_size" })],
        },
      ],
    },
    zehdoozi: {
      share: 3,
      customers: "women",
      daysToMake: 30,
      pieces: 1,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "قطعه",
          onReceipt: true,
          inSummary: true,
          fields: [
            extras(
              [
                ["زه یقه", 4_800_000, { handRate: 2_400_000, frequency: 4 }],
                ["سرآستین", 2_600_000, { handRate: 1_300_000, frequency: 3 }],
                ["پندول", 5_500_000, { handRate: 2_900_000, frequency: 2 }],
                ["پاچه شلوار", 2_200_000, { handRate: 1_050_000 }],
              ],
              { isRequired: true, isHandWork: true },
            ),
          ],
        },
        { label: "دوخت", onReceipt: true, fields: [oneOf([["پرکار"], ["نیم‌پر"], ["کم‌کار"], ["چکن"]]), threadColours] },
      ],
    },
    sareeg: {
      share: 2,
      customers: "women",
      daysToMake: 6,
      pieces: 3,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "سریگ",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["وال ساده", 380_000],
              ["حریر", 620_000],
              ["ژرژت", 540_000],
            ]),
          ],
        },
        {
          label: "حاشیه",
          onReceipt: true,
          fields: [
            extras([
              ["حاشیه‌دوزی", 210_000, { per: "متر", most: 5 }],
              ["گل وسط", 450_000],
            ]),
            threadColours,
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
        maxTrials: 2,
        profilePrompt: "auto_open",
      },
      form: [
        {
          label: "لباس",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["پیراهن بلوچی", 980_000, { frequency: 5 }],
              ["مانتو", 1_450_000, { frequency: 2 }],
              ["کت و دامن", 2_400_000],
              ["پیراهن مجلسی", 2_900_000],
            ]),
            extras([
              ["آستر", 250_000],
              ["زیپ مخفی", 60_000],
              ["یراق‌دوزی", 180_000],
            ]),
          ],
        },
        {
          label: "اندازه",
          asGrid: true,
          fields: [size("قد لباس", 118, 6), ...upperBody, size("دور باسن", 106, 8), ...trousers],
        },
      ],
    },
    mens: {
      share: 3,
      customers: "men",
      daysToMake: 7,
      pieces: 3,
      workflow: { requiresDesignerStep: true, requiresCuttingStep: true },
      form: [
        {
          label: "لباس",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["پیراهن و شلوار بلوچی", 1_150_000, { frequency: 6 }],
              ["پیراهن بلوچی", 720_000, { frequency: 2 }],
              ["پیراهن و شلوار بچگانه", 780_000],
            ]),
            oneOf([["یقه آخوندی"], ["یقه مردانه"]]),
          ],
        },
        {
          label: "اندازه",
          asGrid: true,
          fields: [size("قد پیراهن", 108, 5), ...upperBody, size("دور یقه", 40, 1.5), ...trousers],
        },
      ],
    },
    retail: { share: 4, customers: "all", daysToMake: 0, pieces: 3, form: [] },
  },
  goods: [
    {
      title: "کرپ حریر",
      code: "KH",
      category: "پارچه زنانه",
      unit: "m",
      price: 285_000,
      perSale: [2.5, 5],
      colours: [
        ["مشکی", "BLK"],
        ["زرشکی", "CRM"],
        ["سبز یشمی", "GRN"],
        ["سرمه‌ای", "NVY"],
      ],
      clothFor: ["womens"],
    },
    {
      title: "لینن",
      code: "LN",
      category: "پارچه زنانه",
      unit: "m",
      price: 340_000,
      perSale: [2, 4],
      colours: [
        ["کرم", "CRE"],
        ["سفید", "WHT"],
      ],
      clothFor: ["womens"],
    },
    {
      title: "وال مردانه",
      code: "VM",
      category: "پارچه مردانه",
      unit: "m",
      price: 225_000,
      perSale: [6, 8],
      colours: [
        ["سفید", "WHT"],
        ["شیری", "IVO"],
        ["طوسی", "GRY"],
      ],
      clothFor: ["mens"],
    },
    { title: "آستر ویسکوز", code: "AV", category: "خرازی", unit: "m", price: 95_000, perSale: [1, 3] },
    {
      title: "نخ ابریشم سوزن‌دوزی",
      code: "NA",
      category: "خرازی",
      maker: "گلدوز",
      unit: "pcs",
      price: 48_000,
      perSale: [2, 10],
      colours: [
        ["قرمز", "RED"],
        ["طلایی", "GLD"],
        ["مشکی", "BLK"],
      ],
    },
    { title: "یراق نواری", code: "YN", category: "خرازی", unit: "m", price: 62_000, perSale: [2, 8] },
    { title: "دکمه صدفی، بسته ۱۲تایی", code: "DS", category: "خرازی", unit: "pcs", price: 75_000, perSale: [1, 2] },
  ],
  tenders: { cash: 1, card: 7, bank_transfer: 2 },
  roundSum: 50_000,
  words: {
    till: "صندوق",
    profile: "اندازه خودش",
    garmentNotes: [
      "برای عروسی خواهرش، عجله دارد",
      "مثل کار قبلی",
      "پارچه آب رفته، نشوید",
      "آستین را کمی گشادتر بگیرید",
    ],
    ownCloth: "پارچه را مشتری آورده، ۴ متر",
    orderCancelled: "مشتری منصرف شد",
    paymentVoided: "دو بار ثبت شده بود",
    cashShort: "باقی پول یک مشتری فردا حساب می‌شود",
    walkIn: "مشتری گذری",
    trialChange: "کمر دو سانت تنگ شود",
    bonus: "کار تمیز و زودتر از موعد",
    leave: { sick: "استعلاجی", yearly: "استحقاقی" },
    tags: ["همکار", "عروس", "خوش‌حساب"],
  },
};
