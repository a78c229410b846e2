/*
 * Sets up what the rest of the shop stands on: platform settings, the brand, its stores, shelves,
 * tills and holidays. The brand and stores are added without an author, while shelves and tills
 * name the owner and need a store id, so they come after the stores and the staff. Most records
 * are dated to the shop's start.
 */
import { type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { linesOf } from "#dev/shop/description.ts";
import type { Staff } from "#dev/shop/staff.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { DEFAULT_DAY_OFF_BY_COUNTRY } from "#shared/constants/calendars.ts";
import { HOME_COUNTRY_OF_PRODUCT, PRODUCT_IDENTITIES, PRODUCT_OF_COUNTRY } from "#shared/constants/editions.ts";
import { PLATFORM_SETTINGS_ID } from "#shared/constants/platform.ts";

/**
 * The same two counts describe the layout stored with each store and drive the loops in
 * addShelves, so the two cannot drift apart.
 */
const SHELF_ROWS = 8;
const SHELF_COLUMNS = 9;

/** The brand and its two stores. Everything else refers to them. */
export function addBrandAndStores(shop: ShopBuilder) {
  const { description, countryCode, currencyCode, since } = shop;
  const lines = linesOf(description);
  // The country leads to its product, and the product's home country leads to the identity whose
  // name is used.
  const platform = PRODUCT_IDENTITIES[HOME_COUNTRY_OF_PRODUCT[PRODUCT_OF_COUNTRY[countryCode]]].name;
  shop.add("platform_settings", since, undefined, {
    id: PLATFORM_SETTINGS_ID,
    name: platform[description.language],
    orderTrackingBaseUrl: `https://track.${platform.en.toLowerCase()}.example/`,
  });

  // Only lines that define a workflow get an entry in the workflow map, and the cloth setting
  // appears only if some goods are meant as cloth.
  const brand = shop.add("brands", since, undefined, {
    ...description.brand,
    id: shop.brandId,
    countryCode,
    currencyCode,
    defaultLanguageCode: description.language,
    enabledBusinessLines: lines.map(({ businessLine }) => businessLine),
    businessLineWorkflow: Object.fromEntries(
      lines.flatMap(({ businessLine, line: { workflow } }) => (workflow ? [[businessLine, workflow]] : [])),
    ),
    handDesignerCommissionRate: 0.4,
    inventoryEnabled: true,
    inventorySettings: {
      countMode: "show_expected",
      returnWindowDays: 14,
      exchangeWindowDays: 30,
      crossBranchReturns: false,
      tagFields: ["productName", "variantLabel", "price"],
      ...(description.goods.some(({ clothFor }) => clothFor) && { clothOnTickets: true }),
    },
    attendanceEnabled: true,
    attendanceSettings: {
      tracksSalaried: true,
      tracksPerPiece: false,
      defaultDayOff: DEFAULT_DAY_OFF_BY_COUNTRY[countryCode],
    },
    readyAtFrom: iso(since),
    quickSwitchEnabled: true,
    crmEnabled: true,
    showTerminalNameOnReceipt: true,
  });

  // The order in the description matters: the first store becomes store and the second newStore.
  const [store, newStore] = description.stores.map((fields) =>
    shop.add("stores", since, undefined, {
      ...fields,
      status: "active",
      shelfLayout: {
        rows: { kind: "alpha", count: SHELF_ROWS },
        columns: { kind: "numeric", count: SHELF_COLUMNS },
        labelOrder: "row_first",
      },
    }),
  );
  if (!store || !newStore) throw new Error("A shop needs two stores.");
  return { brand, store, newStore };
}

/**
 * Makes 8 × 9 = 72 shelves with 8 places each, so 576 garments fit. Labels run from A1 for row 0,
 * column 0 to H9 for row 7, column 8, in line with the row-first layout of the store.
 */
export function addShelves(shop: ShopBuilder, staff: Staff, storeId: string): void {
  for (let row = 0; row < SHELF_ROWS; row++) {
    for (let column = 0; column < SHELF_COLUMNS; column++) {
      shop.add("shelves", shop.since, staff.owner, {
        storeId,
        rowIndex: row,
        columnIndex: column,
        label: `${String.fromCharCode(65 + row)}${column + 1}`,
        capacity: 8,
        active: true,
      });
    }
  }
}

/** A terminal that has not issued a number yet. */
export const newDevice = (
  deviceCode: string,
  fields: Pick<Device, "storeId" | "hardwareFingerprint" | "label">,
): Omit<Device, "id" | "createdAt" | "updatedAt" | "version" | "deletedAt" | "brandId"> => ({
  ...fields,
  deviceCode,
  lastIssuedOrderNumber: 0,
  lastIssuedPaymentNumber: 0,
  lastIssuedCustomerNumber: 0,
  lastIssuedDesignerPayoutNumber: 0,
  status: "active",
});

/**
 * The lower bound of the random number has eight hexadecimal digits, like the upper one, so the
 * fingerprint is eight characters long without padding.
 */
export const installTills = (shop: ShopBuilder, staff: Staff, storeId: string): Draft<"devices">[] =>
  ["T1", "T2"].map((deviceCode, index) =>
    shop.add("devices", shop.since, staff.owner, {
      ...newDevice(deviceCode, {
        storeId,
        hardwareFingerprint: shop.random.whole(0x10000000, 0xffffffff).toString(16).toUpperCase(),
        label: `${shop.description.words.till} ${index + 1}`,
      }),
      lastSeenAt: iso(shop.now),
    }),
  );

export function declareHolidays(shop: ShopBuilder): void {
  // The set keeps each year once. A calendar from November to March gives two years, and each gets
  // its full list of holidays, including dates outside the calendar.
  const years = new Set(shop.calendar.days.map(({ date }) => date.slice(0, 4)));
  for (const year of years) {
    for (const [day, name] of Object.entries(shop.description.holidays)) {
      // The keys of the holiday list must be month and day, such as 03-21, to form a full date
      // with the year.
      const date = `${year}-${day}`;
      // A national holiday belongs to no brand.
      const holiday = { kind: "country", countryCode: shop.countryCode, from: date, to: date, name } as const;
      // The brand id is removed from the record that add returns, so this relies on add handing
      // back the stored object itself.
      delete shop.add("holidays", shop.since, undefined, holiday).brandId;
    }
  }
}
