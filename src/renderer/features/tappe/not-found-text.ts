import type { SetChoice } from "#pattern/design/set-choice.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Says that a garment is not drawn in the design that was asked for; `undefined` when it is. */
export function notFoundText(
  t: Strings,
  { notFoundName, source }: Pick<SetChoice, "source"> & { readonly notFoundName?: string | undefined },
): string | undefined {
  if (notFoundName === undefined) return undefined;
  return fill(source === "picked" ? t.designNotFoundKept : t.designNotFound, { name: notFoundName });
}
