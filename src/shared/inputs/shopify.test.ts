/*
 * Feeds raw request bodies to the schemas for connecting a Shopify shop and compares the complete
 * outcome. An accepted input gives the parsed value, and a refused one gives a list of texts made
 * of path and message. The fixtures are valid, so a row of the table spreads or wraps them and
 * changes just what it is about.
 */
import { expect, test } from "vitest";
import {
  connectShopifySchema,
  mapShopifyLocationsSchema,
  setShopifyUnitSizeSchema,
  setShopifyUnitSizesSchema,
  shopifyQueryBodySchema,
} from "#shared/inputs/shopify.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Sixteen hexadecimal characters twice make the 32 that both key patterns require.
 */
const key = "0123456789abcdef".repeat(2);
const shop = { shopDomain: "sara.myshopify.com", clientId: key, clientSecret: `shpss_${key}` };
/**
 * The names p0, p1 and so on are distinct, so the number of keys equals the count: 20 is the last
 * that passes, 21 the first refused.
 */
const query = (count: number) => ({
  query: Object.fromEntries(Array.from({ length: count }, (_, index) => [`p${index}`, ""])),
});
const location = (locationGid: string) => ({ locations: [{ storeId: "s1", locationGid }] });
/**
 * In floating point 0.07 * 100 is 7.000000000000001, so this size would fail a check of decimals
 * that multiplied and expected a whole number.
 */
const size = { productId: "p1", unitSize: 0.07 };

test.each<[string, z.ZodType, unknown, unknown]>([
  ["a shop in capitals", connectShopifySchema, { ...shop, shopDomain: " Sara.MyShopify.com " }, shop],
  [
    "another site, with keys cut short",
    connectShopifySchema,
    { shopDomain: "sara.com", clientId: "ab", clientSecret: "shpss_ab" },
    [
      "shopDomain: Enter the shop’s address on myshopify.com, e.g. my-shop.myshopify.com.",
      "clientId: A client id is 32 hexadecimal characters.",
      "clientSecret: A client secret is 32 hexadecimal characters, sometimes after shpss_.",
    ],
  ],
  ["as many parameters as pass", shopifyQueryBodySchema, query(20), query(20)],
  ["one parameter more", shopifyQueryBodySchema, query(21), ["query: Too many parameters."]],
  ["a location", mapShopifyLocationsSchema, location("gid://shopify/Location/7"), location("gid://shopify/Location/7")],
  [
    "a product for a location",
    mapShopifyLocationsSchema,
    location("gid://shopify/Product/7"),
    ["locations.0.locationGid: Not a Shopify location."],
  ],
  ["sizes in hundredths", setShopifyUnitSizesSchema, { unitSizes: [size] }, { unitSizes: [size] }],
  ["a finer size", setShopifyUnitSizeSchema, { unitSize: 2.555 }, ["unitSize: At most two decimals."]],
  ["one product twice", setShopifyUnitSizesSchema, { unitSizes: [size, size] }, ["unitSizes: duplicate"]],
])("%s", (_, schema, input, outcome) => {
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
