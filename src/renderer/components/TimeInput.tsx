import type { ComponentProps } from "react";
import type { Clock } from "#shared/constants/countries.ts";
import { Input } from "#ui/components/Input.tsx";

/** The browser's own time box follows the computer's language: it may ask for AM or PM, and ignore Persian digits. */
const TIME_BOXES = {
  "12h": { type: "time" },
  "24h": { dir: "ltr", placeholder: "HH:MM", autoComplete: "off" },
} as const;

/** A box for a time of day. Read its value with `typedTimeOfDay`. */
export const TimeInput = ({ clock, ...props }: ComponentProps<typeof Input> & { readonly clock: Clock }) => (
  <Input {...TIME_BOXES[clock]} className="w-36" {...props} />
);
