import { firstValueFrom } from "rxjs";
import { describe, expect, test } from "vitest";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { handOverGarments } from "#ui/db/shelves/hand-over.ts";
import { shelfStation$, type ShelfStationQuery } from "#ui/db/shelves/shelf-station.ts";
import { moveGarment, shelveGarment, takeOffShelf, unshelveGarments } from "#ui/db/shelves/shelving.ts";
import { BIN, openTestWorkshop, WORKSHOP_CONTEXT as context, workFor, WORKFLOW } from "#ui/db/testing/workshop.ts";

const SEWN = { status: "returned_from_designer", designerRole: "hand_designer" } as const;
const SHELVED = { status: "ready_for_delivery", shelfId: "bin" } as const;
const refusal = (constraint: string) => ({ errors: [{ params: { constraint } }] });

async function openShelves() {
  const workshop = await openTestWorkshop();
  const { database } = workshop;
  await database.shelves.bulkInsert([
    { ...BIN, id: "other", label: "B2", columnIndex: BIN.columnIndex + 1 },
    { ...BIN, id: "retired", active: false },
  ]);
  return { ...workshop, garment: (id: string) => database.order_details.get(id) };
}

describe("the writers", () => {
  test.each<[Partial<OrderDetail>, string, string]>([
    [{ status: "pending" }, "bin", "not_shelvable"],
    [{ status: "with_designer" }, "bin", "not_shelvable"],
    [{ status: "delivered" }, "bin", "not_shelvable"],
    [{ ...SEWN, designerRole: "master", trialDate: "2030-01-10" }, "bin", "cut_only"],
    [{ ...SEWN, trialDate: "2030-01-10" }, "bin", "awaiting_trial"],
    [SEWN, "retired", "inactive"],
  ])("shelving a garment with %o in the bin %s is refused as %s", async (fields, bin, constraint) => {
    const { database, addGarment, garment } = await openShelves();
    await addGarment("g", "mens", fields);
    const before = await garment("g");
    await expect(shelveGarment(database, "g", bin, context)).rejects.toMatchObject(refusal(constraint));
    expect(await garment("g")).toEqual(before);
  });

  test.each([
    ["mens", SEWN],
    ["cleaning", { status: "pending" }],
    ["cleaning", SEWN],
  ] as const)(
    "a garment of the %s line is shelved, moved, and returns to its earlier status when taken off",
    async (line, fields) => {
      const { database, addGarment, garment } = await openShelves();
      await database.brands.modify(context.brandId, (brand) => ({ ...brand, readyAtFrom: brand.createdAt }));
      await addGarment("g", line, fields);
      await expect(moveGarment(database, "g", "other", context)).rejects.toMatchObject(refusal("not_shelved"));
      await shelveGarment(database, "g", "bin", context);
      const shelved = await garment("g");
      expect(shelved).toMatchObject({ ...SHELVED, readyAt: expect.any(String) });

      await shelveGarment(database, "g", "bin", context);
      await moveGarment(database, "g", "bin", context);
      expect(await garment("g")).toEqual(shelved);

      await moveGarment(database, "g", "other", context);
      expect(await garment("g")).toMatchObject({ shelfId: "other", readyAt: shelved?.readyAt });
      await takeOffShelf(database, "g", context);
      expect(await garment("g")).toMatchObject({ status: fields.status });
      expect(await garment("g")).not.toHaveProperty("shelfId");
    },
  );

  test("taking off a garment that an artisan holds does not finish their work", async () => {
    const { database, addGarment, garment } = await openShelves();
    await addGarment("g", "mens", { status: "with_designer", shelfId: "bin" });
    await takeOffShelf(database, "g", context);
    expect((await garment("g"))?.status).toBe("with_designer");
  });

  test("a hand-over that is written during a move is not undone by it", async () => {
    const { database, addGarment, garment } = await openShelves();
    await addGarment("g", "mens", SHELVED);
    const move = moveGarment(database, "g", "other", context);
    const handOver = database.order_details.modify("g", ({ shelfId: _shelfId, ...rest }) => ({
      ...rest,
      status: "delivered",
    }));
    await expect(move).rejects.toMatchObject(refusal("not_shelved"));
    await handOver;
    expect(await garment("g")).not.toHaveProperty("shelfId");
  });

  test("an undo restores status and bin, and leaves alone what was handed over or put elsewhere meanwhile", async () => {
    const { database, addGarment, garment } = await openShelves();
    for (const id of ["shelved", "gone", "elsewhere", "moved"]) await addGarment(id, "mens", SHELVED);
    await handOverGarments(database, ["gone"], context);
    await moveGarment(database, "elsewhere", "other", context);
    const { shelfId } = SHELVED;
    const entries = [
      ...["shelved", "gone", "elsewhere"].map((garmentId) => ({ garmentId, shelfId, previousStatus: SEWN.status })),
      { garmentId: "moved", shelfId, previousStatus: SHELVED.status, previousShelfId: "other" },
    ];
    expect(await unshelveGarments(database, entries, context)).toEqual({
      reverted: ["shelved", "moved"],
      movedOn: ["gone", "elsewhere"],
    });
    const after = await database.order_details.getMany(["shelved", "gone", "elsewhere", "moved"]);
    expect(after.map(({ status, shelfId }) => [status, shelfId])).toEqual([
      ["returned_from_designer", undefined],
      ["delivered", undefined],
      ["ready_for_delivery", "other"],
      ["ready_for_delivery", "other"],
    ]);
    const designer = { ...context, user: { ...context.user, role: "digital_designer" } } as const;
    await expect(takeOffShelf(database, "moved", designer)).rejects.toThrow("This action requires work.shelve.");
    await expect(handOverGarments(database, ["moved"], designer)).rejects.toThrow("This action requires work.deliver.");
    expect((await garment("moved"))?.shelfId).toBe("other");
  });
});

