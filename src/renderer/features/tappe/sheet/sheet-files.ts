/*
 * Turns a drawn design into the bytes of a file, or into a bare SVG string for printing. Both
 * start from the same `render`, so a saved and a printed sheet come from the same drawing. The
 * vector formats then get details and a date, while a PNG gets only a title and a fixed width.
 */
import { exportMetaForSnapshot } from "#pattern/design/draw.ts";
import { exportAi } from "#pattern/export/pdf.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { exportPng } from "#ui/images/export-png.ts";
import type { SheetDrawing } from "#ui/images/sheet-pictures.ts";
import { dayForFiles } from "#ui/utils/brand-dates.ts";

const PNG_WIDTH_PX = 2400;

export type ExportKind = "svg" | "png" | "ai";

export interface SheetToExport {
  readonly drawing: SheetDrawing;
  /** The file's name without its extension, and the title in it. */
  readonly fileBase: string;
  readonly orderNo?: string | undefined;
  /** The date in the file; now unless given. */
  readonly madeAt?: string | undefined;
}

/** The information block shows the branch's day, in the brand's calendar. */
export async function fileOf(
  source: SheetToExport,
  kind: ExportKind,
  { brand, zone }: { readonly brand: Brand | undefined; readonly zone: TradingZone | undefined },
): Promise<Uint8Array<ArrayBuffer>> {
  const { drawing, fileBase: title, orderNo, madeAt } = source;
  const sheet = render(drawing);
  // Returns before any date is worked out, so `madeAt`, `orderNo`, the brand and the zone have no
  // effect on a PNG.
  if (kind === "png") {
    const picture = await exportPng(sheet, { widthPx: PNG_WIDTH_PX, title });
    return new Uint8Array(await picture.arrayBuffer());
  }
  // One moment serves both the printed day and the exporter, so the two cannot differ within a
  // file.
  const date = madeAt ? new Date(madeAt) : new Date(currentTime());
  // Without a brand or a zone the day is left unset and the file is still made.
  const day = brand && zone && dayForFiles(businessDateInZone(date.toISOString(), zone), brand);
  const meta = { ...exportMetaForSnapshot(drawing, drawing.built, { title, orderNo }), day };
  return kind === "svg"
    ? new TextEncoder().encode(exportSvg(sheet, meta, date))
    : new Uint8Array(await exportAi(sheet, meta, date));
}

/** The sheet alone, without guides, marks and the information block. */
export const plainSvgOf = ({ drawing }: SheetToExport): string => exportSvg(render(drawing));

/**
 * Needs the built design together with its state and library, and returns the sheet that each
 * exporter takes.
 */
const render = ({ built, state, library }: SheetDrawing) => renderSheet(built, state, library);
