/*
 * Drives the garment form through the page as a person would, against a test database, and checks
 * both what is shown and what is stored. `openForm` fills the catalogue and a draft of two shirts,
 * then renders `Host`, which prices the draft and passes edits on through `useDraftEdits`. The
 * small helpers below it find controls by their text or accessible name, press them and type. Some
 * tests hold writes back or change the catalogue behind the form, to show that no input is lost.
 */
import { act, type ReactNode, useState } from "react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { priceDraft } from "#shared/business/orders/price-draft.ts";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { money } from "#shared/utils/money.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { addDraftGarment, updateGarment } from "#ui/db/orders/draft-garments.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { delayWrites } from "#ui/db/testing/delayed-writes.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID } from "#ui/db/testing/till.ts";
import { clothPendingText } from "#ui/features/cloth/cloth-notes.tsx";
import { ClothSection } from "#ui/features/cloth/ClothSection.tsx";
import { CLOTH_GROUP_ID } from "#ui/features/garment-form/field-anchors.ts";
import { GarmentForm } from "#ui/features/garment-form/GarmentForm.tsx";
import { blockingIssuesOf } from "#ui/features/garment-form/issues.ts";
import { useDraftEdits } from "#ui/features/garment-form/useDraftEdits.ts";
import { useStock } from "#ui/features/goods/useStock.ts";
import { useDraft } from "#ui/hooks/drafts.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

/** The minimal host that a screen must provide around the form. */
function Host({ draftId, onFailure }: { readonly draftId: string; readonly onFailure: () => void }): ReactNode {
  // All edits of the form and the cloth row go through this one object, and the garments are read
  // back from it, so an edit shows before it is stored.
  const edits = useDraftEdits(useDraft(draftId), onFailure);
  const [index, setIndex] = useState(0);
  // The text for a cloth choice that is unfinished. While it is set, it is the row's summary and
  // sends the focus to the cloth row.
  const [asked, setAsked] = useState<string>();
  const [chain, brand] = [useAttributeChain("mens"), useBrand()];
  const { catalogue, sources } = useStock({ id: BRAND_ID, currencyCode: "IRT" }, "s");
  const garments = edits.draft?.garments ?? [];
  // Renders nothing until everything has loaded. `openForm` waits for the output element for this
  // reason.
  if (!chain || !brand || !catalogue) return null;
  // Shared by the pricing and the form, so that both work with the same chain, store and currency.
  const prices = { chain, storeId: "s", currencyCode: "IRT" } as const;
  const terms = { ...prices, brand, businessLineWorkflow: undefined, tax: undefined };
  // Prices the whole draft, not just the garment on show, because the output adds up the cloth of
  // all lines.
  const { lines } = priceDraft(garments, "mens", { ...sources, ...terms });
  const line = lines[index];
  // Pressing Next on the last garment leads to an index without a line.
  if (!line) return null;
  const { garment, result } = line;
  const id = garment.orderDetailId;
  const content = (
    <ClothSection
      brand={brand}
      typed={garment.typedCloth}
      garmentId={id}
      pieces={garment.quantity}
      value={garment.cloth}
      view={line.cloth}
      catalogue={catalogue}
      storeId="s"
      disabled={false}
      canDiscount
      onChoose={(choice) => edits.chooseCloth(id, choice)}
      onType={(typedCloth) => edits.changeGarment(id, (one) => ({ ...one, typedCloth }))}
    />
  );
  // Returning true keeps the row open. Once the cloth is complete, `pending` is `undefined`, which
  // also clears the text and lets the row close.
  function holdOpen() {
    const pending = clothPendingOf(garment.typedCloth);
    setAsked(pending && clothPendingText(pending, WORDS));
    return pending !== undefined;
  }
  return (
    <>
      <output>
        {result.unitAmount.amount * garment.quantity + sumOf(lines.map(({ cloth }) => cloth?.amount ?? 0))}
      </output>
      <button onClick={() => setIndex(index + 1)}>Next</button>
      <GarmentForm
        {...{ ...prices, garment }}
        number={index + 1}
        applied={result.appliedAttributes}
        supportsRush
        issues={result.issues}
        blockingIssues={blockingIssuesOf(result.issues)}
        disabled={false}
        cloth={{ summary: asked ?? "", blocking: 0, content, holdOpen }}
        pendingFocusFieldId={asked && CLOTH_GROUP_ID}
        onEntry={(entry) => edits.setEntry(id, entry)}
        onGarment={(change) => edits.changeGarment(id, change)}
      />
    </>
  );
}

