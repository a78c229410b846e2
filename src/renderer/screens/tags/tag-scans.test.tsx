import { act, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { pressKeys, typeInto } from "#ui/components/testing.tsx";
import { assemble } from "#ui/db/catalogue/goods-catalogue.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { SourcePanel } from "#ui/screens/tags/SourcePanel.tsx";
import type { TagsModel } from "#ui/screens/tags/useTagsScreen.ts";
import { renderScreen } from "#ui/screens/testing.tsx";

const BARCODE = "2000000000015";
const CATALOGUE = assemble(
  [documentFor("products", { id: "belt", title: "Belt", status: "active", options: [] })],
  [
    documentFor("product_variants", {
      id: "belt",
      productId: "belt",
      sku: "BELT",
      optionValueIds: [],
      active: true,
      barcodes: [{ kind: "internal", value: BARCODE }],
    }),
  ],
  [],
  [],
);

test("a product scanned after an unknown code, or into a number of tags, gets its tags", async () => {
  const add = vi.fn<TagsModel["add"]>();
  function Panel() {
    const [searchText, setSearchText] = useState("");
    const model = { source: "search", catalogue: CATALOGUE, searchText, setSearchText, add } as unknown as TagsModel;
    return <SourcePanel {...model} />;
  }
  const { database } = await openTestTill();
  const { container, remove } = renderScreen(
    <>
      <Panel />
      <input id="count" />
    </>,
    { database },
  );
  onTestFinished(remove);
  const [box, count] = container.querySelectorAll("input") as unknown as [HTMLInputElement, HTMLInputElement];
  typeInto(box, "626");
  act(() => void box.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
  expect([box.selectionStart, box.selectionEnd]).toEqual([0, 3]);

  act(() => count.focus());
  pressKeys(BARCODE);
  expect(add.mock.calls).toEqual([["belt"]]);
  expect([document.activeElement, box.value]).toEqual([box, ""]);
});
