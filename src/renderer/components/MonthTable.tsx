/*
 * Draws one month as a grid of day buttons and moves the focus through it. The caller owns the
 * month through `anchor`, while the table keeps only the day that has the focus or would get it.
 * The page buttons change both. A key changes the focused day, and asks for another month only
 * when the target lies outside the grid. After such a key the new day's button is focused once it
 * has been drawn.
 */
import ChevronLeft from "lucide-react/icons/chevron-left";
import ChevronRight from "lucide-react/icons/chevron-right";
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { dayNumber, monthGrid, shiftMonth, startOfWeek } from "#ui/components/dates.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { useLanguage } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

interface MonthTableProps {
  /** Any day of the month to show. */
  readonly anchor: BusinessDate;
  /**
   * Asks for another month. The caller must hand the day back as `anchor`, because the grid is
   * built from that alone.
   */
  readonly onAnchorChange: (day: BusinessDate) => void;
  readonly calendarSystem: CalendarSystem;
  readonly countryCode: CountryCode;
  /**
   * Decides which day counts as today.
   */
  readonly zone: TradingZone;
  readonly isSelected: (day: BusinessDate) => boolean;
  /**
   * Without it every day is enabled.
   */
  readonly isDisabled?: (day: BusinessDate) => boolean;
  /**
   * Arrow keys only move the focus. A day is chosen by a click on its button, which Enter and
   * Space also cause.
   */
  readonly onChoose: (day: BusinessDate) => void;
}