/**
 * Forms that are still on the page. The helpers search the whole document, so a form left over
 * from one test would be found by the next.
 */
const removals: (() => void)[] = [];
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so no form is removed twice.
  for (const remove of removals.splice(0)) remove();
});

/** A draft of two shirts, on a form that also has a row of extras. */
async function openForm(entries: readonly GarmentEntry[] = []) {
  const counter = await openTestCounter();
  const { database, context } = counter;
  // What the catalogue records below have in common: the brand, not deleted, and active unless
  // `more` says otherwise.
  const live = { brandId: context.brandId, deletedAt: "", active: true };
  // The id doubles as the label, so tests can look a field up by its id. `more` comes last and can
  // override what stands before it.
  const field = (id: string, more: Partial<AttributeField>) =>
    database.attribute_fields.insert(
      documentFor("attribute_fields", { ...live, id, label: id, groupId: "extras", ...more }),
    );
  // Options belong to Trim unless `more` names another field.
  const option = (id: string, more: Partial<AttributeOption>) =>
    database.attribute_options.insert(
      documentFor("attribute_options", { ...live, id, label: id, fieldId: "Trim", ordinal: 0, ...more }),
    );
  await database.attribute_groups.insert(
    documentFor("attribute_groups", { ...live, id: "extras", label: "Extras", businessLine: "mens" }),
  );
  // The upper limit makes a chest of 900 an issue in the test of closed rows.
  await field("Chest", { inputType: "NUMBER", maxValue: 200 });
  await field("Initials", { inputType: "TEXT" });
  // Has no `maxSelections`, so it shows checkbox tiles and takes several picks. `allowFreeText`
  // brings the box for adding an option.
  await field("Trim", { inputType: "SELECT", allowFreeText: true });
  // The three options cover a fixed price, a price typed by hand and a retired option.
  await option("Silk", { pricingType: "FLAT", price: { normal: money(300, "IRT") } });
  await option("Beads", { pricingType: "VARIABLE" });
  await option("Velvet", { pricingType: "NONE", active: false });
  await counter.stock("lawn", 0, {}, { sku: "LAWN", tracked: false });
  // Takes whole centimetres only, unlike lawn, which takes 12.5. The test that tries another cloth
  // relies on this difference.
  await counter.stock("braid", 0, { unit: "cm", quantityPrecision: 0 }, { sku: "BRAID", tracked: false });
  const draftId = await counter.draftFor("mens");
  // Entries passed by a test follow those of the shirt, so the last one passed is the last one
  // stored.
  const lineId = await addDraftGarment(database, draftId, "normal", [...SHIRT, ...entries]);
  // The second shirt gives the Next button somewhere to go.
  await addDraftGarment(database, draftId, "normal", SHIRT);

  const onFailure = vi.fn<() => void>();
  const terminal = { brandId: context.brandId };
  const { container, remove } = renderScreen(<Host {...{ draftId, onFailure }} />, { database, terminal });
  // Registered before the wait below, so the form is removed even if it never appears.
  removals.push(remove);
  await vi.waitFor(() => expect(container.querySelector("output")).not.toBeNull());
  return {
    database,
    onFailure,
    // The number on the page, which includes edits that are still waiting to be written.
    total: () => Number(container.querySelector("output")?.textContent),
    // Reads the database, not the page. The default is the first shirt.
    stored: async (index = 0) => (await database.order_drafts.get(draftId))?.garments[index],
    // Writes to the first shirt directly, past the form's own edits, as another window would.
    changeElsewhere: (change: Parameters<typeof updateGarment>[3]) =>
      act(() => updateGarment(database, draftId, lineId, change)),
  };
}

/**
 * Returns the first match whose text starts with `text`; an empty text matches any element. Throws
 * when there is none, so that a test stops at the missing control instead of at a later check.
 */
