/*
 * Turns the store's sheet into file contents with a matching MIME type and name; `buildExport`
 * settles the label and `dataOf` picks the exporter for the format.
 */
import { exportAi } from "#pattern/export/pdf.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { type ExportKind, FORMAT_MIME, safe, today } from "#ui/builder/export/file-names.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { exportPng } from "#ui/images/export-png.ts";

interface BuiltExport {
  readonly data: string | Uint8Array | Blob;
  readonly type: string;
  readonly name: string;
}

export async function buildExport(store: Store, kind: ExportKind, orderNo = ""): Promise<BuiltExport> {
  // An order number with no usable characters falls back to the date. " AB-12 / 7 " becomes
  // "AB-12-7", so an SVG is named "tappe-set-AB-12-7.svg".
  const label = safe(orderNo) || today();
  return { data: await dataOf(store, kind, label), type: FORMAT_MIME[kind], name: `tappe-set-${label}.${kind}` };
}

async function dataOf(store: Store, kind: ExportKind, label: string): Promise<BuiltExport["data"]> {
  if (kind === "svg") return exportSvg(store.exportSheet());
  // With "svg" returned above and "ai" excluded here, this branch is the PNG.
  if (kind !== "ai") return exportPng(store.exportSheet(true), { widthPx: 2000, background: "#ffffff" });
  const { unit, exportOptions: options } = store.state;
  return exportAi(store.exportSheet(), { title: `Tappe set ${label}`, unit, options, frames: store.framesEn });
}