/** A month of day buttons with one tab stop. Arrow keys move between days and into other months. */
export function MonthTable({
  anchor,
  onAnchorChange,
  calendarSystem,
  countryCode,
  zone,
  isSelected,
  isDisabled,
  onChoose,
}: MonthTableProps) {
  const { language, direction, t } = useLanguage();
  const grid = monthGrid(anchor, calendarSystem, countryCode, language);
  const today = todayBusinessDate(zone);
  // Places in the grid that hold no day are undefined here, and `isOpen` counts them as closed.
  const days = grid.weeks.flat();
  const isOpen = (day: BusinessDate | undefined) => day !== undefined && !isDisabled?.(day);
  // Follows the real focus through each button's `onFocus`. A later change of `anchor` by the
  // caller is not copied here; if the focused day is then outside the month, the tab stop falls to
  // the first enabled day.
  const [focused, setFocused] = useState(anchor);
  // The tab stop must be an enabled day: a disabled button cannot take the focus.
  const tabbable = days.includes(focused) && isOpen(focused) ? focused : days.find(isOpen);

  const body = useRef<HTMLTableSectionElement>(null);
  // Tells a move by key from other changes of the tab stop. Without it, turning a page with the
  // mouse would pull the focus from the page button into the grid.
  const movedByKeyboard = useRef(false);
  // Waits for the render because the target's button may belong to a month that is not drawn yet.
  useLayoutEffect(() => {
    if (!movedByKeyboard.current) return;
    movedByKeyboard.current = false;
    // With no enabled day `tabbable` is undefined, the selector matches nothing, and the focus
    // stays where it is.
    body.current?.querySelector<HTMLElement>(`[data-day="${tabbable}"]`)?.focus();
  }, [tabbable]);

  // Counts from the month shown, not from the focused day. The focus stays on the page button, so
  // it can be pressed again.
  function turnPage(months: number) {
    const first = shiftMonth(anchor, calendarSystem, months);
    setFocused(first);
    onAnchorChange(first);
  }

  function move(event: KeyboardEvent) {
    // In a right-to-left page the later days stand to the left, so the right arrow goes one day
    // back.
    const forward = direction === "rtl" ? -1 : 1;
    // May lie in the month before. If weeks start on Monday and the 1st is a Wednesday, Home aims
    // two days before the 1st, and the page turns.
    const weekStart = startOfWeek(focused, countryCode);
    const targets: Partial<Record<string, BusinessDate>> = {
      ArrowRight: shiftBusinessDate(focused, forward),
      ArrowLeft: shiftBusinessDate(focused, -forward),
      ArrowDown: shiftBusinessDate(focused, 7),
      ArrowUp: shiftBusinessDate(focused, -7),
      Home: weekStart,
      End: shiftBusinessDate(weekStart, 6),
      PageUp: shiftMonth(focused, calendarSystem, -1),
      PageDown: shiftMonth(focused, calendarSystem, 1),
    };
    // A closed target is walked back towards the focused day, so the loop always ends. From the
    // 20th, with the 25th onwards disabled, the down arrow aims at the 27th and lands on the 24th.
    // A left or right arrow onto a disabled day comes straight back, so it does not jump over it.
    let target = targets[event.key];
    if (target === undefined) return;
    // Comes after the check for other keys, so that Tab, Enter and Space keep their usual effect,
    // while the handled keys do not scroll the page.
    event.preventDefault();
    // Stops at the last enabled day in that direction.
    while (target !== focused && !isOpen(target)) target = shiftBusinessDate(target, target < focused ? 1 : -1);
    // Leaves before the flag is set: with no move there may be no effect to clear it, and a later
    // change would then take the focus.
    if (target === focused) return;
    movedByKeyboard.current = true;
    setFocused(target);
    // Set together with `focused`, so that the new month and its tab stop can arrive in one
    // render.
    if (!days.includes(target)) onAnchorChange(target);
  }

  return (
    <div data-slot="month-table" className="w-fit">
      <div className="flex items-center justify-between">
        <Button
          variant="ghost"
          size="icon"
          className="size-target"
          aria-label={t.filterPreviousMonth}
          onClick={() => turnPage(-1)}
        >
          <ChevronLeft className="mirrored" />
        </Button>
        <span aria-live="polite" className="text-sm font-title">
          {grid.label}
        </span>
        <Button
          variant="ghost"
          size="icon"
          className="size-target"
          aria-label={t.filterNextMonth}
          onClick={() => turnPage(1)}
        >
          <ChevronRight className="mirrored" />
        </Button>
      </div>
      <table className="border-collapse">
        <thead>
          <tr>
            {grid.weekdays.map(({ narrow, full }) => (
              <th key={full} scope="col" className="h-7 p-0 text-2xs font-text text-muted-foreground">
                <abbr title={full} className="no-underline">
                  {narrow}
                </abbr>
              </th>
            ))}
          </tr>
        </thead>
        <tbody ref={body} onKeyDown={move}>
          {grid.weeks.map((week, row) => (
            // oxlint-disable-next-line react/no-array-index-key -- the rows of a grid are its places
            <tr key={row}>
              {week.map((day, column) => (
                // oxlint-disable-next-line react/no-array-index-key -- and so are its cells
                <td key={column} className="size-target p-0">
                  {day !== undefined && (
                    <button
                      type="button"
                      data-day={day}
                      tabIndex={day === tabbable ? 0 : -1}
                      disabled={isDisabled?.(day) ?? false}
                      aria-pressed={isSelected(day)}
                      aria-current={day === today ? "date" : undefined}
                      aria-label={dayText(day, { calendarSystem, countryCode })}
                      className={cn(
                        "size-target rounded-control border border-transparent text-sm hover:bg-accent",
                        "focus-visible:relative focus-visible:z-10 disabled:cursor-not-allowed disabled:opacity-48",
                        "aria-[current=date]:font-figure not-aria-pressed:aria-[current=date]:border-input",
                        "aria-pressed:border-transparent aria-pressed:bg-primary aria-pressed:font-figure aria-pressed:text-primary-foreground",
                      )}
                      onClick={() => onChoose(day)}
                      onFocus={() => setFocused(day)}
                    >
                      <Latin>{dayNumber(day, calendarSystem)}</Latin>
                    </button>
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
