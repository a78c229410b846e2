import { MOTIFS, STITCHED_MOTIFS, STITCHED_STRIPS, STRIPS, type TileDrawing } from "#dev/shop/tile-drawings.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Lang } from "#pattern/strings/lookup.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { Store } from "#ui/builder/store/store.ts";

/** The sample shop's tiles with their codes as ids, repeated under further ids until there are `count`. */
export function sampleLibrary(lang: Lang, count = 0): { readonly tiles: EngineTile[] } {
  const ofKind = (kind: EngineTile["kind"], drawings: readonly TileDrawing[]) =>
    drawings.map(({ code, names, ...drawing }) => ({ ...drawing, id: code, name: names[lang], kind }));
  const tiles = [
    ...ofKind("strip", [...STRIPS, ...STITCHED_STRIPS]),
    ...ofKind("motif", [...MOTIFS, ...STITCHED_MOTIFS]),
  ];
  const copies = Array.from({ length: Math.max(0, count - tiles.length) }, (_, index) => {
    const tile = tiles[index % tiles.length]!;
    return { ...tile, id: `copy-${index}`, name: `${tile.name} ${index}`, paths: [...tile.paths] };
  });
  return { tiles: [...tiles, ...copies] };
}

/** A new set with every group filled from `tiles`. */
export function sampleState(tiles: readonly EngineTile[]): SetState {
  const store = new Store();
  store.baseTiles = tiles;
  store.fillEmpty();
  return store.state;
}
