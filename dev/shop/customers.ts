/*
 * Invents the shop's customers and remembers them, so that later orders can bring the same people
 * back. A caller takes a customer from the pool, asks for sizes field by field, and may then store
 * the measured sizes as a profile. New customers are written through the shop builder, while the
 * pool's own memory of people, phone numbers and sizes lives in the closure and in the maps each
 * customer carries.
 */
import { type Actor, type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import type { LineDescription, SizeDescription } from "#dev/shop/description.ts";
import { type OrderForm, roundTo } from "#dev/shop/order-form.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { countryOffers } from "#shared/constants/countries.ts";
import { phoneMatchingKey } from "#shared/utils/phone.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";

export interface Customer {
  readonly record: Draft<"customers">;
  /** The deviation from the typical body, which shifts most sizes in the same direction. */
  readonly build: number;
  /**
   * Keyed by field id and filled on first use, so a repeated question about the same field gets
   * the same answer.
   */
  readonly sizes: Map<string, number>;
  /**
   * Holds one profile per business line; a later save for the same line replaces the entry here,
   * though the earlier document was also added to the shop.
   */
  readonly profiles: Map<BusinessLine, Draft<"customer_profiles">>;
}

export type CustomerPool = ReturnType<typeof createCustomerPool>;

export function createCustomerPool(shop: ShopBuilder) {
  const { random, description, countryCode } = shop;
  const { people, words } = description;
  // Only customers created by `next` enter these lists, so the shared stranger is never drawn as a
  // returning customer.
  const byGender: Readonly<Record<"women" | "men", Customer[]>> = { women: [], men: [] };
  const phones = new Set<string>();
  let stranger: Customer | undefined;

  return {
    /** Returns the one customer who stands for all strangers. */
    walkIn: (at: number, till: Draft<"devices">, cashier: Actor): Customer =>
      (stranger ??= register(words.walkIn, at, till, cashier)),

    /** Returns the next customer, who may be new or returning. */
    next(
      wanted: LineDescription["customers"],
      at: number,
      till: Draft<"devices">,
      cashier: Actor,
      returning: number,
    ): Customer {
      // The gender is settled first because it decides both the list of known customers and the
      // list of first names.
      const gender = wanted === "all" ? random.pick(["women", "men"] as const) : wanted;
      const known = byGender[gender];
      // With nobody known yet for this gender, a new customer is made whatever the value of
      // `returning`.
      if (known.length > 0 && random.chance(returning)) return random.pick(known);
      const firstName = random.pick(gender === "women" ? people.women : people.men);
      const customer = register(`${firstName} ${random.pick(people.families)}`, at, till, cashier);
      known.push(customer);
      return customer;
    },

    sizeOf({ sizes, build }: Customer, fieldId: string, { typical, spread, step, meaning }: SizeDescription): number {
      // Pattern sizes skip the customer's map and ignore `build`: each call draws again, and about
      // seven in ten give the typical size.
      if (meaning === "pattern_size")
        return random.chance(0.7) ? typical : roundTo(typical + random.spread() * spread, step);
      const known = sizes.get(fieldId);
      if (known !== undefined) return known;
      // The build weighs more than the per-field chance, so one person's sizes lean the same way.
      // With typical 100, spread 4, build 1 and a chance part of 0, the size is 100 + 4 × 0.75 =
      // 103.
      const size = roundTo(typical + spread * (0.75 * build + 0.5 * random.spread()), step);
      sizes.set(fieldId, size);
      return size;
    },

    /** Keeps what was measured for the next visit. */
    saveProfile(
      { record, profiles }: Customer,
      businessLine: BusinessLine,
      form: OrderForm,
      sizes: ReadonlyMap<string, number>,
      at: number,
      cashier: Actor,
    ): void {
      // Fields without a size in the given map are dropped, which leaves out choices and texts
      // that were never measured.
      const values = form.flatMap(({ group, fields }) =>
        fields.flatMap(({ field }) => {
          const numberValue = sizes.get(field.id);
          if (numberValue === undefined) return [];
          return [
            {
              fieldId: field.id,
              groupId: group.id,
              groupLabel: group.label,
              ...(field.label !== undefined && { fieldLabel: field.label }),
              inputType: field.inputType,
              ...(field.unit !== undefined && { unit: field.unit }),
              numberValue,
            },
          ];
        }),
      );
      // Without a single measured value no profile is added, and any earlier one stays in the map.
      if (values.length === 0) return;
      const profile = shop.add("customer_profiles", at, cashier, {
        clientCustomerProfileId: random.id(at),
        customerId: record.id,
        businessLine,
        label: words.profile,
        measurements: [
          { id: random.id(at), values, recordedAt: iso(at), recordedById: cashier.id, recordedByName: cashier.name },
        ],
      });
      profiles.set(businessLine, profile);
    },
  };

  function register(name: string, at: number, till: Draft<"devices">, cashier: Actor): Customer {
    const phone = unusedPhone();
    // The till's counter is raised before it is read, so it ends up equal to the number given out:
    // from 41, both become 42. The till draft itself is changed, which keeps numbers from
    // repeating on that till.
    const record = shop.add("customers", at, cashier, {
      clientCustomerId: random.id(at),
      customerNumber: ++till.lastIssuedCustomerNumber,
      deviceCode: till.deviceCode,
      name,
      phone,
      phoneNormalized: phoneMatchingKey(phone, countryCode),
      nameTokens: nameTokensFor(name),
      ...(random.chance(0.25) && { address: random.pick(people.addresses) }),
      ...(random.chance(0.08) && { tags: [random.pick(words.tags)] }),
      ...(countryOffers(countryCode, "customerEmail") &&
        random.chance(0.5) && { email: `${name.toLowerCase().replace(/[^a-z]+/g, ".")}@mail.example` }),
      ...(random.chance(0.3) && {
        marketingConsent: [
          {
            id: random.id(at),
            state: random.chance(0.8) ? ("granted" as const) : ("withdrawn" as const),
            at: iso(at),
            source: "counter" as const,
            byId: cashier.id,
            byName: cashier.name,
            storeId: till.storeId,
            deviceCode: till.deviceCode,
          },
        ],
      }),
    });
    return { record, build: random.spread(), sizes: new Map(), profiles: new Map() };
  }

  function unusedPhone(): string {
    for (let tries = 0; ; tries++) {
      // The first 20 tries use the country's own generator; after that the last four characters
      // are replaced by random digits to widen the choice.
      const usual = people.phone(random);
      // A country's range of fictional numbers can be too small for a large shop.
      const phone = tries < 20 ? usual : usual.slice(0, -4) + random.digits(4);
      if (phones.has(phone)) continue;
      phones.add(phone);
      return phone;
    }
  }
}