function find(selector: string, text = ""): HTMLElement {
  const found = [...document.querySelectorAll<HTMLElement>(selector)].find((one) => one.textContent.startsWith(text));
  if (!found) throw new Error(`No ${selector} says "${text}".`);
  return found;
}
/**
 * An input has no text content, so its name goes into the selector. A prefix is enough: "Beads"
 * also finds a label that goes on with the price.
 */
const box = (name: string) => find(`input[aria-label^="${name}"]`) as HTMLInputElement;
/**
 * Finds the first input of the cloth row, which takes a search text, a length or a note depending
 * on how far the choice has come.
 */
const clothBox = () => find("#garment-field-__cloth__ input") as HTMLInputElement;
const press = (text: string) => act(() => find("button", text).click());
const tick = (text: string) => act(() => find("label", text).querySelector("input")?.click());
/**
 * Must bubble, because React listens at the root and the form may handle the key above the input.
 */
const enter = (input: HTMLElement) =>
  act(() => void input.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));

/** Appends to whatever the box shows at that moment, as a keyboard does. */
function type(input: HTMLInputElement, text: string) {
  // Reads the value again for each letter. If a late write put an old value back into the box, the
  // next letter would be added to that and the test would fail.
  for (const letter of text) typeInto(input, input.value + letter);
}

/**
 * Types the code and confirms it with Enter. The box is looked up again for the key press in case
 * typing has replaced it.
 */
function findCloth(sku: string) {
  type(clothBox(), sku);
  enter(clothBox());
}

function chooseLawn() {
  press(WORDS.clothModeStock);
  findCloth("LAWN");
}

// `ignoreStrayClicks` takes a button that is used again for the one that got the first click.
it("gives each garment buttons of its own, so a double click removes one", async () => {
  await openForm();
  const button = () => find("button", WORDS.orderCollapseAll);
  const before = button();
  press("Next");
  // Compares the elements themselves: the same text on a reused element would not be enough.
  expect(button()).not.toBe(before);
});

it("Enter leads from box to box and leaves the last, so that no number is added to the one before", async () => {
  await openForm();
  // Opens the amount box of Beads, which does not exist until the option is picked.
  tick("Beads");
  // Returns the accessible name of what has the focus after Enter, or its id if it has no name, as
  // with the frame of a field.
  const focusedAfterEnterIn = (name: string) => {
    act(() => box(name).focus());
    enter(box(name));
    return document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.id;
  };
  expect(["Chest", "Initials", "Beads"].map(focusedAfterEnterIn)).toEqual([
    "Initials",
    // Tab would lead back into a box from its own frame.
    "garment-field-Trim",
    // Enter there is not about measurements.
    expect.stringMatching(/^Beads/),
  ]);
});

