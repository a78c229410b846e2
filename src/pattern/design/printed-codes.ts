import { itemsOf } from "#pattern/design/sheet-items.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { buildGarment, templateFor } from "#pattern/design/stored-template.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { shownTileIds } from "#pattern/template/tile-resolution.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";

/*
 * A design also keeps the strips of pieces that are switched off, because an amendment may need them. No paper lists
 * their codes: nobody embroiders them.
 */

/** Returns what a work ticket says of a frozen design. */
export function embroideryOf(design: GarmentDesignFields) {
  const { setName, state, tiles } = snapshotFromGarmentDesign(design);
  const template = templateFor(design);
  const shown = template.status === "ready" && shownTileIds(state, itemsOf(buildGarment(template.def, state.params)));
  return { design: setName, codes: tiles.filter(({ id }) => !shown || shown.includes(id)).map(({ code }) => code) };
}

/** Returns those codes of the garment's answers whose strip is on the sheet. */
export function answeredCodes(
  { built, state }: { readonly built: BuiltGeometry; readonly state: SetState },
  codes: readonly { readonly groupId: string; readonly code?: string }[],
): string[] {
  const shown = shownTileIds(state, itemsOf(built));
  return codes.flatMap(({ groupId, code }) =>
    code !== undefined && shown.includes(state.groupAssignments[groupId] ?? "") ? [code] : [],
  );
}
