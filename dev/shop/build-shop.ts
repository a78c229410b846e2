import { createBuilder, type ShopDocuments } from "#dev/shop/builder.ts";
import { createCalendar, DAY } from "#dev/shop/calendar.ts";
import { EMIRATES } from "#dev/shop/countries/emirates.ts";
import { IRAN } from "#dev/shop/countries/iran.ts";
import { PAKISTAN } from "#dev/shop/countries/pakistan.ts";
import { UNITED_STATES } from "#dev/shop/countries/united-states.ts";
import { createCustomerPool } from "#dev/shop/customers.ts";
import { linesOf, type ShopDescription } from "#dev/shop/description.ts";
import { stockGoods } from "#dev/shop/goods.ts";
import { writeForm } from "#dev/shop/order-form.ts";
import { fillShelves, takeOrders } from "#dev/shop/orders.ts";
import { addStitchedTiles, collectPatterns } from "#dev/shop/patterns.ts";
import { payArtisans, payWages } from "#dev/shop/payroll.ts";
import { declareHolidays, addBrandAndStores, addShelves, installTills } from "#dev/shop/premises.ts";
import { createRandom } from "#dev/shop/random.ts";
import { SHOP_SIZES, type ShopSize } from "#dev/shop/sizes.ts";
import { hireStaff, keepAttendance } from "#dev/shop/staff.ts";
import { closeDays, openTill } from "#dev/shop/till.ts";
import { withTracedTiles } from "#dev/shop/traced-tiles.ts";
import { openWorkshop } from "#dev/shop/workshop.ts";
import { DEFAULT_DAY_OFF_BY_COUNTRY } from "#shared/constants/calendars.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { type CountryCode, SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";

const SHOPS: Readonly<Record<CountryCode, ShopDescription>> = {
  IR: IRAN,
  PK: PAKISTAN,
  US: UNITED_STATES,
  AE: EMIRATES,
};

/** All that the size `new` has. */
const ENTERED_BEFORE_THE_FIRST_DAY: readonly CollectionName[] = [
  "platform_settings",
  "brands",
  "stores",
  "users",
  "holidays",
  "attribute_groups",
  "attribute_fields",
  "attribute_options",
  "product_categories",
  "product_labels",
  "products",
  "product_variants",
];

export interface ShopOptions {
  readonly country: CountryCode;
  readonly size: ShopSize;
  readonly seed: number;
  /** The moment at which the shop's history ends. */
  readonly now: number;
  /** Overrides the size's length of history, to build a sample quickly. */
  readonly days?: number;
}

/** Builds the whole shop except its passwords. The same options always give the same documents. */
export function buildShop({ country, size, seed, now, days = SHOP_SIZES[size].days }: ShopOptions): ShopDocuments {
  const description = SHOPS[country];
  const [{ timeZone }] = description.stores;
  const calendar = createCalendar({
    zone: tradingZoneFor(country, timeZone, description.brand.timeZone),
    from: now - days * DAY,
    to: now + 60 * DAY,
    dayOff: DEFAULT_DAY_OFF_BY_COUNTRY[country],
    holidays: new Set(Object.keys(description.holidays)),
    hours: description.hours,
  });
  const shop = createBuilder({
    description,
    scale: SHOP_SIZES[size],
    countryCode: country,
    currencyCode: SUPPORTED_COUNTRIES[country].currencyCode,
    random: createRandom(seed),
    calendar,
    now,
    since: now - days * DAY,
  });

  const { brand, store, newStore } = addBrandAndStores(shop);
  const staff = hireStaff(shop, [store.id, newStore.id]);
  declareHolidays(shop);
  addShelves(shop, staff, store.id);
  addShelves(shop, staff, newStore.id);
  const devices = installTills(shop, staff, store.id);
  const [firstTill] = devices;
  if (!firstTill) throw new Error("The shop has no till.");

  const forms = Object.fromEntries(
    linesOf(description).map(({ businessLine, line }) => [
      businessLine,
      writeForm(shop, staff.owner, businessLine, line),
    ]),
  );
  const till = openTill(shop, brand, store);
  const counter = {
    brand,
    store,
    devices,
    staff,
    forms,
    till,
    patterns: forms["tappe"] && withTracedTiles(shop, staff.owner, collectPatterns(shop, staff.owner, forms["tappe"])),
    warehouse: stockGoods(shop, staff.owner, store.id, newStore.id),
    customerPool: createCustomerPool(shop),
    workshop: openWorkshop(shop, staff),
  };
  takeOrders(shop, counter);
  fillShelves(shop, store.id);
  till.writePayments();
  closeDays(shop, staff, store.id);
  payArtisans(shop, staff, store, firstTill);
  payWages(shop, staff);
  keepAttendance(shop, staff, store.id);
  if (counter.patterns) addStitchedTiles(shop, staff.owner);
  if (size === "new") {
    const madeByShop = COLLECTION_NAMES.filter((name) => !ENTERED_BEFORE_THE_FIRST_DAY.includes(name));
    for (const name of madeByShop) shop.documents[name].length = 0;
  }
  return shop.documents;
}