describe("however slow the store is", () => {
  // How many of the waiting writes land between two actions.
  it.each([0, 1, 2])("keeps every letter, tick and digit, and totals them at once (%i)", async (landing) => {
    const form = await openForm();
    // From here on writes wait until `land` lets them through, so the form has to work from edits
    // that are not stored yet.
    const writes = delayWrites(form.database);
    // One press or key each, in the order somebody would work. The boxes are looked up when the
    // action runs, since some appear only after an earlier one.
    const actions = [
      ...["A", ".", " ", "B"].map((key) => () => type(box("Initials"), key)),
      ...["1", "2", " ", "3", "/", "8"].map((key) => () => type(box("Chest"), key)),
      () => tick("Silk"),
      () => tick("Beads"),
      ...["2", "5", "0"].map((key) => () => type(box("Beads"), key)),
      chooseLawn,
      ...["1", "2", ".", "5"].map((key) => () => type(clothBox(), key)),
      () => type(box(WORDS.orderGarmentQuantity), "2"),
    ];
    for (const [at, action] of actions.entries()) {
      action();
      // With a head start, what lands is an old value.
      if (at > 1) await act(() => writes.land(landing));
    }
    // Twelve shirts at 1000 with Silk at 300 and Beads at 250 make 18600, and 12.5 of lawn at 200
    // adds 2500: 21100 in all. The cloth is counted once, not per piece.
    const expectedTotal = 12 * (1000 + 300 + 250) + 12.5 * 200;
    // Checked before the remaining writes land, so the total must come from the edits themselves.
    expect(form.total()).toBe(expectedTotal);

    // Lets all waiting writes through. Neither the total nor the stored garment may differ from
    // what was typed.
    await act(() => writes.land(Infinity));
    expect(form.total()).toBe(expectedTotal);
    expect(await form.stored()).toMatchObject({
      quantity: 12,
      cloth: { variantId: "lawn", quantity: 12.5 },
      entries: [
        ...SHIRT,
        { textValue: "A. B" },
        { numberValue: 12.375 },
        { selectedOptions: [{ optionId: "Silk" }, { optionId: "Beads", amount: 250 }] },
      ],
    });
  });

  it("keeps what is ticked and typed while a new option is being added", async () => {
    const form = await openForm();
    const writes = delayWrites(form.database);
    type(box(WORDS.orderAddOptionLabel), "Lace");
    enter(box(WORDS.orderAddOptionLabel));
    // Happens while Lace is still being written. The new option must join Silk, not replace it.
    tick("Silk");
    // The next name is begun before the first is stored, and finishing Lace must not empty the
    // box.
    type(box(WORDS.orderAddOptionLabel), "Zari");
    await act(() => writes.land(Infinity));
    // Picking Lace needs another write after the one that creates it, so the check is repeated
    // until both picks are there.
    await vi.waitFor(async () => expect((await form.stored())?.entries.at(-1)?.selectedOptions).toHaveLength(2));
    expect(box(WORDS.orderAddOptionLabel).value).toBe("Zari");
  });

  it("takes back and reports an edit that could not be written", async () => {
    const form = await openForm();
    // Fails the next write only.
    vi.spyOn(form.database, "write").mockRejectedValueOnce(new Error("disk full"));
    await act(async () => type(box("Initials"), "A"));
    // The box goes back to the stored value, and the host hears of the failure once.
    expect([box("Initials").value, form.onFailure.mock.calls.length]).toEqual(["", 1]);
  });
});

it("lets a retired or deleted option be taken off, and nothing else", async () => {
  // One option that is inactive, one that does not exist and one that is on offer.
  const selectedOptions = ["Velvet", "gone", "Silk"].map((optionId) => ({ optionId, quantity: 1 }));
  const form = await openForm([{ fieldId: "Trim", selectedOptions }]);
  expect(find("label", "Velvet").textContent).toContain(WORDS.orderOptionRetired);
  // The box of a retired pick is ticked already, so this click takes it off.
  tick("Velvet");
  tick(WORDS.orderOptionDeleted);
  expect(document.body.textContent).not.toContain("Velvet");
  expect(document.body.textContent).not.toContain(WORDS.orderIssuesHeading);
  // `slice(2)` leaves Silk, which must keep its quantity.
  await act(async () =>
    expect((await form.stored())?.entries.at(-1)?.selectedOptions).toEqual(selectedOptions.slice(2)),
  );
});

it("keeps and names the choice of a list that head office retires, and never takes another", async () => {
  const form = await openForm([{ fieldId: "Trim", selectedOptions: [{ optionId: "Silk", quantity: 1 }] }]);
  const { attribute_fields: fields, attribute_options: options } = form.database;
  // Turns the tiles into a dropdown while the form is open, with Silk still picked.
  await act(() => fields.modify("Trim", (field) => ({ ...field, maxSelections: 1, displayControl: "DROPDOWN" })));
  // Velvet starts out retired and has to be on offer before it can be chosen.
  await act(() => options.modify("Velvet", (option) => ({ ...option, active: true })));
  await act(async () => find("[role=combobox]", "Silk").click());
  await act(async () => find("[role=option]", "Velvet").click());
  // A single choice: Velvet has replaced Silk, not joined it.
  const chosen = [{ optionId: "Velvet", quantity: 1 }];
  await act(async () => expect((await form.stored())?.entries.at(-1)?.selectedOptions).toEqual(chosen));

  // Retires the chosen option. The pick must stay and be named, and the dropdown must not fall
  // back to Silk.
  await act(() => options.modify("Velvet", (option) => ({ ...option, active: false })));
  await vi.waitFor(() => expect(find("label", "Velvet").textContent).toContain(WORDS.orderOptionRetired));
  await act(async () => expect((await form.stored())?.entries.at(-1)?.selectedOptions).toEqual(chosen));
});

