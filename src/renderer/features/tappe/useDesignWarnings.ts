import { useMemo } from "react";
import { foldCode } from "#pattern/design/answers.ts";
import { chooseGarmentSet, keptDesign, type SetChoiceSources } from "#pattern/design/garment-set.ts";
import { designNamedInVain } from "#pattern/design/set-choice.ts";
import { tileSpellings } from "#pattern/design/tile-lookup.ts";
import { tilesAnswered, unknownCodes, untakenCodes } from "#pattern/design/unknown-codes.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { garmentSets$, tileCodes$, tilesWithIds$ } from "#ui/db/tappe/reads.ts";
import { notFoundText } from "#ui/features/tappe/not-found-text.ts";
import { useStream, useTolerantStream } from "#ui/hooks/streams.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface WarnedGarment
  extends Pick<DraftGarment, "orderDetailId" | "entries" | "designSetId">, Pick<SetChoiceSources, "ordered"> {}

/**
 * Says, by `orderDetailId`, which garments are not drawn in the design that was asked for, and which codes are not drawn. A
 * brand without any strips draws none, and its codes mean something to the workshop only.
 */
export function useDesignWarnings(
  { businessLine, garments }: { businessLine?: BusinessLine | undefined; garments: readonly WarnedGarment[] },
  chain: AttributeChain | undefined,
): ReadonlyMap<string, string> {
  const t = useStrings();
  const { brandId } = useBoot().terminal;
  const isPatterned = TAPPE_SET_BUSINESS_LINES.some((line) => line === businessLine);
  const usedIds = garments.flatMap(({ designSetId, ordered }) => designSetId ?? ordered?.design?.setId ?? []);
  const sets = useStream(garmentSets$, isPatterned && brandId && businessLine && { brandId, businessLine, usedIds });
  const strips = useTolerantStream("strip codes", tileCodes$, isPatterned && brandId);
  const spellings = useMemo(() => (strips?.length ? tileSpellings(strips) : undefined), [strips]);
  const asked = useMemo(() => {
    const { fields, options } = chain ?? { fields: [], options: [] };
    if (!isPatterned || !sets) return [];
    return garments.map(({ orderDetailId, entries, designSetId: pickedSetId, ordered }) => {
      const answers = { fields, options, entries };
      const choice = chooseGarmentSet({ ...answers, sets, pickedSetId, ordered });
      return { orderDetailId, answers, choice, ordered, kept: keptDesign({ ordered, pickedSetId }, choice.set) };
    });
  }, [isPatterned, sets, chain, garments]);
  const meant = asked.flatMap(({ choice, answers }) =>
    choice.set && spellings ? tilesAnswered(choice.set, answers, spellings) : [],
  );
  const read = useTolerantStream("strips", tilesWithIds$, meant.length > 0 && [...new Set(meant)].sort());
  return useMemo(() => {
    const warnings = asked.flatMap(({ orderDetailId, answers, choice, ordered, kept }) => {
      const { set } = choice;
      const unused = designNamedInVain(choice, answers);
      // The strips of an ordered garment are kept with it, whatever has become of the library.
      const keptCodes = kept?.codes.flatMap(({ code, found }) => (found ? foldCode(code) : [])) ?? [];
      const unknown = set && spellings ? unknownCodes(set, answers, spellings, read) : [];
      const codes = unknown.filter((code) => !keptCodes.includes(foldCode(code)));
      // A kept design draws them whatever it is linked to today.
      const untaken = spellings && !kept ? untakenCodes(set, choice.activeSets, answers) : [];
      const texts = [
        unused ? fill(t.designNotLinked, { name: unused.name }) : notFoundText(t, choice),
        codes.length > 0 && fill(t.designCodesUnknown, { codes: codes.join(", ") }),
        untaken.length > 0 && set && fill(t.designCodesUntaken, { codes: untaken.join(", "), name: set.name }),
        untaken.length > 0 && !set && ordered && t.designNotDrawn,
      ].filter(Boolean);
      return texts.length > 0 ? [[orderDetailId, texts.join(" ")] as const] : [];
    });
    return new Map(warnings);
  }, [asked, spellings, read, t]);
}
