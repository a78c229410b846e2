/*
 * Lets a garment follow either its design as ordered or the design as it is now, and reports the
 * choice through `onPick`.
 */
import { Segmented } from "#ui/components/Segmented.tsx";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface OwnDesignVersionProps {
  readonly design: Pick<TappeOrderDesign, "ownDesign" | "chosenSetId">;
  readonly adjust: Pick<TappeAdjust, "onPick"> | undefined;
}

/** Says that an ordered garment's design has changed since, and which of the two the garment gets. */
export function OwnDesignVersion({ design: { ownDesign, chosenSetId }, adjust }: OwnDesignVersionProps) {
  const t = useStrings();
  // The choice belongs to the garment's own design. Once another set is chosen, the two versions
  // no longer matter.
  if (!ownDesign?.hasChanged || ownDesign.setId !== chosenSetId) return null;
  // "now" reports the design's own id and "ordered" reports `undefined`. Without `adjust` the
  // switch is disabled but still shows which version applies.
  return (
    <div className="mb-near grid justify-items-start gap-tight">
      <p role="status" className="text-xs text-warning">
        {t.designChangedSince}
      </p>
      <Segmented
        label={t.designChangedSince}
        value={ownDesign.isRenewed ? "now" : "ordered"}
        options={[
          { value: "ordered", label: t.designAsOrdered },
          { value: "now", label: t.designAsNow },
        ]}
        disabled={!adjust}
        onChange={(version) => adjust?.onPick(version === "now" ? ownDesign.setId : undefined)}
      />
    </div>
  );
}
