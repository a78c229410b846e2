import type { DescriptionRow, PrintDocumentOf } from "#bridge/print-job.ts";

type Line = PrintDocumentOf<"designer_ticket">["businessLine"];
type Arrangement = "sheet" | "label" | { readonly refusal: string };

const ARRANGEMENTS: Readonly<Record<Line, Arrangement>> = {
  tappe: "sheet",
  mens: "sheet",
  womens: "sheet",
  alterations: "sheet",
  sareeg: "label",
  zehdoozi: "label",
  retail: { refusal: "Goods sold over the counter have no artisan ticket." },
  cleaning: { refusal: "A dry-cleaning ticket has no artisan ticket; its pieces carry piece tags." },
};

export function arrangementOf(line: Line): Arrangement {
  if (!Object.hasOwn(ARRANGEMENTS, line)) throw new Error(`No artisan ticket layout exists for ${line}.`);
  return ARRANGEMENTS[line];
}

export const ticketRendersFoot = (line: Line): boolean => arrangementOf(line) === "sheet";

/** The pattern line's grids are a few short figures, which fit beside their label. */
export function ticketGridsAsRows(line: Line): boolean {
  if (!Object.hasOwn(ARRANGEMENTS, line)) throw new Error(`No grid layout rule exists for ${line}.`);
  return line === "tappe";
}

export const isMeasured = ({ grid = [] }: DescriptionRow): boolean => grid.length > 0;
