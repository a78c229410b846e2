import { frozenEngineTile } from "#pattern/design/engine-tiles.ts";
import type { DesignSnapshot } from "#pattern/design/snapshot.ts";
import { buildGarment, templateFor, type Unavailable } from "#pattern/design/stored-template.ts";
import type { ExportMeta } from "#pattern/export/page-extras.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";

type SnapshotDrawing =
  | { readonly status: "ready"; readonly built: BuiltGeometry; readonly sheet: RenderedSheet }
  | Unavailable;

interface ExportNames {
  readonly title: string;
  readonly orderNo?: string | undefined;
}

/** Draws a frozen design using only its own sizes and tiles. */
export function drawSnapshot(snapshot: DesignSnapshot): SnapshotDrawing {
  const template = templateFor(snapshot);
  if (template.status === "unavailable") return template;
  const built = buildGarment(template.def, snapshot.state.params);
  return {
    status: "ready",
    built,
    sheet: renderSheet(built, snapshot.state, { tiles: snapshot.tiles.map(frozenEngineTile) }),
  };
}

/** Also accepts a live resolution. */
export function exportMetaForSnapshot(
  { state }: Pick<DesignSnapshot, "state">,
  { frames }: BuiltGeometry,
  { title, orderNo }: ExportNames,
): ExportMeta {
  const meta = { title, unit: state.unit, frames };
  if (!state.exportOptions) return meta;
  const { infoBlock, cropMarks, workspaceGuides } = state.exportOptions;
  return { ...meta, options: { infoBlock, cropMarks, workspaceGuides, ...(orderNo ? { orderNo } : {}) } };
}
