import { act } from "react";
import { Link } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import { shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { openTestWorkshop, workFor, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { hrefOfView } from "#ui/routes/asked-view.ts";
import { buttonNamed, pressButton, renderScreen, sessionOf, WORDS as t } from "#ui/screens/testing.tsx";
import { TrialsScreen } from "#ui/screens/trials/TrialsScreen.tsx";

const { brandId, storeId, user } = WORKSHOP_CONTEXT;

/** T1-0001 has its trial today, and nobody came to that of T1-0002 yesterday. */
async function show() {
  const { database } = await openTestWorkshop();
  const [brand, store] = await Promise.all([database.brands.get(brandId), database.stores.get(storeId)]);
  const today = todayBusinessDate(tradingZoneFor(brand!.countryCode, store?.timeZone));
  for (const [at, trialDate] of [today, shiftBusinessDate(today, -1)].entries()) {
    const back = { status: "returned_from_designer", designerRole: "hand_designer", trialDate } as const;
    const { order, garment } = workFor(`${at}`, "womens", { ...back, detailNumber: 1 });
    await database.orders.insert({ ...order, deviceCode: "T1", orderNumber: at + 1 });
    await database.order_details.insert(garment);
  }
  const { remove } = renderScreen(
    <>
      <Link to={hrefOfView("/trials", "missed")} id="alert" />
      <TrialsScreen />
    </>,
    { database, terminal: { brandId, deviceId: "T1" }, session: sessionOf(user, storeId) },
  );
  onTestFinished(() => remove());
  await lists("T1-0001-1");
}

const lists = (...tickets: string[]) =>
  vi.waitFor(() =>
    expect([...document.querySelectorAll("tbody a")].map(({ textContent }) => textContent)).toEqual(tickets),
  );

test("a trial that was missed is one button away from a search among today's", async () => {
  await show();
  typeInto(document.querySelector("input[type=search]") as HTMLInputElement, "T1-2");
  await vi.waitFor(() => expect(document.body.textContent).toContain(t.trialsNoMatchTitle));
  await pressButton(`${t.trialsMissed} · 1`);
  await lists("T1-0002-1");
  expect(buttonNamed(t.trialRecord)).toBeDefined();
});

test("an alert's link opens on the missed trials", async () => {
  await show();
  act(() => document.querySelector<HTMLElement>("#alert")?.click());
  await lists("T1-0002-1");
  expect(document.body.textContent).not.toContain("T1-0001-1");
});
