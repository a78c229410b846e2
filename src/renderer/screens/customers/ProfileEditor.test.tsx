/*
 * Tests the profile editor through the rendered page and a test database. `openEditor` stores a
 * field and perhaps a profile, renders the editor and returns its close callback with `saved`,
 * which waits for that callback and then reads the profiles back. The tests type and press as a
 * user would, then check what was stored, so they cover the editor and the saving together.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { currentProfileValues, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { createCustomerProfile } from "#ui/db/customer-profiles/profiles.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { ProfileEditor } from "#ui/screens/customers/ProfileEditor.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

const OWNER = { customerId: "customer", businessLine: "mens" } as const;
const ROW = { groupId: "style", groupLabel: "Style" };

const CHEST: readonly ProfileValue[] = [{ ...ROW, fieldId: "chest", inputType: "NUMBER", numberValue: 90 }];

/**
 * Takes the last button whose text starts with these words. A dialog drawn after the editor may
 * repeat a label such as Cancel, and the later one is then meant.
 */
const button = (text: string) =>
  [...document.querySelectorAll("button")].findLast((one) => one.textContent.startsWith(text));
/**
 * The async `act` lets updates that follow the click settle. A button that is not there is passed
 * over silently, so the failure shows up at a later expectation.
 */
const press = (text: string) => act(async () => button(text)?.click());
/**
 * The cast hides a possible null; `openEditor` waits for the box to exist before any test uses it.
 */
const chest = () => document.querySelector("input[aria-label=Chest]") as HTMLInputElement;

/** Without `values` the editor is for a new profile. */
async function openEditor(values?: readonly ProfileValue[]) {
  const { database, context } = await openTestCounter();
  const { brandId } = context;
  const live = { brandId, deletedAt: "", active: true };
  await database.attribute_fields.insert(
    documentFor("attribute_fields", { ...live, id: "chest", label: "Chest", groupId: "style", inputType: "NUMBER" }),
  );
  // `values` left out makes `profile` `undefined` too, which is how the editor knows it is
  // creating.
  const profile = values && (await createCustomerProfile(database, context, { ...OWNER, label: "Eid", values }));
  const onClose = vi.fn<() => void>();
  // Another till has added a note since the profile was opened.
  const latest = profile && { ...profile, notes: "Likes it loose" };
  if (latest) await database.customer_profiles.upsert(latest);
  // The editor gets the older `profile`, but `existing` and the database hold the one with the
  // note, so a save that wrote back the opened copy would lose it.
  const editor = <ProfileEditor {...{ ...OWNER, profile, onClose }} existing={latest ? [latest] : []} />;
  // Rendering happens at once; only the returned `remove` is kept for when the test ends.
  onTestFinished(renderScreen(editor, { database, terminal: { brandId } }).remove);
  await vi.waitFor(() => expect(chest()).not.toBeNull());
  // Closing signals that the save is done, and must have happened exactly once. The query has no
  // filter, so an unwanted extra profile would be returned as well.
  async function saved() {
    await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
    return database.customer_profiles.find().exec();
  }
  return { saved, onClose };
}

test("a new profile needs one value but not the form's required ones, and shows no prices", async () => {
  const { saved } = await openEditor();
  expect(button(WORDS.profileSaveTitle)?.disabled).toBe(true);
  // A fraction as it is typed, expected below as the number 41.5.
  typeInto(chest(), "41 1/2");
  expect(document.body.textContent).not.toContain(WORDS.orderIssueRequiredSelection);
  expect(document.body.textContent).not.toContain("1,000");

  // Cancelling the naming step and starting it again must leave the editor open with its value
  // intact.
  await press(WORDS.profileSaveTitle);
  await press(WORDS.cancel);
  await press(WORDS.profileSaveTitle);
  typeInto(document.querySelector("input[maxlength='200']") as HTMLInputElement, "Father");
  await press(WORDS.profileSaveNew);
  expect(await saved()).toMatchObject([
    { ...OWNER, label: "Father", measurements: [{ values: [{ fieldId: "chest", numberValue: 41.5 }] }] },
  ]);
});

