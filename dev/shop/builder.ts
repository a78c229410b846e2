import type { ShopCalendar } from "#dev/shop/calendar.ts";
import type { ShopDescription } from "#dev/shop/description.ts";
import type { Random } from "#dev/shop/random.ts";
import type { ShopScale } from "#dev/shop/sizes.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import {
  COLLECTION_NAMES,
  COLLECTION_SOFT_DELETES,
  COLLECTION_TENANCY,
  type CollectionName,
} from "#shared/constants/collections.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { type Money, money } from "#shared/utils/money.ts";

/** A document while it is being written. */
export type Draft<C extends CollectionName> = { -readonly [F in keyof Documents[C]]: Documents[C][F] };

export type ShopDocuments = { readonly [C in CollectionName]: Draft<C>[] };

/** What `add` fills in by itself; `id` and `brandId` only where they are not given. */
type AutomaticField = "id" | "createdAt" | "updatedAt" | "version" | "deletedAt" | "brandId";
type NewDocument<C extends CollectionName> = Omit<Documents[C], AutomaticField> & { readonly id?: string };

export type Actor = Pick<User, "id" | "name">;

export type ShopBuilder = ReturnType<typeof createBuilder>;

/** Collects the documents of a shop, each in the form in which the till or head office would have stored it. */
export function createBuilder(options: {
  readonly description: ShopDescription;
  readonly scale: ShopScale;
  readonly countryCode: CountryCode;
  readonly currencyCode: CurrencyCode;
  readonly random: Random;
  readonly calendar: ShopCalendar;
  readonly now: number;
  /** When the first store opened, as far as the records go back. */
  readonly since: number;
}) {
  const { currencyCode, random, now } = options;
  const documents = Object.fromEntries(COLLECTION_NAMES.map((name) => [name, []])) as unknown as ShopDocuments;
  const brandId = random.id(options.since);
  const minorUnits = 10 ** SUPPORTED_CURRENCIES[currencyCode].decimalPlaces;

  return {
    ...options,
    documents,
    brandId,
    minorUnits,

    /** Converts whole units of the currency to `Money`. */
    price: (amount: number): Money => money(amount * minorUnits, currencyCode),

    add<C extends CollectionName>(
      collection: C,
      at: number,
      actor: Actor | undefined,
      fields: NewDocument<C>,
    ): Draft<C> {
      const instant = iso(at);
      const document = {
        id: random.id(at),
        createdAt: instant,
        updatedAt: instant,
        version: 1,
        ...(COLLECTION_SOFT_DELETES[collection] && { deletedAt: "" }),
        ...(COLLECTION_TENANCY[collection].startsWith("brand") && { brandId }),
        ...(actor && {
          createdById: actor.id,
          createdByName: actor.name,
          lastModifiedById: actor.id,
          lastModifiedByName: actor.name,
        }),
        ...fields,
      } as unknown as Draft<C>;
      documents[collection].push(document);
      return document;
    },

    /** Changes a document as of the instant `at`. Returns false, and changes nothing, if that is in the future. */
    change<D extends AuditStamp>(document: D, at: number, actor: Actor, changes: Partial<D>): boolean {
      if (at > now) return false;
      const instant = iso(at);
      Object.assign(document, changes, {
        // Changes are not generated in chronological order.
        updatedAt: instant > document.updatedAt ? instant : document.updatedAt,
        version: document.version + 1,
        lastModifiedById: actor.id,
        lastModifiedByName: actor.name,
      });
      return true;
    },
  };
}

interface AuditStamp {
  updatedAt: string;
  version: number;
  lastModifiedById?: string;
  lastModifiedByName?: string;
}

export const iso = (at: number): string => new Date(at).toISOString();
