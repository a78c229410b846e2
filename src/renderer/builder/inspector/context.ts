import type { EngineTile } from "#pattern/render/tile.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { drawTileThumb } from "#ui/builder/library/tile-thumbs.ts";
import type { LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { section, type SectionSpec } from "#ui/builder/panels/section.ts";
import type { FramesUi } from "#ui/builder/setups/starters.ts";
import type { Store } from "#ui/builder/store/store.ts";
import type { Thumbs } from "#ui/builder/thumbs/thumbs.ts";
import { sizeText, unitLabel } from "#ui/builder/units.ts";
import { emptyChip } from "#ui/builder/widgets.ts";

export interface InspectorContext {
  readonly inst: Inst;
  readonly thumbs: Thumbs;
  readonly zoomToFrame: (frameId: string) => void;
  /** Returns nothing unless the host has switched the saved setups on, and they have loaded. */
  readonly frames: () => FramesUi | undefined;
}

/** What one build of a view works with. */
export interface View extends InspectorContext {
  readonly store: Store;
  readonly live: LiveUpdates;
  /** Survives a rebuild, but is not saved as a preference. */
  readonly tweaks: { open: boolean };
}

export const viewSection = ({ store, live }: View, spec: Omit<SectionSpec, "store" | "live">): HTMLElement =>
  section({ store, live, ...spec });

export const sizeWithUnit = ({ state: { unit } }: Store, width: number, height: number): string =>
  `${sizeText(width, height, unit)} ${unitLabel(unit)}`;

export function tileThumb(tile: EngineTile | null, maxWidth: number, maxHeight: number): HTMLElement {
  if (!tile) return emptyChip();
  const canvas = h("canvas", { class: "tile-thumb", "aria-hidden": "true" });
  drawTileThumb(canvas, tile, maxWidth, maxHeight);
  return canvas;
}
