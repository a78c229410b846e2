/*
 * Fills a till database with generated customers and one measured profile. Each customer is
 * computed from its index alone, so a given index yields the same id, name and phone every time.
 * The customers are written in batches, in rising order of index, and the profile for one of them
 * follows at the end.
 */
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { phoneMatchingKey } from "#shared/utils/phone.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const FIRST_NAMES =
  "نرگس حسین فاطمه زهرا امیرحسین شیرین علی محمد رضا مریم Layla Omar Sara Ahmed ثنا بلال عائشہ گلناز".split(" ");
const FAMILY_NAMES =
  "احمدزاده کاظمی رضایی‌نژاد موسوی صادقی بهرامی حسینی کریمی Haddad Khan Malik چوہدری خان بٹ شاہ قریشی میرزایی یوسفی".split(
    " ",
  );

/** As many customers as a brand has after some years, each with a number of their own. Those who are there stay. */
export async function seedCustomers(
  database: TillDatabase,
  {
    brandId,
    countryCode,
    count,
  }: { readonly brandId: string; readonly countryCode: CountryCode; readonly count: number },
): Promise<void> {
  // The customer at index 0 belongs to the first batch and stands for the whole seed: once it is
  // there, a later call adds nothing, even with a larger count.
  if (await database.customers.get(idOf(0))) return;
  for (let start = 0; start < count; start += BATCH) {
    // The last batch is cut to what remains: a count of 4500 gives 2000, 2000 and 500.
    const batch = Array.from({ length: Math.min(BATCH, count - start) }, (_, at) => customerAt(start + at));
    await database.customers.restore(batch);
  }
  // The profile belongs to index 1, so a count of at least 2 is needed for its customer to exist.
  await database.customer_profiles.restore([measuredTwice(brandId, idOf(1))]);

  function customerAt(at: number): Customer {
    const first = FIRST_NAMES[at % FIRST_NAMES.length];
    // The family name moves on once per full pass of the 18 first names: index 20 takes first name
    // 2 and family name 1. A full name comes back after 18 × 18 = 324 customers.
    const family = FAMILY_NAMES[Math.floor(at / FIRST_NAMES.length) % FAMILY_NAMES.length];
    const name = `${first} ${family}`;
    // A step that shares no factor with ten million: no number comes twice.
    const digits = String((at * 7_654_321) % 10_000_000).padStart(7, "0");
    // Index 2 gives 15,308,642, of which 5308642 is left, so the phone reads 0912 530 8642.
    const phone = `0912 ${digits.slice(0, 3)} ${digits.slice(3)}`;
    return documentFor("customers", {
      id: idOf(at),
      brandId,
      deletedAt: "",
      clientCustomerId: `client ${at}`,
      customerNumber: at + 1,
      deviceCode: "S1",
      name,
      nameTokens: nameTokensFor(name),
      phone,
      phoneNormalized: phoneMatchingKey(phone, countryCode),
      address: "تهران، خیابان ولیعصر، کوچهٔ نسترن، پلاک 12",
    });
  }
}

function measuredTwice(brandId: string, customerId: string): CustomerProfile {
  // Both measurements hold the same two fields and differ in id, time and chest alone.
  const taken = (id: string, recordedAt: string, chest: number) => ({
    id,
    recordedAt,
    recordedById: "maryam",
    recordedByName: "مریم توکلی",
    values: [
      {
        fieldId: "chest",
        groupId: "body",
        groupLabel: "دور سینه",
        inputType: "NUMBER",
        numberValue: chest,
        unit: "cm",
      },
      {
        fieldId: "collar",
        groupId: "style",
        groupLabel: "یقه",
        inputType: "SELECT",
        selectedOptions: [{ optionId: "band", label: "ایستاده", quantity: 1 }],
      },
    ] as const,
  });
  return documentFor("customer_profiles", {
    id: "profile",
    brandId,
    customerId,
    deletedAt: "",
    businessLine: "mens",
    label: "پیراهن عروسی",
    notes: "آستین کمی بلندتر",
    measurements: [taken("old", "2026-03-21T08:30:00.000Z", 96), taken("new", "2026-09-01T08:30:00.000Z", 98.5)],
  });
}

const BATCH = 2000;
/**
 * Padding to six digits makes the ids sort as text in the order of their numbers, up to 999999.
 */
const idOf = (at: number): string => `customer-${String(at).padStart(6, "0")}`;
