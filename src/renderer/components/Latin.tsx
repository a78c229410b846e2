import type { ComponentProps } from "react";

/**
 * Left-to-right text inside right-to-left text: an amount, a count, a date, a time or a code. Write a date range as two
 * of them with a dash between. Inside it "start" means left, so position a wrapper, not the element itself.
 */
export const Latin = (props: ComponentProps<"span">) => <span dir="ltr" {...props} />;
