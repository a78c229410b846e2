/*
 * Drives the real dialog through clicks, keys and typing, against a test database, and checks what
 * reaches `onAdd`. `show` renders it for a product sold by the piece and can change the variants
 * on sale while it is open. Two options are used where the test needs the grid, and one where it
 * needs the list.
 */
import { act, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { appError } from "#shared/errors.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { GoodsMatrixDialog } from "#ui/features/goods/GoodsMatrixDialog.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

/**
 * Each label doubles as the value's id, so the variant id "M red" can be split at the space into
 * its `optionValueIds`. Labels must therefore contain no spaces.
 */
const option = (id: string, labels: readonly string[]) => ({
  id,
  name: id,
  values: labels.map((label) => ({ id: label, label, code: label, active: true })),
});

/** Shows the dialog for a product that has these variants, each named by its options' values. */
async function show(
  options: readonly ReturnType<typeof option>[],
  variantIds: readonly string[],
  onAdd: () => Promise<void>,
) {
  const { database } = await openTestTill();
  // Replaced by the state setter when `Dialog` first renders, so `sellOnly` has an effect only
  // after `renderScreen`.
  let setOnSale: (variantIds: readonly string[]) => void = () => {};
  function Dialog() {
    // Kept as state so that a change rerenders the same open dialog; a fresh mount would start
    // without the counts already staged.
    const [onSale, set] = useState(variantIds);
    setOnSale = set;
    return (
      <GoodsMatrixDialog
        storeId="s"
        product={{ ...documentFor("products", { id: "p", unit: "pcs" }), options }}
        variants={onSale.map((id) =>
          documentFor("product_variants", { id, optionValueIds: id.split(" "), tracked: false }),
        )}
        branchPrices={new Map()}
        onHand={new Map()}
        brand={documentFor("brands", { id: "b" })}
        onAdd={onAdd}
        onClose={() => {}}
      />
    );
  }
  const { remove } = renderScreen(<Dialog />, { database });
  onTestFinished(remove);
  return { sellOnly: (...ids: readonly string[]) => act(() => setOnSale(ids)) };
}

test("pieces are staged by keys, and a failed add keeps them for one more press", async () => {
  const options = [option("size", ["M", "L"]), option("colour", ["red", "blue"])];
  // Only the first call rejects. The second falls back to the plain mock and succeeds.
  const onAdd = vi.fn<() => Promise<void>>().mockRejectedValueOnce(appError("INTERNAL_ERROR", "The disk is full."));
  await show(options, ["M red", "L red", "L blue"], onAdd);
  const focused = () => document.activeElement as HTMLElement;
  // React listens at the root, so the event has to bubble to reach the cell's handler.
  const press = (key: string) =>
    act(() => void focused().dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true })));
  const stage = () => act(() => focused().click());
  const add = () => act(async () => document.querySelector<HTMLElement>("[type=submit]")?.click());

  // The keys go to whatever has the focus, so the test waits until the first sold cell has taken
  // it.
  await vi.waitFor(() => expect(focused().id).toBe("goods-cell-M red"));
  expect(document.querySelector("tbody tr")?.textContent).toContain(WORDS.goodsNotSold);
  // Three clicks and one Backspace leave 2 of "M red". Down moves to "L red", End to "L blue", and
  // one click stages 1 there.
  stage();
  stage();
  stage();
  press("Backspace");
  press("ArrowDown");
  press("End");
  stage();
  await add();
  await vi.waitFor(() => expect(document.body.textContent).toContain(`${WORDS.errorUnexpected} (INTERNAL_ERROR)`));
  await add();

  const items = [
    { variantId: "M red", quantity: 2 },
    { variantId: "L blue", quantity: 1 },
  ];
  // Equal items in both calls show that the failed add did not clear the counts.
  expect(onAdd.mock.calls).toEqual([[items], [items]]);
});

test("a dialog with several pieces chosen asks before it drops them", async () => {
  await show([option("size", ["M", "L"])], ["M", "L"], async () => {});
  const row = await vi.waitUntil(() => document.getElementById("goods-cell-M"));
  // Two clicks on the same row stage two pieces, so Escape has something to lose.
  for (const _ of ["first", "second"]) act(() => row.click());
  act(() => void row.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  await vi.waitFor(() => expect(document.body.textContent).toContain(WORDS.orderDiscardChangesTitle));
});

test("in a list, a count can be emptied and typed again", async () => {
  const onAdd = vi.fn<() => Promise<void>>();
  await show([option("size", ["M", "L"])], ["M", "L"], onAdd);
  const find = <E extends HTMLElement>(selector: string) =>
    vi.waitFor(() => {
      const found = document.querySelector<E>(selector);
      expect(found).not.toBeNull();
      return found as E;
    });
  const row = await find("#goods-cell-M");
  act(() => row.click());
  const box = await find<HTMLInputElement>("li input");
  // The focus has to be in the box before it is emptied. Otherwise the count of 0 would hide the
  // stepper and move the focus to the row.
  act(() => box.focus());
  typeInto(box, "");
  typeInto(box, "5");
  await act(async () => document.querySelector<HTMLElement>("[type=submit]")?.click());
  expect(onAdd.mock.calls).toEqual([[[{ variantId: "M", quantity: 5 }]]]);

  typeInto(box, "");
  // Leaving the box while the count is 0 ends the counting, so the stepper turns invisible but
  // stays in the document.
  act(() => row.focus());
  expect(document.querySelector("li .invisible input")).not.toBeNull();
});

test("what was counted of a variant that is no longer on sale is not added", async () => {
  const onAdd = vi.fn<() => Promise<void>>();
  const { sellOnly } = await show([option("size", ["M", "L"])], ["M", "L"], onAdd);
  for (const id of ["M", "L"]) {
    const row = await vi.waitUntil(() => document.getElementById(`goods-cell-${id}`));
    act(() => row.click());
  }
  // "M" leaves the sale with one piece already staged, so the submit has to pass over that count
  // and send "L" alone.
  sellOnly("L");
  await act(async () => document.querySelector<HTMLElement>("[type=submit]")?.click());
  expect(onAdd.mock.calls).toEqual([[[{ variantId: "L", quantity: 1 }]]]);
});