it("names the answers that head office has changed the form under, until they are taken off or measured again", async () => {
  const form = await openForm([{ fieldId: "Trim", selectedOptions: [{ optionId: "Silk", quantity: 1 }] }]);
  const { attribute_fields: fields } = form.database;
  // Stored without a unit, since the field has none yet. Giving the field centimetres afterwards
  // makes the 40 a number in another unit.
  type(box("Chest"), "40");
  await act(() => fields.modify("Trim", (field) => ({ ...field, active: false })));
  await act(() => fields.modify("Chest", (field) => ({ ...field, unit: "cm" })));
  const inOtherUnit = `Chest — ${WORDS.orderIssueNumberInOtherUnit}`;
  // Removes direction marks, which would otherwise stand between the words and break the
  // comparison.
  const issues = () => withoutDirectionMarks(find("[role=status]").textContent);
  expect(issues()).toContain(inOtherUnit);
  expect(issues()).toContain(`Trim — ${WORDS.orderIssueNoLongerTaken} Silk`);
  expect(box("Chest").nextElementSibling).toBeNull();

  press(WORDS.orderTakeOff);
  expect(issues()).not.toContain("Trim");
  // Replaces the whole value, unlike `type`, which would make 40102. The new number is stored with
  // the field's present unit.
  typeInto(box("Chest"), "102");
  expect(document.body.textContent).not.toContain(inOtherUnit);
  await act(async () =>
    expect((await form.stored())?.entries).toEqual([...SHIRT, { fieldId: "Chest", numberValue: 102, unit: "cm" }]),
  );
});

it("offers Clear while a row has optional choices, and clears nothing but them", async () => {
  const chest = { fieldId: "Chest", numberValue: 90 };
  // This entry is stored before its field exists; the field is added once the form is open.
  const lining = { fieldId: "Lining", selectedOptions: [{ optionId: "Cotton", quantity: 1 }] };
  const trim = { fieldId: "Trim", selectedOptions: [{ optionId: "Silk", quantity: 1 }] };
  const form = await openForm([chest, lining, trim]);
  const isRequired = { id: "Lining", label: "Lining", minSelections: 1 };
  // Copies Trim into a second field of the same row that differs in requiring a choice.
  await act(async () => {
    const { attribute_fields: fields } = form.database;
    const optional = await fields.get("Trim");
    await fields.insert(documentFor("attribute_fields", { ...optional, ...isRequired }));
  });
  await vi.waitFor(() => expect(find("section[aria-label=Extras]").textContent).toContain("Lining"));
  // The shirt's own Style row has nothing optional picked, so it offers no Clear.
  expect(find("section[aria-label=Style]").textContent).not.toContain(WORDS.orderClearRow);
  press(WORDS.orderClearRow);
  // The number and the required choice stay. Of the three answers in the row, only Trim is
  // cleared.
  await act(async () => expect((await form.stored())?.entries).toEqual([...SHIRT, chest, lining]));
});

it("takes no longer text than is stored, whatever the shop allows", async () => {
  const { database } = await openForm();
  await act(() => database.attribute_fields.modify("Initials", (field) => ({ ...field, maxLength: 5000 })));
  // The box of a long text has the whole row.
  await vi.waitFor(() => expect(box("Initials").closest(".w-full[id]")).not.toBeNull());
  // The shop's 5000 is cut down to the limit of the store.
  expect(box("Initials").maxLength).toBe(MAX_LONG_TEXT_LENGTH);
});

it("takes a size below zero where the shop allows one", async () => {
  const form = await openForm();
  // Without a `minValue` below zero the test would not show that the minus sign gets through.
  await act(() => form.database.attribute_fields.modify("Chest", (field) => ({ ...field, minValue: -5 })));
  await act(async () => typeInto(box("Chest"), "-3"));
  await act(async () => expect((await form.stored())?.entries.at(-1)).toMatchObject({ numberValue: -3 }));
});

