import { useMemo } from "react";
import { type DesignSources, isDrawnOtherwiseToday, resolveGarment } from "#pattern/design/capture.ts";
import { chooseGarmentSet } from "#pattern/design/garment-set.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { pickDefaultSet } from "#shared/business/tappe/sets.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useCountry } from "#ui/components/country.ts";
import { garmentSets$, tappeTiles$ } from "#ui/db/tappe/reads.ts";
import type { TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { firstFailureText, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useStrings } from "#ui/strings/language.tsx";

const NONE = [] as const;

export interface PreviewedGarment {
  readonly businessLine: BusinessLine;
  readonly chain: AttributeChain | undefined;
  readonly entries: readonly GarmentEntry[];
  /** The design that was picked for it, where no answer names one. */
  readonly pickedSetId?: string | undefined;
  /** Designs can be edited and created from a draft only. */
  readonly isDraft?: boolean;
  /** For a garment that is being amended. Keep it a stable reference. */
  readonly ordered?: DesignSources["ordered"];
}

/** Follows the design of a garment of a pattern line. It chooses and resolves as freezing does, so the two agree. */
export function useTappeSetResolution(garment: PreviewedGarment): TappeOrderDesign {
  const { businessLine, chain, entries, pickedSetId, isDraft = false, ordered } = garment;
  const t = useStrings();
  const { brandId } = useBoot().terminal;
  const country = useCountry();
  const setsRead = useTolerantStreamState(
    "tappe sets",
    garmentSets$,
    brandId && {
      brandId,
      businessLine,
      usedIds: [ordered?.design?.setId, pickedSetId].filter((id) => id !== undefined),
    },
  );
  const sets = setsRead.value;
  const sources = useMemo(
    () =>
      sets && chain && { sets, fields: chain.fields, options: chain.options, country, entries, pickedSetId, ordered },
    [sets, chain, country, entries, pickedSetId, ordered],
  );
  const choice = useMemo(() => sources && chooseGarmentSet(sources), [sources]);
  const set = choice?.set;
  const isUndrawn = ordered !== undefined && !ordered.design;
  const tilesRead = useTolerantStreamState("tappe tiles", tappeTiles$, (set ?? isUndrawn) && brandId);
  const tiles = tilesRead.value;
  const resolution = useMemo(() => sources && tiles && resolveGarment({ ...sources, tiles }), [sources, tiles]);
  // What is typed does not matter here, so that no key has to wait for it.
  const ownDesign = useMemo(() => {
    const { design, garment: stored } = ordered ?? {};
    if (!design || !stored || !sets || !tiles || !chain) return undefined;
    const form = { fields: chain.fields, options: chain.options, country };
    return {
      setId: design.setId,
      hasChanged: isDrawnOtherwiseToday({ ...form, sets, tiles }, { design, garment: stored }),
    };
  }, [ordered, sets, tiles, chain, country]);

  return {
    ownDesign: ownDesign && { ...ownDesign, isRenewed: pickedSetId === ownDesign.setId },
    isUndrawn,
    resolution,
    readFailure: firstFailureText(setsRead, t) ?? firstFailureText(tilesRead, t),
    activeSets: choice?.activeSets ?? NONE,
    source: choice?.source ?? "default",
    chosenSetId: set?.id,
    choiceField: choice?.choiceField,
    notFoundName: choice?.notFoundName,
    options: chain?.options ?? NONE,
    isChoiceRequired: Boolean(chain?.fields.find(({ id }) => id === choice?.choiceField?.id)?.minSelections),
    noDefaultSet: sets !== undefined && !pickDefaultSet(sets),
    canEditDesigns: isDraft,
    tiles: tiles ?? NONE,
    businessLine,
  };
}
