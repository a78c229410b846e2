import type { ExportMeta } from "#pattern/export/page-extras.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import { currentTime } from "#shared/utils/current-time.ts";

/** The sheet as a one-page PDF with layers, which drawing programs open as an ".ai" file. */
export async function exportAi(
  sheet: RenderedSheet,
  meta: ExportMeta = {},
  now = new Date(currentTime()),
): Promise<Uint8Array> {
  // The PDF library is larger than the whole engine, and loads with the first export.
  const { writePdf } = await import("#pattern/export/pdf-file.ts");
  return writePdf(sheet, meta, now);
}
