import type { AppError } from "#shared/errors.ts";

/** What staff can mend themselves when a paper is not printed. Screens have a sentence for each. */
export type PrintFault = "no_printer" | "no_response";

export const printFaultOf = ({ params: { printFault } }: Pick<AppError, "params">): PrintFault | undefined =>
  printFault === "no_printer" || printFault === "no_response" ? printFault : undefined;

/** An error's parameters are flat, so it names the documents of a job that were not printed by their positions: "0 2". */
export const positionsOf = <D>(some: readonly D[], documents: readonly D[]): string =>
  documents.flatMap((document, position) => (some.includes(document) ? [position] : [])).join(" ");

/** All of them, unless the error says that some were printed. */
export function unprintedOf<D>(documents: readonly D[], { params }: Pick<AppError, "params">): readonly D[] {
  const positions = typeof params["unprinted"] === "string" ? params["unprinted"].split(" ") : undefined;
  return positions ? documents.filter((_, position) => positions.includes(String(position))) : documents;
}
