import { act } from "react";
import { expect, test, vi } from "vitest";
import { appError } from "#shared/errors.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { NotPairedScreen } from "#ui/screens/pairing/NotPairedScreen.tsx";
import { renderScreen } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

test("a code submitted twice is redeemed once, and a refused one stays in the field to be corrected", async () => {
  const pair = vi.fn<(request: { code: string }) => never>(() => {
    throw appError("VALIDATION_FAILED", "That does not look like a pairing code.");
  });
  standInForHost({ "device:pair": pair });
  const database = await openTillDatabase(new MemoryPort());
  const { container } = renderScreen(<NotPairedScreen />, { database, terminal: { provisioned: false } });

  const box = container.querySelector("input");
  const form = container.querySelector("form");
  if (!box || !form) throw new Error("There is no form.");
  typeInto(box, "k7k2m ۹xq4d");
  await act(async () => {
    form.requestSubmit();
    form.requestSubmit();
  });
  expect(pair.mock.calls).toEqual([[{ code: "k7k2m ۹xq4d" }]]);
  expect(container.querySelector("[role=alert]")?.textContent).toBe("That does not look like a pairing code.");
  expect(box.value).toBe("k7k2m ۹xq4d");
  expect(box.disabled).toBe(false);
});
