/*
 * Shows the design a garment is drawn in, with chips to pick another and actions to edit it or
 * start a new one. `DesignRow` derives from the design's state whether there is a picker, a bare
 * name or nothing at all, and adds notices below. `DesignChips` is the picker and can also be used
 * alone; a click hands the set to `pickDesign` together with `adjust`. Neither component has state
 * of its own.
 */
import Pencil from "lucide-react/icons/pencil";
import Plus from "lucide-react/icons/plus";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { notFoundText } from "#ui/features/tappe/not-found-text.ts";
import { pickDesign } from "#ui/features/tappe/preview/design-choice.ts";
import { DesignAction, NEW_DESIGN_PATH } from "#ui/features/tappe/preview/DesignAction.tsx";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { SetThumb } from "#ui/features/tappe/SetThumb.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface DesignRowProps {
  readonly design: TappeOrderDesign;
  /**
   * When undefined, the chips are disabled: they still show which design is chosen but cannot
   * change it.
   */
  readonly adjust: TappeAdjust | undefined;
  /**
   * Without a callback the action becomes a link to the design's own screen; the same goes for
   * `onNew`.
   */
  readonly onEdit: (() => void) | undefined;
  readonly onNew: (() => void) | undefined;
  /**
   * Hides the edit action only. A new design can still be started.
   */
  readonly isCustomising: boolean;
}

/** The garment's design among the line's, and the ways to change it. */
export function DesignRow({ design, adjust, onEdit, onNew, isCustomising }: DesignRowProps) {
  const t = useStrings();
  const { activeSets, chosenSetId, canEditDesigns, choiceField, isChoiceRequired, isUndrawn, source } = design;
  const notFound = notFoundText(t, design);
  // An undrawn garment gets the picker however few designs there are. Otherwise it takes at least
  // two designs, plus either the right to edit designs or a field for the choice. Three designs
  // with neither of these give no picker.
  const hasPicker = isUndrawn || (activeSets.length > 1 && (canEditDesigns || choiceField !== undefined));
  // The notices below are left out as well, so they need a picker or the right to edit.
  if (!hasPicker && !canEditDesigns) return null;
  return (
    <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-near gap-y-tight">
      <span className="text-muted-foreground">{t.designLabel}</span>
      {hasPicker ? (
        <DesignChips design={design} adjust={adjust} className="max-h-24 overflow-y-auto" />
      ) : (
        <bdi className="font-label">{activeSets.find(({ id }) => id === chosenSetId)?.name}</bdi>
      )}
      {canEditDesigns && chosenSetId && !isCustomising && (
        <DesignAction onClick={onEdit} fallbackPath={pathTo(ROUTES.tappeEditor, { setId: chosenSetId })}>
          <Pencil />
          {t.designEdit}
        </DesignAction>
      )}
      {canEditDesigns && (
        <DesignAction onClick={onNew} fallbackPath={NEW_DESIGN_PATH}>
          <Plus />
          {t.designNew}
        </DesignAction>
      )}
      {notFound && (
        <p role="status" className="w-full text-xs text-warning">
          <bdi>{notFound}</bdi>
        </p>
      )}
      {canEditDesigns && hasPicker && source === "picked" && (
        <p className={cn("w-full text-xs", isChoiceRequired ? "text-warning" : "text-muted-foreground")}>
          <bdi>{isChoiceRequired ? t.designNeedsOption : t.designNotSaved}</bdi>
        </p>
      )}
    </div>
  );
}

/**
 * Picks its props from the row's, so the meaning of an undefined `adjust` stays the same in both.
 */
interface DesignChipsProps extends Pick<DesignRowProps, "design" | "adjust"> {
  readonly className?: string;
}

/**
 * The chips list the active sets only. If `chosenSetId` is none of them, no chip is pressed.
 */
export function DesignChips({ design, adjust, className }: DesignChipsProps) {
  const t = useStrings();
  return (
    <div role="group" aria-label={t.designPickerLabel} className={cn("flex flex-wrap gap-near px-1.5 py-2", className)}>
      {design.activeSets.map((set) => (
        <Button
          key={set.id}
          variant="outline"
          className="ps-tight pe-field"
          aria-pressed={set.id === design.chosenSetId}
          disabled={!adjust}
          onClick={() => pickDesign(design, adjust, set)}
        >
          <SetThumb set={set} tiles={design.tiles} sample={false} widthPx={96} className="size-7" />
          <bdi className="max-w-44 truncate">{set.name}</bdi>
          {set.isDefault && <Badge variant="info">{t.designDefaultBadge}</Badge>}
        </Button>
      ))}
    </div>
  );
}
