/*
 * Shows the date and filter controls with sample data, wired to React state so that they can be
 * tried out. The brand's country gives the trading zone, the zone gives today's date, and the
 * starting dates are shifted from that. The filter bar works on state held by the page, and the
 * number of applied filters is worked out from that state on each render. Some samples in the
 * lower panels share setters with others, so a choice in one can show up in another. The month
 * table keeps its own two dates.
 */
import { useState } from "react";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import type { DateRange } from "#ui/components/dates.ts";
import { Field } from "#ui/components/Field.tsx";
import { Figure, FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterChips, FilterToggle } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { MonthTable } from "#ui/components/MonthTable.tsx";
import { Panel, useBrand, useSampleText } from "#ui/gallery/frame.tsx";

/**
 * Keeps the table's position and its chosen day apart, so paging does not alter the choice and
 * choosing does not move the anchor. The initial prop only seeds them: a new value on a later
 * render changes neither.
 */
function MonthSample({ initial }: { initial: BusinessDate }) {
  const brand = useBrand();
  const [anchor, setAnchor] = useState(initial);
  // Selection is a === comparison with this value, so it relies on equal dates being identical
  // values.
  const [day, setDay] = useState(initial);
  return (
    <MonthTable
      {...brand}
      zone={tradingZoneFor(brand.countryCode)}
      anchor={anchor}
      onAnchorChange={setAnchor}
      isSelected={(candidate) => candidate === day}
      onChoose={setDay}
    />
  );
}

export function DatesPage() {
  const say = useSampleText();
  const brand = useBrand();
  const zone = tradingZoneFor(brand.countryCode);
  // Worked out on each render, while the states below take it only on the first. If the day or the
  // brand's country changes while the page stays mounted, the sample dates keep their old values.
  const today = todayBusinessDate(zone);
  const [ready, setReady] = useState<BusinessDate | undefined>(shiftBusinessDate(today, 7));
  // Starts empty to show a picker without a date. The picker without a zone also calls setPaid,
  // though its own value is fixed at undefined, so a date passed on from there appears under the
  // payment date.
  const [paid, setPaid] = useState<BusinessDate>();
  // The second range filter, itself held at undefined, writes here too and thereby changes the one
  // in the bar.
  const [range, setRange] = useState<DateRange | undefined>({ from: shiftBusinessDate(today, -9), to: today });
  const [text, setText] = useState(say("احمدزاده", "صدیقی", "Siddiqui"));
  const [lines, setLines] = useState(["womens"]);
  const [artisan, setArtisan] = useState("");
  const [isLate, setLate] = useState(false);
  const [submitted, setSubmitted] = useState("");
  // A range counts once although it has two dates, and each chosen kind of work counts by itself.
  // At the start this is 1 + 1 + 1 + 0 = 3.
  const count = Number(text !== "") + Number(range !== undefined) + lines.length + Number(isLate);
  const search = say("شماره یا نام", "نمبر یا نام", "Number or name");
  return (
    <>
      <div className="col-span-4">
        <FilterBar
          appliedCount={count}
          summary={say("18 سفارش", "18 آرڈر", "18 orders")}
          onClear={() => {
            // React batches the four setters into one render, where the count goes to 0. The text
            // resets to an empty string and the range to undefined because those are the values
            // the count tests for.
            setText("");
            setRange(undefined);
            setLines([]);
            setLate(false);
          }}
          chips={
            <>
              <FilterChips
                label={say("نوع کار", "کام کی قسم", "Kind of work")}
                value={lines}
                onChange={setLines}
                options={[
                  { value: "womens", label: say("دوخت زنانه", "زنانہ سلائی", "Women's") },
                  { value: "tappe", label: say("تپه", "تپّے", "Tappe") },
                  { value: "mens", label: say("دوخت مردانه", "مردانہ سلائی", "Men's") },
                ]}
              />
              <FilterToggle
                group={say("تحویل", "ڈیلیوری", "Delivery")}
                label={say("دیرشده", "دیر سے", "Late")}
                pressed={isLate}
                onPressedChange={setLate}
              />
            </>
          }
        >
          <FilterSearch value={text} onChange={setText} onSubmit={setSubmitted} placeholder={search} />
          <FilterDateRange
            {...brand}
            zone={zone}
            value={range}
            onChange={setRange}
            label={say("تاریخ ثبت", "آرڈر کی تاریخ", "Order date")}
          />
          <FilterSelect
            value={artisan}
            onChange={setArtisan}
            label={say("استادکار", "کاریگر", "Artisan")}
            options={[{ value: "mina", label: say("مینا", "مینا", "Mina") }]}
          />
        </FilterBar>
        <output data-sample="submitted" className="text-2xs text-muted-foreground">
          {submitted}
        </output>
      </div>
      <Panel title="FilterSearch">
        <FilterSearch
          value=""
          onChange={() => undefined}
          placeholder={search}
          hint={say(
            "4 رقم آخر تلفن هم کافی است.",
            "فون کے آخری 4 ہندسے بھی کافی ہیں۔",
            "The last 4 digits of the phone will do.",
          )}
        />
        <FilterSearch value="T3-0046 (2)" onChange={() => undefined} placeholder={search} shortcut={false} />
      </Panel>
      <Panel title="DatePicker, FilterDateRange">
        <Field label={say("تاریخ آماده شدن", "تیاری کی تاریخ", "Ready on")}>
          <DatePicker
            {...brand}
            zone={zone}
            bound="future"
            value={ready}
            onChange={setReady}
            label={say("انتخاب تاریخ", "تاریخ چنیں", "Choose a date")}
          />
        </Field>
        <Field label={say("تاریخ پرداخت", "ادائیگی کی تاریخ", "Paid on")}>
          <DatePicker
            {...brand}
            zone={zone}
            bound="past"
            value={paid}
            onChange={setPaid}
            label={say("انتخاب تاریخ", "تاریخ چنیں", "Choose a date")}
          />
        </Field>
        <DatePicker
          {...brand}
          zone={undefined}
          bound="past"
          value={undefined}
          onChange={setPaid}
          label={say("انتخاب تاریخ", "تاریخ چنیں", "Choose a date")}
        />
        <FilterDateRange
          {...brand}
          zone={zone}
          value={undefined}
          onChange={setRange}
          label={say("تاریخ ثبت", "آرڈر کی تاریخ", "Order date")}
        />
        <dl className="grid grid-cols-2 gap-field">
          <Figure label={say("جمع سفارش‌ها", "کل آرڈر", "Orders")} value="1,284" />
          <Figure label={say("میانگین روز", "روزانہ اوسط", "Daily average")} value="42.8" />
        </dl>
      </Panel>
      <Panel title="MonthTable" className="col-span-2">
        <MonthSample initial={shiftBusinessDate(today, 3)} />
      </Panel>
    </>
  );
}
