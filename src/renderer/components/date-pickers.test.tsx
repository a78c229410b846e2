/*
 * Checks that both pickers open on the month of the chosen day again after the user has paged away
 * from it. Small wrapper fields hold the value in state, and one routine opens the popup, pages on
 * by a month and presses Today.
 */
import { act, useState } from "react";
import { expect, it } from "vitest";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import type { DateRange } from "#ui/components/dates.ts";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

const BRAND = {
  calendarSystem: "gregorian",
  countryCode: "PK",
  zone: { kind: "offset", minutes: 300 },
  label: "Day",
} as const;

function DayField() {
  const [day, setDay] = useState<string>();
  return <DatePicker {...BRAND} bound="future" value={day} onChange={setDay} />;
}
function RangeField() {
  const [range, setRange] = useState<DateRange>();
  return <FilterDateRange {...BRAND} value={range} onChange={setRange} />;
}

it.each([
  ["a day", <DayField key="day" />],
  ["a range", <RangeField key="range" />],
])("choosing %s again brings its month back", async (_, field) => {
  const { container } = renderComponent(field);
  const press = (button: HTMLElement | undefined | null) => act(async () => button?.click());
  // Searches the whole document, so a popup rendered outside the field's container is found too.
  const popup = (selector: string) => document.querySelector<HTMLElement>(`[data-slot=popover-content] ${selector}`);
  const month = () => popup("[aria-live]")?.textContent;
  const chooseToday = async () => {
    await press(container.querySelector("button"));
    const shown = month();
    await press(popup("button[aria-label^=Next]"));
    expect(month()).not.toBe(shown);
    await press([...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Today"));
    return shown;
  };
  // The first round goes from no value to today. The second picks the same day, so a month that
  // was reset only when the day changed would stay one ahead.
  const current = await chooseToday();
  expect(await chooseToday()).toBe(current);
  await press(container.querySelector("button"));
  expect(month()).toBe(current);
});
