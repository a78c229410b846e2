/*
 * Checks that a draft's embroidery comes from the design set picked for the garment and lists only
 * the tiles that its sheet holds.
 */
import { expect, test } from "vitest";
import { answering, asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { draftContextFor } from "#ui/features/printing/paper-contexts.ts";
import { contextOf } from "#ui/papers/testing/contexts.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("the papers of a draft name the design that was picked for a garment, and the strips on its sheet", async () => {
  standInForHost({});
  const { database } = await openTestTill({ countryCode: "AE" });
  const brand = (await database.brands.get(BRAND_ID))!;
  // The default set differs from the picked one, so the name "Lotus" in the result shows that the
  // garment's own choice was used.
  await database.tappe_sets.insert(aSet({ isDefault: true, groupBindings: [fixed("centre", "7")] }));
  // The edge answer "12" fills `ring-1` and the centre is fixed to "7". The yoke is switched off
  // by `yokeField` 0, so its "40" must not appear among the codes.
  const bindings = [asked("ring-1", "edge"), fixed("centre", "7"), fixed("yoke-fill", "40")];
  const withoutYokeField = [{ key: "yokeField", value: 0 }];
  await database.tappe_sets.insert(
    aSet({ id: "lotus", name: "Lotus", params: withoutYokeField, groupBindings: bindings }),
  );
  for (const id of ["7", "12", "40"]) await database.tappe_tiles.insert(aTile(id));

  const form = answering({ edge: "12" });
  const garments = [{ orderDetailId: "g1", entries: form.entries, designSetId: "lotus" }];
  const draft = {
    bill: contextOf({ garments: [] }).view,
    chain: form,
    draft: { businessLine: "tappe", garments },
  } as const;
  const { embroidery } = await draftContextFor({ database, brand, language: "en" }, draft);
  expect(embroidery?.get("g1")).toEqual({ design: "Lotus", codes: ["12", "7"] });
});