describe("the station", () => {
  const { brandId, storeId, currencyCode } = context;
  const EVERYTHING: ShelfStationQuery = {
    brandId,
    storeId,
    workflow: WORKFLOW,
    currencyCode,
    thisDeviceId: "T1",
    today: "2030-01-20",
    term: "",
    businessLines: [],
    overdueOnly: false,
  };

  async function openStation() {
    const shelves = await openShelves();
    const lanes = async (query: Partial<ShelfStationQuery> = {}) => {
      const { toShelve, onShelf, counts, capped } = await firstValueFrom(
        shelfStation$(shelves.database, { ...EVERYTHING, ...query }),
      );
      return { toShelve: toShelve.map(({ id }) => id), onShelf: onShelf.map(({ id }) => id), counts, capped };
    };
    return { ...shelves, lanes };
  }

  test("lists what can go on a shelf and what is on one, under each filter", async () => {
    const { addGarment, lanes } = await openStation();
    await addGarment("a-sewn", "mens", { ...SEWN, promisedDeliveryDate: "2030-01-19" });
    await addGarment("b-held", "womens", { status: "with_designer", designerRole: "hand_designer" });
    await addGarment("c-plain", "cleaning");
    await addGarment("d-shelved", "mens", SHELVED);
    await addGarment("e-elsewhere", "womens", { ...SHELVED, shelfId: "other" });
    await addGarment("unsewn", "mens");
    await addGarment("cutting", "mens", { status: "with_designer", designerRole: "master" });
    await addGarment("awaiting", "mens", { ...SEWN, trialDate: "2030-01-10" });
    await addGarment("astray", "mens", { ...SEWN, shelfId: "bin" });

    expect(await lanes()).toEqual({
      toShelve: ["a-sewn", "c-plain", "b-held"],
      onShelf: ["d-shelved", "e-elsewhere"],
      counts: { toShelve: 3, onShelf: 2 },
      capped: false,
    });
    expect(await lanes({ binId: "other" })).toMatchObject({ toShelve: { length: 3 }, onShelf: ["e-elsewhere"] });
    expect(await lanes({ businessLines: ["womens"] })).toMatchObject({
      toShelve: ["b-held"],
      onShelf: ["e-elsewhere"],
    });
    expect(await lanes({ overdueOnly: true })).toMatchObject({ toShelve: ["a-sewn"], onShelf: [] });
    expect(await lanes({ term: "ZZ-0001" })).toMatchObject({ toShelve: [], onShelf: [] });
  });

  test("hundreds of garments that nobody collects hide neither a finished garment nor a bin's contents", async () => {
    const { database, addGarment, lanes } = await openStation();
    const old = Array.from({ length: 410 }, (_, at) => workFor(`old-${at}`, "mens", SHELVED));
    await database.orders.bulkInsert(old.map(({ order }) => order));
    await database.order_details.bulkInsert(old.map(({ garment }) => garment));
    const createdAt = "2031-01-01T00:00:00.000Z";
    await addGarment("finished", "mens", { ...SEWN, createdAt });
    await addGarment("newest", "mens", { ...SHELVED, shelfId: "other", createdAt });
    expect(await lanes()).toMatchObject({
      toShelve: ["finished"],
      onShelf: { length: 50 },
      counts: { onShelf: 411 },
      capped: true,
    });
    expect(await lanes({ binId: "other" })).toMatchObject({ onShelf: ["newest"], capped: false });
  });

  test("older garments that are still with artisans do not hide those that are back", async () => {
    const { database, addGarment, lanes } = await openStation();
    const sewing = Array.from({ length: 60 }, (_, at) =>
      workFor(`sewing-${at}`, "womens", { status: "with_designer", designerRole: "hand_designer" }),
    );
    await database.orders.bulkInsert(sewing.map(({ order }) => order));
    await database.order_details.bulkInsert(sewing.map(({ garment }) => garment));
    await addGarment("back", "mens", { ...SEWN, createdAt: "2031-01-01T00:00:00.000Z" });
    const { toShelve, counts, capped } = await lanes();
    expect([toShelve[0], toShelve.length, counts.toShelve, capped]).toEqual(["back", 50, 61, true]);
  });
});
