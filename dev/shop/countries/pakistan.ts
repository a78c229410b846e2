/*
 * Sets out a Lahore tailor's as one constant whose forms, goods, staff and phrases are in Urdu,
 * while usernames, roles and codes stay in Latin letters. The literal is evaluated on import, so
 * the two constants before it must already exist. Tax details sit on two levels: the brand has
 * `fbrTier` 1, and the second store states its own tier 3 together with a registration. Goods are
 * not all sold by the same unit: one cloth is priced per "gaz", so 7 of them at 3,400 come to
 * 23,800, and its `perSale` range must not be read as metres. Closing time 21.5 is 21:30.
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
 * Binds inches and the 0.25 once for both measurement grids and for `shalwar`, which calls it on
 * the next statement, so it has to come first. Each call supplies a label and two numbers, and
 * those are in inches: 15.5 for the men's neck is 62 steps of 0.25. Changing the unit text
 * converts nothing; every number in both grids would need converting, and `words.trialChange`,
 * which asks for half an inch, would need new wording. The embroidery line measures its set in
 * "وجب" with 0.5 and so makes a separate function instead of using this one.
 */
const size = sizesIn("انچ", 0.25);

/**
 * The two trouser measurements, spread at the end of the men's and the women's grids, which makes
 * nine fields in each: seven of their own and these two. Only these are shared because only these
 * have the same numbers in both. Other labels occur twice with different figures, such as the
 * chest at 42 for men and 37 for women, and so are written out in each form. The spread copies
 * references, so both grids hold the same two objects; if trouser length should differ from 38.5
 * in one of them, write the field there instead of changing it here.
 */
const shalwar: readonly SizeDescription[] = [size("شلوار لمبائی", 38.5, 1.5), size("پائنچہ", 8, 0.75)];

