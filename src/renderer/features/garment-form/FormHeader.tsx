/*
 * Draws the head of the garment form: title and number, quantity, price tier, row buttons, profile
 * actions and warnings. Quantity and tier are sent to onGarment as functions of the latest
 * garment, so an edit does not overwrite other changes made since this render. Optional actions
 * appear only when the parent passes their callback.
 */
import BookmarkPlus from "lucide-react/icons/bookmark-plus";
import ChevronsDownUp from "lucide-react/icons/chevrons-down-up";
import ChevronsUpDown from "lucide-react/icons/chevrons-up-down";
import Copy from "lucide-react/icons/copy";
import Ruler from "lucide-react/icons/ruler";
import Trash from "lucide-react/icons/trash-2";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import Undo from "lucide-react/icons/undo-2";
import type { ReactNode } from "react";
import { MAX_COUNT } from "#shared/constants/field-limits.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import { IconAction } from "#ui/components/IconAction.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { QUANTITY_ID } from "#ui/features/garment-form/field-anchors.ts";
import type { GarmentFormProps } from "#ui/features/garment-form/form-props.ts";
import { FieldAnchor } from "#ui/features/garment-form/GroupRow.tsx";
import type { Rows } from "#ui/features/garment-form/useRows.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * rows is split off here, so that the remaining props can go to ProfileLine as they are.
 */
export function FormHeader({ rows, ...form }: GarmentFormProps & { readonly rows: Rows }) {
  const { garment, number, mode, goodsLine, supportsRush, disabled, onGarment, onRemove } = form;
  const t = useStrings();
  // Shared by both layouts below. Each button is off when rows reports that it would change
  // nothing.
  const rowButtons = (
    <>
      <IconAction icon={ChevronsUpDown} label={t.orderExpandAll} disabled={rows.allOpen} onClick={rows.expandAll} />
      <IconAction
        icon={ChevronsDownUp}
        label={t.orderCollapseAll}
        disabled={rows.allClosed}
        onClick={rows.collapseAll}
      />
    </>
  );
  // This mode ends here: quantity, tier, profile actions and warnings are not drawn.
  if (mode === "values") return <header className="flex justify-end border-b bg-card px-field">{rowButtons}</header>;

  return (
    <header className="@container grid gap-near border-b bg-card px-field py-near">
      <div className="flex flex-wrap items-center gap-near">
        <h2 className="me-near text-lg font-title">
          {goodsLine ? t.orderItem : t.orderGarment} <Latin>{formatNumber(number)}</Latin>
        </h2>
        <span className="text-xs font-label text-muted-foreground">{t.orderGarmentQuantity}</span>
        <FieldAnchor fieldId={QUANTITY_ID} width="w-fit">
          <NumberStepper
            label={t.orderGarmentQuantity}
            min={1}
            max={MAX_COUNT}
            value={garment.quantity}
            unread={garment.unreadQuantity}
            onChange={(quantity, unreadQuantity) => onGarment((latest) => ({ ...latest, quantity, unreadQuantity }))}
            disabled={disabled}
          />
        </FieldAnchor>
        {supportsRush && (
          <Segmented
            label={t.orderGarmentTier}
            options={[
              { value: "normal", label: t.orderTierNormal },
              { value: "rush", label: t.orderTierRush, tone: "warning" },
            ]}
            value={garment.pricingTier}
            onChange={(pricingTier) => onGarment((latest) => ({ ...latest, pricingTier }))}
            disabled={disabled}
          />
        )}
        <div data-row-actions className="ms-auto flex @max-xl:order-1">
          {rowButtons}
          {onRemove && (
            <IconAction
              icon={Trash}
              label={t.orderRemoveGarment}
              className="text-destructive"
              disabled={disabled}
              onClick={onRemove}
            />
          )}
        </div>
        <ProfileLine {...form} />
      </div>
      {form.profilesUnavailable && <Warning>{t.profileReadFailed}</Warning>}
      {form.tierRepricesLine && <Warning>{t.orderTierReprices}</Warning>}
    </header>
  );
}

/**
 * Where the values came from, and the actions that take them elsewhere. Beside the garment's preview the form is narrow:
 * there the actions share a line with the icon buttons, so that the header leaves the height to the rows.
 */
function ProfileLine(form: GarmentFormProps) {
  // With an undo callback but no label, the line falls back to a general text about a saved
  // profile. A count of 0, also the default, leaves the number off the button.
  const { sourceProfileLabel, savedProfileCount = 0, onUndoProfile, onApplyProfile, disabled } = form;
  const t = useStrings();
  // Gives undefined without a callback, and React then draws nothing. The extra arrow function
  // keeps the click event from reaching the callback as an argument. In a narrow header the label
  // is hidden from sight but stays readable for screen readers and as the title.
  const action = (onClick: (() => void) | undefined, icon: ReactNode, label: string) =>
    onClick && (
      <Button variant="outline" size="sm" title={label} disabled={disabled} onClick={() => onClick()}>
        {icon}
        <span className="@max-xl:sr-only">{label}</span>
      </Button>
    );
  // With none of its parts present the div is empty and hides itself, so it takes no line in the
  // header. In a narrow header it becomes "contents", and its children join the header's own flex
  // row: the action buttons keep order 0, the icon buttons have order 1 and the source text has
  // order 2, so that text comes last on a full line of its own.
  return (
    <div className="flex basis-full flex-wrap items-center justify-end gap-near empty:hidden @max-xl:contents">
      {(sourceProfileLabel || onUndoProfile) && (
        <p className="flex min-w-40 flex-1 items-center gap-near text-xs text-muted-foreground @max-2xl:order-2 @max-2xl:basis-full">
          <span className="truncate">
            {sourceProfileLabel ? (
              <>
                {t.profileFrom} <bdi className="font-title text-foreground">{sourceProfileLabel}</bdi>
              </>
            ) : (
              t.profileFromSaved
            )}
          </span>
          {onUndoProfile && (
            <Button variant="link" size="xs" onClick={() => onUndoProfile()}>
              <Undo className="mirrored" />
              {t.profileUndo}
            </Button>
          )}
        </p>
      )}
      {onApplyProfile && (
        <Button variant="outline" size="sm" disabled={disabled} onClick={() => onApplyProfile()}>
          <Ruler />
          {t.profileUse}
          {savedProfileCount > 0 && <Latin className="font-title">{formatNumber(savedProfileCount)}</Latin>}
        </Button>
      )}
      {action(form.onSaveAsProfile, <BookmarkPlus />, t.profileSaveGarment)}
      {action(form.onDuplicate, <Copy />, t.orderDuplicateGarment)}
    </div>
  );
}

/**
 * The status role makes this a polite live region, which does not interrupt what a screen reader
 * is saying. The children must be a single string, not markup.
 */
const Warning = ({ children }: { readonly children: string }) => (
  <p role="status" className="flex items-center gap-tight text-xs font-label text-warning">
    <TriangleAlert className="size-4 shrink-0" />
    {children}
  </p>
);
