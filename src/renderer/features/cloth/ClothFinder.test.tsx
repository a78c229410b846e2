import { act } from "react";
import { expect, onTestFinished, test } from "vitest";
import { typeInto } from "#ui/components/testing.tsx";
import { assemble } from "#ui/db/catalogue/goods-catalogue.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { ClothFinder } from "#ui/features/cloth/ClothFinder.tsx";
import { renderScreen } from "#ui/screens/testing.tsx";

test("after a code that is no cloth's, the next scan replaces it", async () => {
  const { database } = await openTestTill();
  const props = {
    catalogue: assemble([], [], [], []),
    brandId: "b",
    storeId: "s",
    disabled: false,
    onClose: undefined,
  };
  const { container, remove } = renderScreen(<ClothFinder {...props} onPick={() => {}} />, { database });
  onTestFinished(remove);
  const box = container.querySelector("input") as HTMLInputElement;
  typeInto(box, "626");
  act(() => void box.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
  expect([box.selectionStart, box.selectionEnd]).toEqual([0, 3]);
});
