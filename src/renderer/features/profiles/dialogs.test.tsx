/*
 * Tests the profile dialogs and the value list against rendered screens and a test till's
 * database. `tillWithProfile` creates one stored profile, and the two open helpers put a dialog on
 * top of it and return spies for what the host would receive. The tests then press buttons by
 * their words and check both the screen and the stored records. Each rendered screen leaves its
 * cleanup in `remove`, which runs after the test.
 */
import { act } from "react";
import { afterEach, expect, it, vi } from "vitest";
import { currentProfileValues, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { appError } from "#shared/errors.ts";
import { CountryContext } from "#ui/components/country.ts";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import {
  createCustomerProfile,
  deleteCustomerProfile,
  findProfileById,
  updateCustomerProfile,
} from "#ui/db/customer-profiles/profiles.ts";
import type { SavedProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { ProfilePickerDialog } from "#ui/features/profiles/ProfilePickerDialog.tsx";
import { ProfileValueList } from "#ui/features/profiles/ProfileValueList.tsx";
import { SaveProfileDialog } from "#ui/features/profiles/SaveProfileDialog.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { standInForHost } from "#ui/testing/host.ts";

const chest = (numberValue: number): ProfileValue[] => [
  { fieldId: "chest", groupId: "sizes", groupLabel: "Sizes", inputType: "NUMBER", numberValue },
];
/**
 * Spread into both the stored profile and the dialog's props, so that the two belong to the same
 * customer and line.
 */
const OWNER = { customerId: "customer", businessLine: "mens" } as const;

let remove = () => {};
// The arrow looks `remove` up when the test ends. Passing `remove` itself would register the empty
// function it holds now.
afterEach(() => remove());

/**
 * The stored profile starts with a single measurement, chest 90, which the tests below count from.
 */
async function tillWithProfile() {
  standInForHost({});
  const { database, context } = await openTestTill();
  const profile = await createCustomerProfile(database, context, { ...OWNER, label: "Eid", values: chest(90) });
  return { database, context, profile };
}

/**
 * Matches the start of the text because the update button carries the profile's name after its
 * words, as in "… · Eid".
 */
const button = (text: string) =>
  [...document.querySelectorAll("button")].find((one) => one.textContent.startsWith(text));
/**
 * A button that is not found is skipped without an error, so a wrong text shows up only in the
 * expectations that follow.
 */
const press = (text: string) => act(async () => button(text)?.click());

/**
 * The dialog offers chest 95 over a source that holds 90. `existing` contains the source itself
 * and a copy named "Wedding", so a warning about a duplicate name has to come from the copy.
 */
async function openSaveDialog(mayBeAnothers = false) {
  const till = await tillWithProfile();
  const onSaved = vi.fn<(saved: SavedProfile) => void>();
  ({ remove } = renderScreen(
    <SaveProfileDialog
      {...OWNER}
      values={chest(95)}
      source={till.profile}
      mayBeAnothers={mayBeAnothers}
      existing={[till.profile, { ...till.profile, id: "other", label: "Wedding" }]}
      losesVariableAmounts={false}
      onSaved={onSaved}
      onClose={() => {}}
    />,
    { database: till.database, terminal: { brandId: till.context.brandId } },
  ));
  return {
    ...till,
    onSaved,
    // The first `input` is the name; the notes are in a `textarea`, which this selector does not
    // match.
    setLabel: (text: string) => typeInto(document.querySelector("input") as HTMLInputElement, text),
  };
}

it("writes a size as tailors of the country read it off the tape", () => {
  // 16.375 is 16 and 3/8, and in the US style it is expected as a fraction, with a no-break space
  // after the whole number.
  const values = chest(16.375).map((value) => ({ ...value, unit: "in" }));
  const { container } = renderComponent(
    <CountryContext value="US">
      <ProfileValueList values={values} />
    </CountryContext>,
  );
  expect(container.textContent).toContain("16\u00A03/8 in");
});

it("needs a name, warns of a duplicate name, and saves over the source once however often it is pressed", async () => {
  const { database, profile, onSaved, setLabel } = await openSaveDialog();
  setLabel("  ");
  expect([button(WORDS.profileSaveUpdate)?.disabled, button(WORDS.profileSaveAsNew)?.disabled]).toEqual([true, true]);
  // The spaces around the name must not hide the duplicate, and the saved label below is expected
  // without them.
  setLabel(" Wedding ");
  expect(document.body.textContent).toContain(WORDS.profileSaveSameLabel);

  // Looked up once and kept, because the button's words change while it saves. Both clicks fall in
  // one `act` callback with nothing awaited between them.
  const update = button(WORDS.profileSaveUpdate);
  await act(async () => [update?.click(), update?.click()]);
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  const saved = await database.customer_profiles.get(profile.id);
  // The original measurement and one more; a second save would have made three.
  expect(saved?.measurements).toHaveLength(2);
  expect(onSaved).toHaveBeenCalledWith({ id: profile.id, label: "Wedding", measurementId: saved?.measurements[1]?.id });
});

it("saves as new at Enter, once the name is another: the father's profile does not get his son's measurements", async () => {
  const { database, profile, onSaved, setLabel } = await openSaveDialog();
  setLabel("Son");
  // "Son" differs from the source's "Eid", so Enter takes the path of a new profile and not the
  // update. The event has to bubble, since React listens at the root and not on the input.
  const box = document.querySelector("input") as HTMLInputElement;
  act(() => void box.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  // The whole record is compared, so any write to the source would fail here, not just a changed
  // size.
  expect(await database.customer_profiles.get(profile.id)).toEqual(profile);
  expect(onSaved.mock.calls[0]?.[0]).toMatchObject({ label: "Son" });
});

it("proposes no name for the changed sizes of a copied garment, which may be a sister's", async () => {
  const { setLabel } = await openSaveDialog(true);
  // Reads the buttons afresh at each call, in the order update, save as new.
  const isOffered = () => [WORDS.profileSaveUpdate, WORDS.profileSaveAsNew].map((text) => !button(text)?.disabled);
  expect(document.querySelector("input")?.value).toBe("");
  expect(isOffered()).toEqual([false, false]);
  setLabel("Sara");
  expect(isOffered()).toEqual([true, true]);
});

it("shows what each button saves into a profile that was measured again since, as for a repeated garment", async () => {
  const { database, context, profile } = await tillWithProfile();
  const { id, version: expectedVersion } = profile;
  // Adds a second measurement, 92, after the 90 that the garment was made from.
  await updateCustomerProfile(database, { id, expectedVersion, values: chest(92) }, context.actor);
  const onSaved = vi.fn<(saved: SavedProfile) => void>();
  const source = await findProfileById(database, id);
  const sleeve = {
    fieldId: "sleeve",
    groupId: "sizes",
    groupLabel: "Sizes",
    inputType: "NUMBER",
    numberValue: 60,
  } as const;
  // `measuredFrom` names the first measurement, so chest 90 counts as unchanged since then and
  // only the sleeve is new. An update should therefore keep the later 92 and add 60, while a new
  // profile gets 90 and 60 as given.
  ({ remove } = renderScreen(
    <SaveProfileDialog
      {...OWNER}
      values={[...chest(90), sleeve]}
      source={source ?? undefined}
      measuredFrom={profile.measurements[0]?.id}
      existing={[]}
      losesVariableAmounts={false}
      onSaved={onSaved}
      onClose={() => {}}
    />,
    { database },
  ));
  // One list of numbers for each section of the dialog: first what the update would save, then
  // what a new profile would get.
  const sizes = [...document.querySelectorAll("[role=dialog] section")].map((section) =>
    [...section.querySelectorAll("dd")].map(({ textContent }) => Number(textContent)),
  );
  expect(sizes).toEqual([
    [92, 60],
    [90, 60],
  ]);
  await press(WORDS.profileSaveUpdate);
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  const saved = currentProfileValues((await findProfileById(database, id))?.measurements);
  // What was stored has to equal what the first section promised before the press.
  expect(saved.map(({ numberValue }) => numberValue)).toEqual(sizes[0]);
});

it("refuses to save into a profile that was deleted meanwhile, and still saves as new", async () => {
  const { database, context, profile, onSaved } = await openSaveDialog();
  // Deleted behind the open dialog, which still holds the source it was opened with.
  await deleteCustomerProfile(database, profile.id, context.actor);
  await press(WORDS.profileSaveUpdate);
  const missing = errorText(renderError(appError("RECORD_NOT_FOUND", "gone"), WORDS));
  await vi.waitFor(() => expect(document.body.textContent).toContain(missing));
  expect(onSaved).not.toHaveBeenCalled();

  // The failure has left the dialog open and its buttons usable, so the same values can still be
  // saved.
  await press(WORDS.profileSaveAsNew);
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  // The name was not touched, so the new profile is also "Eid", with the 95 as its only
  // measurement.
  expect(await database.customer_profiles.get(onSaved.mock.calls[0]?.[0].id ?? "")).toMatchObject({
    label: "Eid",
    deletedAt: "",
    measurements: [{ values: chest(95) }],
  });
});

async function openPicker(replacing: readonly string[]) {
  const { database, profile } = await tillWithProfile();
  // The promise never settles, so the dialog stays in the state of applying for the rest of the
  // test.
  const onApply = vi.fn<(profile: CustomerProfile) => Promise<void>>(() => new Promise(() => {}));
  ({ remove } = renderScreen(
    <ProfilePickerDialog
      onApply={onApply}
      replacing={() => replacing}
      profiles={[profile]}
      hasCustomer
      calendar={undefined}
      zone={undefined}
      onClose={() => {}}
    />,
    { database },
  ));
  return { profile, onApply };
}

it("applies a profile to an untouched garment with one press, and not again while that is being written", async () => {
  const { profile, onApply } = await openPicker([]);
  await press(WORDS.profileUse);
  // The host has not closed the dialog, so the button is still there; the second press has to be
  // stopped by the dialog itself.
  await press(WORDS.profileUse);
  expect(onApply.mock.calls).toEqual([[profile]]);
});

it("does not say that a customer has no saved measurements when they could not be read", async () => {
  const { database } = await tillWithProfile();
  // With a customer and an empty list, the dialog would say that there are none for this line,
  // were it not for `isUnavailable`.
  const none = { profiles: [], replacing: () => [], hasCustomer: true, calendar: undefined, zone: undefined };
  const picker = <ProfilePickerDialog {...none} isUnavailable onApply={() => {}} onClose={() => {}} />;
  ({ remove } = renderScreen(picker, { database }));
  expect(document.body.textContent).toContain(WORDS.profileReadFailed);
  expect(document.body.textContent).not.toContain(WORDS.profileNoneForLine);
});

it("names the filled rows before it replaces them", async () => {
  const { profile, onApply } = await openPicker(["Sizes", "Collar"]);
  await press(WORDS.profileUse);
  expect([...document.querySelectorAll("li")].map((row) => row.textContent)).toEqual(["Sizes", "Collar"]);
  // Going back must apply nothing, and the next press has to ask again before the confirmation
  // applies the profile once.
  await press(WORDS.back);
  expect(onApply).not.toHaveBeenCalled();
  await press(WORDS.profileUse);
  await press(WORDS.profileReplaceConfirm);
  expect(onApply.mock.calls).toEqual([[profile]]);
});
