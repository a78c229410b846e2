import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { answering, asked, aSet, aTile, ordering } from "#pattern/testing/documents.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { useDesignWarnings } from "#ui/features/tappe/useDesignWarnings.ts";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

test("codes that no strip has are named without the preview, until one is drawn", async () => {
  const { database } = await openTestTill();
  const groupBindings = [asked("ring-1", "edge"), asked("ring-2", "lace")];
  await database.tappe_sets.insert(aSet({ brandId: "b", isDefault: true, groupBindings }));
  const { entries } = answering({ edge: "7", lace: "999" });
  const fields = ["edge", "lace"].map((id) => documentFor("attribute_fields", { id, inputType: "TEXT", active: true }));
  const chain: AttributeChain = { groups: [], fields, options: [], storePrices: [] };
  const garments = [{ orderDetailId: "g", entries }] as unknown as OrderDraft["garments"];
  const Warnings = () => <p>{useDesignWarnings({ businessLine: "tappe", garments }, chain).get("g") ?? "none"}</p>;
  const { remove } = renderScreen(<Warnings />, { database });
  onTestFinished(() => remove());

  await untilShown("none");
  await act(() => database.tappe_tiles.insert(aTile("7", { brandId: "b" })));
  await untilShown(fill(t.designCodesUnknown, { codes: "999" }));
  await act(() => database.tappe_tiles.insert(aTile("999", { brandId: "b" })));
  await vi.waitFor(() => expect(document.body.textContent).toContain("none"));
  await act(() => database.tappe_tiles.modify("7", (tile) => ({ ...tile, active: false })));
  await untilShown(fill(t.designCodesUnknown, { codes: "7" }));
});

test("a strip that was ordered is known by its code also after it was deleted, and another code is not", async () => {
  const { database } = await openTestTill();
  const groupBindings = [asked("ring-1", "edge")];
  await database.tappe_sets.insert(aSet({ id: "rose", brandId: "b", isDefault: true, groupBindings }));
  await database.tappe_tiles.insert(aTile("7", { brandId: "b" }));
  const design = { setId: "rose", codes: [{ groupId: "ring-1", code: "40", found: true }] } as never;
  const ordered = ordering(design, answering({ edge: "40" }), "2026-01-01T00:00:00.000Z");
  const field = documentFor("attribute_fields", { id: "edge", inputType: "TEXT", active: true });
  const chain: AttributeChain = { groups: [], fields: [field], options: [], storePrices: [] };
  const Warnings = ({ edge }: { readonly edge: string }) => {
    const garments = [{ orderDetailId: edge, entries: answering({ edge }).entries, ordered }];
    return <p>{useDesignWarnings({ businessLine: "tappe", garments }, chain).get(edge) ?? `${edge} is known`}</p>;
  };
  const screen = ["40", "999"].map((edge) => <Warnings key={edge} edge={edge} />);
  const { remove } = renderScreen(screen, { database });
  onTestFinished(() => remove());
  await untilShown(fill(t.designCodesUnknown, { codes: "999" }));
  expect(document.body.textContent).toContain("40 is known");
});

test("codes that the chosen design does not draw are named, but no picture's, and none that an ordered garment keeps", async () => {
  const { database } = await openTestTill();
  const add = (set: Parameters<typeof aSet>[0]) => database.tappe_sets.insert(aSet({ brandId: "b", ...set }));
  await add({ isDefault: true, groupBindings: [asked("ring-1", "edge"), asked("ring-2", "lace")] });
  await add({ id: "half", name: "Half", groupBindings: [asked("ring-1", "edge")] });
  await add({ id: "empty", name: "Empty" });
  for (const code of ["7", "12", "40"]) await database.tappe_tiles.insert(aTile(code, { brandId: "b" }));
  const form = answering({ edge: "7", lace: "12", collar: "40" }, { imageLibrary: "pictures" });
  const chain = { groups: [], fields: form.fields, options: [], storePrices: [] } as unknown as AttributeChain;
  const { entries } = form;
  const { design, garment } = ordering({ setId: "half", codes: [] } as never, form);
  const garments = [
    { orderDetailId: "default", entries },
    { orderDetailId: "half", entries, designSetId: "half" },
    { orderDetailId: "empty", entries, designSetId: "empty" },
    { orderDetailId: "ordered", entries, ordered: { design, garment } },
    { orderDetailId: "undrawn", entries, ordered: { garment } },
    { orderDetailId: "plain", entries: entries.slice(2), ordered: { garment } },
  ];
  function Warnings() {
    const warnings = useDesignWarnings({ businessLine: "tappe", garments }, chain);
    return <p>{JSON.stringify([...warnings])}</p>;
  }
  const { remove } = renderScreen(<Warnings />, { database });
  onTestFinished(() => remove());
  const expected = [
    ["half", fill(t.designCodesUntaken, { name: "Half", codes: "12" })],
    ["empty", fill(t.designCodesUntaken, { name: "Empty", codes: "7, 12, 40" })],
    ["undrawn", t.designNotDrawn],
  ];
  await vi.waitFor(() => expect(document.body.textContent).toBe(JSON.stringify(expected)));
});
