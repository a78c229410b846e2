import type { ComponentProps } from "react";

/**
 * A run that reads left to right inside right-to-left text: an amount, a count, a date, a time, a code, a printed number.
 * A range of dates is two of them with a dash between, so that the first date stays at the reading start.
 * Its own "start" is the left: to place one in a row, place what is around it.
 */
export const Latin = (props: ComponentProps<"span">) => <span dir="ltr" {...props} />;