it("opens a closed row to go to its issue", async () => {
  await openForm([{ fieldId: "Chest", numberValue: 900 }]);
  // Closes the row, so its button has to report the one issue inside: 900 is above the limit of
  // 200.
  press("Extras");
  expect(find("button", "Extras").textContent).toContain(`1 ${WORDS.orderIssuesToFix}`);
  press(WORDS.orderGoToIssue);
  // The jump has to open the row first, because a closed row has no box to focus.
  expect(document.activeElement).toBe(box("Chest"));
});

describe("the cloth row", () => {
  it("builds one length from keypad presses, and starts anew only for a length chosen elsewhere", async () => {
    const form = await openForm();
    // Each press also waits for a read of the store inside `act`, which gives the form time to
    // take in its own stored value before the next key.
    const keypad = (key: string) =>
      act(async () => {
        find(`[aria-label="${WORDS.goodsKeypad}"] button`, key).click();
        await form.stored();
      });
    chooseLawn();
    // Goes through the keys 1, 2, the point and 5. If the form took its own stored length for one
    // from elsewhere, it would start anew after each key.
    for (const key of "12.5") await keypad(key);
    expect((await form.stored())?.cloth?.quantity).toBe(12.5);

    // Changes both the pieces and the length in the store, so the box has to drop the 12.5 that
    // was built on the keypad.
    await form.changeElsewhere((garment) => ({
      ...garment,
      quantity: 2,
      cloth: garment.cloth && { ...garment.cloth, quantity: 4 },
    }));
    expect(clothBox().value).toBe("4");
    expect(clothBox().labels?.[0]?.textContent).toContain(fill(WORDS.clothForPieces, { n: 2 }));
    await keypad("7");
    // The 7 replaces the 4 from elsewhere. Appending it would give 47.
    expect((await form.stored())?.cloth?.quantity).toBe(7);
  });

  it("shows the length that is stored after another cloth was tried", async () => {
    const form = await openForm();
    chooseLawn();
    type(clothBox(), "2.5");
    press(WORDS.clothChange);
    // The 2.5 of lawn is stored by now, and looking at braid must not overwrite it with an
    // unfinished choice.
    findCloth("BRAID");
    // Braid is sold in whole centimetres, so this is no length yet.
    typeInto(clothBox(), "4.5");
    press(WORDS.clothChange);
    findCloth("LAWN");
    await act(async () => expect((await form.stored())?.cloth).toMatchObject({ variantId: "lawn", quantity: 2.5 }));
    // The box shows the stored 2.5 again, not the 4.5 that was typed for braid.
    expect(clothBox().value).toBe("2.5");
  });

  it("leaves one garment's note for the cutter on that garment", async () => {
    const form = await openForm();
    press(WORDS.clothModeOwn);
    // The space at the end is there while typing but is not stored.
    type(clothBox(), "on the bias ");
    press("Next");
    press(WORDS.clothModeOwn);
    // The box of the second garment must not keep the text typed for the first.
    expect(clothBox().value).toBe("");
    await act(async () => {
      expect([(await form.stored(0))?.cloth, (await form.stored(1))?.cloth]).toEqual([
        { kind: "own", note: "on the bias" },
        { kind: "own" },
      ]);
    });
  });

  it("stays open on a cloth without a length, stores nothing and points at the length", async () => {
    const form = await openForm();
    chooseLawn();
    // Not a length yet, though it may become one, so the choice counts as unfinished.
    type(clothBox(), "0.");
    act(() => clothBox().blur());
    press(WORDS.orderCollapseAll);
    // Everything is told to close, and the cloth row is the one that stays open.
    expect(document.querySelectorAll("section > div > [aria-expanded=true]")).toHaveLength(1);
    expect(document.body.textContent).toContain(WORDS.clothPendingLength);
    expect(document.activeElement).toBe(clothBox());
    expect((await form.stored())?.cloth).toBeUndefined();

    // Completes the text to 0.5. With a length in place, the same row can be closed.
    await act(async () => type(clothBox(), "5"));
    press(WORDS.clothSection);
    expect(document.querySelector("#garment-field-__cloth__")).toBeNull();
  });
});
