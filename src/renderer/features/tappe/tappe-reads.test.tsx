import { act } from "react";
import { expect, test, vi } from "vitest";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { type TappeFieldsState, useTappeFields } from "#ui/features/tappe/tappe-reads.ts";
import { SessionContext, type SessionValue } from "#ui/session/session-value.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("the questions are listed in the form's order, and a change that they do not show keeps the result", async () => {
  standInForHost({});
  const { database } = await openTestTill();
  const live = { brandId: BRAND_ID, deletedAt: "", active: true };
  await database.attribute_groups.insert(
    documentFor("attribute_groups", { ...live, id: "g", label: "Codes", businessLine: "tappe" }),
  );
  await database.attribute_fields.bulkInsert([
    documentFor("attribute_fields", { ...live, id: "a", groupId: "g", ordinal: 2, inputType: "SELECT", label: " " }),
    documentFor("attribute_fields", {
      ...live,
      id: "b",
      groupId: "g",
      ordinal: 1,
      inputType: "TEXT",
      label: "Zeh ",
      imageLibrary: "ab",
      active: false,
    }),
  ]);
  await database.attribute_options.bulkInsert(
    Array.from({ length: 250 }, (_, n) =>
      documentFor("attribute_options", {
        ...live,
        id: `o${n}`,
        fieldId: "a",
        label: `${n}`,
        ordinal: n,
        active: n > 0,
      }),
    ),
  );

  let seen: { fields?: TappeFieldsState } = {};
  const report = (next: typeof seen) => void (seen = next);
  function Screen() {
    report({ fields: useTappeFields() });
    return null;
  }
  renderComponent(
    <BootContext value={{ database, terminal: { brandId: BRAND_ID } } as BootValue}>
      <SessionContext value={{ session: { activeStoreId: "store" } } as SessionValue}>
        <Screen />
      </SessionContext>
    </BootContext>,
  );
  await vi.waitFor(() => expect(seen.fields?.status).toBe("ready"));
  const first = seen.fields;
  expect(first).toMatchObject({
    fields: [
      { label: "Zeh", imageLibrary: "ab", active: false, choices: [] },
      { label: "Codes", imageLibrary: null, choices: Array.from({ length: 249 }, (_, n) => `${n + 1}`) },
    ],
  });

  await act(() => database.attribute_options.modify("o249", (option) => ({ ...option, unitLabel: "m" })));
  expect(seen.fields).toBe(first);
});
