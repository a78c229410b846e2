import { useMemo } from "react";
import { pickDefaultSet } from "#shared/business/tappe/sets.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { tappeSets$, tappeTiles$ } from "#ui/db/tappe/reads.ts";
import { tileCodesOf, withNewCodes } from "#ui/features/garment-form/codes.ts";
import { useLibraryCodes } from "#ui/features/image-libraries/useLibraryCodes.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** What a code field completes from: the pictures in its library's folder, then the line's pattern tiles. */
export function useFieldCodes(businessLine: BusinessLine, library: string): readonly string[] {
  const folderCodes = useLibraryCodes(library);
  const tileCodes = useTileCodes(businessLine, library);
  return useMemo(() => withNewCodes(folderCodes, tileCodes), [folderCodes, tileCodes]);
}

function useTileCodes(businessLine: BusinessLine, library: string): readonly string[] {
  const { brandId } = useBoot().terminal;
  const sets = useTolerantStream("tappe sets (codes)", tappeSets$, brandId && { brandId, businessLine });
  // Tiles can be many megabytes, so a line without a pattern set does not read them.
  const tiles = useTolerantStream("tappe tiles (codes)", tappeTiles$, sets && pickDefaultSet(sets) && brandId);
  return useMemo(() => (sets && tiles ? tileCodesOf(sets, tiles, library) : []), [sets, tiles, library]);
}
