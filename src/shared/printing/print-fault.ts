import type { AppError } from "#shared/errors.ts";

/** What staff can mend themselves when a paper is not printed. Screens have a sentence for each. */
export type PrintFault = "no_printer" | "no_response";

export const printFaultOf = ({ params: { printFault } }: Pick<AppError, "params">): PrintFault | undefined =>
  printFault === "no_printer" || printFault === "no_response" ? printFault : undefined;
