import { beforeEach, expect, test, vi } from "vitest";
import { answering, asked, aSet, aTile, fixed, ordering } from "#pattern/testing/documents.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { draftDesignCapturer, tillDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

const classic = aSet({ isDefault: true, groupBindings: [asked("ring-1", "edge"), fixed("centre", "7")] });
const lotus = aSet({ id: "lotus", name: "Lotus", groupBindings: [asked("ring-1", "edge")] });
const form = answering({ edge: "12" });
const garment = (orderDetailId: string, edge: string) => ({ orderDetailId, entries: answering({ edge }).entries });

let warnings: () => string[];
beforeEach(() => {
  const { logged } = standInForHost({});
  warnings = () => logged.filter(({ level }) => level === "warn").map(({ message }) => message);
});

async function tillWith(sets: TappeSet[], tiles: TappeTile[] = [aTile("7"), aTile("12")]) {
  const { database } = await openTestTill();
  for (const set of sets) await database.tappe_sets.insert(set);
  for (const tile of tiles) await database.tappe_tiles.insert(tile);
  const store = (design: GarmentDesignFields | undefined) =>
    database.garment_designs.insert(documentFor("garment_designs", { id: "design", ...design }));
  return { database, store, captureDraft: draftDesignCapturer(database, BRAND_ID, form) };
}

test("each garment of a draft is frozen with its own choice, unless its sheet stays empty", async () => {
  const { captureDraft } = await tillWith([classic, lotus]);
  const lotusPicked = { designSetId: "lotus" };
  const designs = await captureDraft({
    businessLine: "tappe",
    garments: [garment("a", "12"), { ...garment("b", "12"), ...lotusPicked }, { ...garment("c", ""), ...lotusPicked }],
  });
  expect([...designs].map(([id, { setName }]) => [id, setName])).toEqual([
    ["a", "Classic"],
    ["b", "Lotus"],
  ]);
});

test.each(["12.5", "a/b", "a\\b", "x".repeat(65)])(
  "the typed code %s does not keep the design from being stored",
  async (code) => {
    const { captureDraft, store } = await tillWith([classic]);
    const designs = await captureDraft({ businessLine: "tappe", garments: [garment("a", code)] });
    expect(await store(designs.get("a"))).toMatchObject({ setName: "Classic", codes: [] });
  },
);

test("a design that is too large or fails does not affect the other garments' designs", async () => {
  const drawing = (id: string, lengths: number[]) =>
    aTile(id, { paths: lengths.map((length) => "M0 0".padEnd(length)) });
  const tiles = [drawing("7", [200_000, 200_000, 200_000]), drawing("big", [200_000, 200_000, 195_000]), aTile("12")];
  const { captureDraft } = await tillWith([classic], tiles);
  const broken = { orderDetailId: "broken", entries: null as never };

  const designs = await captureDraft({
    businessLine: "tappe",
    garments: [garment("big", "big"), broken, garment("a", "12")],
  });
  expect([...designs.keys()]).toEqual(["a"]);
  expect(warnings()).toEqual(["garment design over the size cap, not saved", "garment design not captured"]);
});

test("lines without patterns read nothing, and a failed read is logged as a warning", async () => {
  const { database, captureDraft } = await tillWith([classic]);
  vi.spyOn(database.tappe_sets, "find").mockImplementation(() => {
    throw new Error("disk");
  });
  const captureOne = tillDesignCapturer(database, BRAND_ID, form);
  const garments = [garment("a", "12")];

  expect(await captureOne({ businessLine: "mens", entries: form.entries })).toBeNull();
  expect((await captureDraft({ businessLine: "mens", garments })).size).toBe(0);
  expect(warnings()).toEqual([]);
  expect(await captureOne({ businessLine: "tappe", entries: form.entries })).toBeNull();
  expect((await captureDraft({ businessLine: "tappe", garments })).size).toBe(0);
  expect(warnings()).toEqual(["garment design not captured", "garment designs not captured"]);
});

test.each([{ active: false }, { deletedAt: "2026-01-01T00:00:00.000Z" }])(
  "an ordered garment keeps its set and tile after both are changed to %o",
  async (removal) => {
    const { database } = await tillWith([classic, lotus]);
    const capture = tillDesignCapturer(database, BRAND_ID, form);
    const answers = { businessLine: "tappe", entries: form.entries } as const;
    const design = (await capture({ ...answers, pickedSetId: "lotus" }))!;

    await database.tappe_sets.modify("lotus", (set) => ({ ...set, ...removal }));
    await database.tappe_tiles.modify("12", (tile) => ({ ...tile, ...removal }));
    await database.tappe_tiles.insert(aTile("0-successor", { code: "12" }));

    expect(await capture({ ...answers, ordered: ordering(design, form) })).toEqual(design);
    expect(await capture({ ...answers, pickedSetId: "lotus" })).toMatchObject({ setName: "Classic" });
  },
);