/** A tailor's in Lahore, with machine and hand embroidery. */
export const PAKISTAN: ShopDescription = {
  language: "ur",
  brand: {
    name: "گلبرگ ٹیلرز",
    calendarSystem: "gregorian",
    smsProvider: "whatsapp",
    instagramHandle: "@gulberg.tailors",
    customerReceiptPaper: "roll80",
    defaultPaymentMethod: "cash",
    fbrTier: 1,
  },
  stores: [
    {
      name: "مین مارکیٹ گلبرگ",
      phone: "042-35761148",
      address: {
        street: "دکان 14، مین مارکیٹ، گلبرگ 2",
        city: "لاہور",
        province: "پنجاب",
        countryCode: "PK",
        postalCode: "54660",
      },
    },
    {
      name: "ڈی ایچ اے فیز 5",
      phone: "042-37184420",
      address: { street: "سی سی اے، فیز 5، ڈی ایچ اے", city: "لاہور", countryCode: "PK" },
      fbrTier: 3,
      taxRegistration: { strn: "0300123456789", ntn: "1234567-8", taxOffice: "RTO Lahore" },
    },
  ],
  hours: { opens: 11, closes: 21.5 },
  holidays: {
    "02-05": "یوم یکجہتی کشمیر",
    "03-23": "یوم پاکستان",
    "05-01": "یوم مزدور",
    "08-14": "یوم آزادی",
    "11-09": "یوم اقبال",
    "12-25": "یوم قائد اعظم",
  },
  staff: [
    { name: "طارق محمود بٹ", username: "tariq", role: "brand_admin", phone: "03214407815", pay: { salary: 0 } },
    { name: "عمران شیخ", username: "imran", role: "store_manager", phone: "03008461290", pay: { salary: 75_000 } },
    { name: "حرا نواز", username: "hira", role: "cashier", phone: "03334120957", pay: { salary: 45_000 } },
    { name: "بلال احمد", username: "bilal", role: "cashier", phone: "03014978836", pay: { salary: 42_000 } },
    { name: "ماسٹر رفیق", username: "rafiq", role: "master", pay: { salary: 80_000 } },
    { name: "ثنا علی", username: "sana", role: "digital_designer", phone: "03224651073", pay: { share: 0.12 } },
    { name: "محمد اکرم", username: "akram", role: "hand_designer", pay: { share: 0.45 } },
    { name: "غلام شبیر", username: "shabbir", role: "hand_designer", pay: { share: 0.42 } },
    { name: "رضیہ بی بی", username: "razia", role: "hand_designer", pay: { pieceRate: 900 } },
    { name: "استاد نذیر", username: "nazir", role: "hand_designer", pay: { agreed: true } },
  ],
  people: {
    women: [
      ..."عائشہ فاطمہ مریم زینب حنا صائمہ نادیہ ثمینہ رابعہ عظمیٰ کرن مہوش سدرہ اقرا صبا نورین فرح شازیہ".split(" "),
      ..."طاہرہ بشریٰ آمنہ ارم ماریہ نمرہ سعدیہ روبینہ".split(" "),
    ],
    men: "احمد علی حسن عثمان بلال عمر حمزہ فیصل کاشف عدنان شہزاد نعمان وقاص سلمان زاہد ندیم اسد راشد عامر خرم یاسر طلحہ".split(
      " ",
    ),
    families:
      "خان بٹ چوہدری شیخ ملک قریشی مغل بھٹی صدیقی رانا میر جاوید اقبال حسین رضا انصاری ہاشمی وڑائچ گل لودھی ڈار اعوان".split(
        " ",
      ),
    addresses: [
      "ماڈل ٹاؤن، بلاک سی",
      "گلبرگ 3، گلی 9",
      "جوہر ٹاؤن، بلاک ایچ",
      "سمن آباد، مین روڈ",
      "فیصل ٹاؤن، بلاک بی",
      "اچھرہ بازار کے پیچھے",
    ],
    // Gives a four-digit prefix, a hyphen and seven digits, the first of which comes from the
    // range 2 to 9: "0321", 4 and "120598" become "0321-4120598". The staff phones above are
    // written without the hyphen, so a comparison between the two kinds has to ignore it. `pick`
    // is given no weights, unlike a weighted draw, so putting a prefix in the list twice would be
    // the way to favour it here. The prefixes are strings in order to keep their leading zero. The
    // function holds no state and may return the same number twice; distinct customers need a
    // check by the caller.
    phone: (random) =>
      `${random.pick(["0300", "0301", "0321", "0322", "0333", "0345", "0312"])}-${random.whole(2, 9)}${random.digits(6)}`,
  },
  lines: {
    mens: {
      share: 8,
      customers: "men",
      daysToMake: 8,
      pieces: 4,
      workflow: { requiresDesignerStep: true, requiresCuttingStep: true, faultToAnotherArtisan: true },
      form: [
        {
          label: "لباس",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["شلوار قمیض", 2_600, { frequency: 8 }],
              ["کرتا پاجامہ", 2_400, { frequency: 3 }],
              ["واسکٹ", 4_500, { frequency: 2 }],
              ["شیروانی", 28_000, { frequency: 0.5 }],
            ]),
            oneOf([["بین"], ["کالر"]]),
            extras([
              ["ڈبل سلائی", 300],
              ["سائیڈ جیب", 100],
              ["ڈیزائن بٹن", 250],
            ]),
          ],
        },
        {
          label: "ناپ",
          asGrid: true,
          fields: [
            size("قمیض لمبائی", 40, 2),
            size("تیرا", 18, 0.75),
            size("بازو", 24, 1),
            size("چھاتی", 42, 3),
            size("کمر", 39, 3.5),
            size("گھیرا", 25, 1.5),
            size("گلا", 15.5, 0.75),
            ...shalwar,
          ],
        },
      ],
    },
    womens: {
      share: 7,
      customers: "women",
      daysToMake: 10,
      pieces: 4,
      workflow: {
        requiresDesignerStep: true,
        requiresCuttingStep: true,
        offersTrial: true,
        maxTrials: 2,
        profilePrompt: "auto_open",
      },
      form: [
        {
          label: "سوٹ",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["سادہ سوٹ", 2_200, { frequency: 6 }],
              ["استر والا سوٹ", 3_200, { frequency: 3 }],
              ["فراک", 4_800],
              ["لہنگا", 16_000, { frequency: 0.4 }],
            ]),
            extras([
              ["پائپنگ", 350],
              ["لیس لگائی", 120, { per: "میٹر", most: 8 }],
              ["پیکو", 200],
            ]),
          ],
        },
        {
          label: "ناپ",
          asGrid: true,
          fields: [
            size("قمیض لمبائی", 42, 2),
            size("تیرا", 14.5, 0.75),
            size("بازو", 21, 1.5),
            size("چھاتی", 37, 3),
            size("کمر", 34, 3),
            size("ہپ", 41, 3),
            size("گھیرا", 24, 2),
            ...shalwar,
          ],
        },
      ],
    },
    tappe: {
      share: 2,
      customers: "women",
      daysToMake: 12,
      pieces: 2,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "کڑھائی",
          onReceipt: true,
          inSummary: true,
          fields: [
            oneOf([
              ["پورا بلوچی سیٹ", 14_500, { frequency: 3 }],
              ["گلا اور جیب", 8_500],
              ["صرف گلا", 4_200],
            ]),
            oneOf([["ریشمی دھاگا", 1_500], ["کاٹن دھاگا"]]),
          ],
        },
        {
          label: "ڈیزائن",
          fields: [oneOf([["کلاسک"], ["ڈائمنڈ"], ["تکون والا"]], { meaning: "pattern_set", isRequired: false })],
        },
        {
          label: "پٹی کوڈ",
          asGrid: true,
          fields: [laneCode(1, "زہ"), laneCode(2, "طناب"), laneCode(3, "تت")],
        },
        {
          label: "سائز",
          fields: [sizesIn("وجب", 0.5)("سیٹ کا سائز", 5, 0.4, { meaning: "pattern_size" })],
        },
      ],
    },
    zehdoozi: {
      share: 2,
      customers: "women",
      daysToMake: 25,
      pieces: 1,
      workflow: { requiresDesignerStep: true },
      form: [
        {
          label: "ہاتھ کا کام",
          onReceipt: true,
          inSummary: true,
          fields: [
            extras(
              [
                ["گلا", 7_500, { handRate: 3_600, frequency: 4 }],
                ["بازو", 4_500, { handRate: 2_200, frequency: 2 }],
                ["دامن", 9_500, { handRate: 4_800 }],
              ],
              { isRequired: true, isHandWork: true },
            ),
            oneOf([["دبکہ"], ["گوٹا"], ["زردوزی"], ["ستارہ موتی"]]),
            written("رنگ", "سنہری", "چاندی", "میرون اور سنہری", "کپڑے کے ساتھ ملتا"),
          ],
        },
      ],
    },
    retail: { share: 3, customers: "all", daysToMake: 0, pieces: 3, form: [] },
  },
  goods: [
    {
      title: "واش اینڈ ویئر",
      code: "WW",
      category: "مردانہ کپڑا",
      maker: "گریس",
      unit: "m",
      price: 950,
      perSale: [4, 4.5],
      colours: [
        ["سفید", "WHT"],
        ["آف وائٹ", "OFW"],
        ["گرے", "GRY"],
        ["نیوی بلیو", "NVY"],
      ],
      clothFor: ["mens"],
    },
    {
      title: "بوسکی",
      code: "BK",
      category: "مردانہ کپڑا",
      unit: "gaz",
      price: 3_400,
      perSale: [7, 7.5],
      clothFor: ["mens"],
    },
    {
      title: "لان",
      code: "LW",
      category: "زنانہ کپڑا",
      unit: "m",
      price: 780,
      perSale: [2.5, 5],
      colours: [
        ["گلابی", "PNK"],
        ["فیروزی", "TRQ"],
        ["پیلا", "YLW"],
      ],
      clothFor: ["womens"],
    },
    { title: "استر", code: "AS", category: "زنانہ کپڑا", unit: "m", price: 260, perSale: [2, 3] },
    { title: "لیس رول", code: "LR", category: "سامان", unit: "pcs", price: 450, perSale: [1, 3] },
    { title: "کف لنکس", code: "CL", category: "سامان", unit: "pcs", price: 1_200, perSale: [1, 1] },
  ],
  tenders: { cash: 7, card: 1, bank_transfer: 2 },
  roundSum: 100,
  words: {
    till: "کاؤنٹر",
    profile: "اپنا ناپ",
    garmentNotes: ["عید سے پہلے لازمی", "پچھلے سوٹ جیسا", "کپڑا شرنک کر لیں", "بازو تھوڑا کھلا رکھیں"],
    ownCloth: "گاہک کا اپنا کپڑا",
    orderCancelled: "گاہک نے ارادہ بدل لیا",
    paymentVoided: "دو بار درج ہو گئی تھی",
    cashShort: "ایک گاہک کا بقایا کل ملے گا",
    walkIn: "عام گاہک",
    trialChange: "کمر آدھا انچ تنگ کریں",
    bonus: "وقت سے پہلے صاف کام",
    leave: { sick: "بیماری", yearly: "سالانہ چھٹی" },
    tags: ["پرانا گاہک", "دلہن", "تھوک"],
  },
};