// The option was stored as "Kurta" but its id now carries the label "Shirt", which brings up the
// rename notice.
test("an old profile opens on today's form, says what differs, and is saved as its next measurement, with its latest note", async () => {
  const { saved } = await openEditor([
    {
      ...ROW,
      fieldId: "cut",
      inputType: "SELECT",
      selectedOptions: [{ optionId: "shirt", label: "Kurta", quantity: 1 }],
    },
    { ...ROW, fieldId: "chest", inputType: "NUMBER", numberValue: 90 },
  ]);
  expect(chest().value).toBe("90");
  expect(document.body.textContent).toContain(WORDS.noticeOptionRenamed);
  act(() => [...document.querySelectorAll("button")].find((one) => one.textContent === WORDS.dismiss)?.click());
  expect(document.body.textContent).not.toContain(WORDS.noticeOptionRenamed);

  typeInto(chest(), "94");
  await press(WORDS.profileSaveTitle);
  await press(WORDS.profileSaveUpdate);
  const [profile] = await saved();
  const measurements = profile?.measurements ?? [];
  expect(profile?.notes).toBe("Likes it loose");
  // The first measurement is kept and the new one added after it, not written over it.
  expect(measurements).toHaveLength(2);
  // The current values carry today's label and the new 94.
  expect(currentProfileValues(measurements)).toMatchObject([
    { numberValue: 94 },
    { selectedOptions: [{ optionId: "shirt", label: "Shirt" }] },
  ]);
});

test("an answer that only an order must have can be taken off a profile", async () => {
  const { saved } = await openEditor([
    {
      ...ROW,
      fieldId: "cut",
      inputType: "SELECT",
      selectedOptions: [{ optionId: "shirt", label: "Shirt", quantity: 1 }],
    },
    ...CHEST,
  ]);
  // Takes away the `cut` answer, so that `chest` alone is left in the saved values.
  await press(WORDS.orderClearRow);
  await press(WORDS.profileSaveTitle);
  await press(WORDS.profileSaveUpdate);
  const [profile] = await saved();
  expect(currentProfileValues(profile?.measurements)).toMatchObject([{ fieldId: "chest", numberValue: 90 }]);
});

// `openEditor` adds no `hem` field, so building the values afresh from the form could drop it. The
// single expected measurement, with `hem` still in it, shows that a change of label leaves the
// values alone.
test("renaming a profile records no measurement, even where today's form would change a value", async () => {
  const { saved } = await openEditor([{ ...ROW, fieldId: "hem", inputType: "NUMBER", numberValue: 30 }, ...CHEST]);
  await press(WORDS.profileSaveTitle);
  const label = document.querySelector("input[maxlength='200']") as HTMLInputElement;
  typeInto(label, "Nowruz");
  // The event must bubble, as React listens at the root and not on the box. `void` keeps the
  // boolean from `dispatchEvent` out of what `act` receives.
  act(() => void label.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
  expect(await saved()).toMatchObject([
    { label: "Nowruz", measurements: [{ values: [{ fieldId: "hem" }, ...CHEST] }] },
  ]);
});

// Typing 94 over the stored 90 gives the editor something to lose. The first Escape may only bring
// up the question; `onClose` is due after the user agrees to discard.
test("Escape asks before it throws typed measurements away", async () => {
  const { onClose } = await openEditor(CHEST);
  const escape = () =>
    act(async () => void chest().dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  typeInto(chest(), "94");
  await escape();
  await vi.waitFor(() => expect(document.body.textContent).toContain(WORDS.orderDiscardChangesTitle));
  expect(onClose).not.toHaveBeenCalled();
  await press(WORDS.orderDiscardChanges);
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});
