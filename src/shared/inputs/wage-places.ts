/** Where salaried wages are paid, from the first day of a month of the brand's calendar on. */
import { BRAND_WAGE_PLACE_CHOICES, WAGE_PLACE_CHOICES } from "#shared/constants/staff-pay.ts";
import { id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { calendarMonthSchema, calendarYearSchema } from "#shared/inputs/salaries.ts";
import { z } from "#shared/inputs/zod.ts";

export const setBrandWagePlaceSchema = plainObject({
  brandId: id("brand").optional(),
  year: calendarYearSchema,
  month: calendarMonthSchema,
  choice: z.enum(BRAND_WAGE_PLACE_CHOICES),
});

/** The person's id is in the URL. */
export const setPersonWagePlaceSchema = plainObject({
  year: calendarYearSchema,
  month: calendarMonthSchema,
  choice: z.enum(WAGE_PLACE_CHOICES),
});

export const removeWagePlaceSchema = plainObject(versioned("wage place"));
