/*
 * Draws the form for a garment's measurements, with one button for each place where the garment
 * may go next. The state and the saving live in the model from `useSizing`. A typed number goes to
 * `setValue` and comes back as a value, an error or a notice, and a button calls `save` with its
 * destination. The parts here keep no state of their own, so a new rule about what may be saved or
 * offered belongs in the model.
 */
import { measurementStyleFor } from "#shared/business/customers/measurements.ts";
import type { DroppedOption } from "#shared/business/pricing/dropped-options.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { DialogCancel } from "#ui/components/dialog-parts.tsx";
import { Field } from "#ui/components/Field.tsx";
import { MoneyRefusalScope } from "#ui/components/money-refusals.tsx";
import { goToNextBox } from "#ui/components/next-box.ts";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { StepDialog } from "#ui/components/StepDialog.tsx";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import type { SizingGroup } from "#ui/screens/garments/sizing-form.ts";
import {
  type Destination,
  type SizingDialogProps,
  type SizingModel,
  useSizing,
} from "#ui/screens/garments/useSizing.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Records a garment's measurements and, while the counter holds it, sends it on. Give it the garment's id as `key`. */
export function SizingDialog(props: SizingDialogProps) {
  const t = useStrings();
  const { garment, order } = props.target;
  const model = useSizing(props);
  // `groups` is undefined while the form loads, and an empty list when there is nothing to
  // measure. The two cases show different texts below.
  const { groups, destinations, dropped, isSaving } = model;
  const giveTitle = model.goesToCutter ? t.designGiveMasterTitle : t.designGiveAnyTitle;
  const saveAndGive = model.goesToCutter ? t.garmentSizingSaveAndGiveMaster : t.garmentSizingSaveAndGive;
  // With nothing to measure, the `pool` and `artisan` labels no longer speak of saving:
  // `garmentSizingSaveAndSend` becomes `garmentSizingSend`. `saveAndGive` and `giveTitle` each
  // have a second wording for a garment that goes to the cutter.
  const labels: Record<Destination, string> = {
    pool: model.takesMeasurements ? t.garmentSizingSaveAndSend : t.garmentSizingSend,
    artisan: model.takesMeasurements ? saveAndGive : giveTitle,
    nowhere: t.garmentSizingSave,
  };

  // The last destination gets the filled button, so the order of `destinations` matters: of pool
  // and artisan, artisan stands out. With no destination there is nothing to cancel, and the first
  // button reads "close"; otherwise `undefined` leaves `DialogCancel` its own label.
  const buttons = (
    <>
      <DialogCancel disabled={isSaving}>{destinations.length === 0 ? t.close : undefined}</DialogCancel>
      {destinations.map((destination) => (
        <Button
          key={destination}
          variant={destination === destinations.at(-1) ? "default" : "outline"}
          disabled={!model.canSave}
          onClick={() => model.save(destination)}
        >
          {labels[destination]}
        </Button>
      ))}
    </>
  );

  // Cutting again is not among the destinations. It is offered inside the notice about the earlier
  // cut, and only if `canRecut` holds, but it saves through the same `save` and obeys the same
  // `canSave`.
  const notices = (
    <>
      {model.isCutOtherwise && (
        <Notice tone="warning">
          {t.garmentSizingCutBefore}{" "}
          {model.canRecut && (
            <Button variant="outline" size="xs" disabled={!model.canSave} onClick={() => model.save("recut")}>
              {t.garmentSizingSaveAndRecut}
            </Button>
          )}
        </Notice>
      )}
      {/* One at a time, in the room that is kept: the last digit would move the buttons from under the hand. */}
      {model.warnsOfBlanks ? (
        <Notice tone="warning">{t.garmentSizingBlankWarning}</Notice>
      ) : (
        model.changesDrawing && <Notice tone="warning">{t.garmentSizingRedraws}</Notice>
      )}
      {dropped && <DroppedLines dropped={dropped} />}
    </>
  );

  return (
    <StepDialog
      // Each notice fits on one line.
      isWide
      title={t.garmentSizingTitle}
      description={<GarmentAndCustomer garment={garment} order={order} />}
      step={groups ? "measuring" : "loading"}
      isBusy={isSaving}
      error={model.error}
      notices={notices}
      hasTyped={model.hasTyped}
      onClose={props.onClose}
      buttons={buttons}
    >
      {garment.status !== "pending" && garment.designerName && (
        <p>
          {t.garmentSizingWithArtisan} <bdi className="font-title">{garment.designerName}</bdi>
        </p>
      )}
      {!groups?.length && <p className="text-muted-foreground">{groups ? t.garmentSizingNoFields : t.loading}</p>}
      <div role="presentation" className="grid gap-group empty:hidden" onKeyDown={goToNextBox}>
        <MoneyRefusalScope refusals={model.refusals}>
          {groups?.map((group) => (
            <GroupFields key={group.group.id} {...group} model={model} />
          ))}
        </MoneyRefusalScope>
      </div>
    </StepDialog>
  );
}

/**
 * The input's spoken name joins the group's label and the field's, as in "Size waist"; for a field
 * without a label, `trim` leaves just the group's. If one field of the group has a label, the
 * others reserve its room, which keeps the inputs in line. A missing `minValue` counts as 0, so a
 * field is signed only if its minimum lies below zero.
 */
function GroupFields({ group, fields, model }: SizingGroup & { readonly model: SizingModel }) {
  const brand = useBrand();
  // A label of mere spaces becomes "", which `fields.some(labelOf)` counts as no label.
  const labelOf = (field: (typeof fields)[number]) => field.label?.trim() ?? "";
  return (
    <section className="grid gap-near">
      <h3 className="font-title">
        <bdi>{group.label}</bdi>
      </h3>
      <div className="grid items-start gap-x-screen gap-y-field sm:grid-cols-3 [&_input]:w-32">
        {fields.map((field) => (
          <Field
            key={field.id}
            label={labelOf(field)}
            required={field.numberRequired}
            reserveLabel={fields.some(labelOf)}
            hint={field.hint}
            error={model.errorOf(field.id)}
          >
            <NumberEntryInput
              aria-label={`${group.label} ${labelOf(field)}`.trim()}
              value={model.values[field.id]}
              onChange={(value) => model.setValue(field.id, value)}
              unit={model.unitOf(field)}
              invalid={model.errorOf(field.id) !== undefined}
              measurementStyle={brand && measurementStyleFor(brand.countryCode)}
              isSigned={(field.minValue ?? 0) < 0}
              disabled={model.isSaving}
            />
          </Field>
        ))}
      </div>
    </section>
  );
}

/**
 * One field can lose several options, so the key needs both ids. Empty labels are filtered out
 * before the join, which leaves no stray separator: "Size", "" and "Slim" give "Size · Slim".
 */
const DroppedLines = ({ dropped }: { readonly dropped: readonly DroppedOption[] }) => (
  <Alert variant="destructive">
    <AlertTitle>{useStrings().garmentSizingDropped}</AlertTitle>
    <ul>
      {dropped.map(({ fieldId, optionId, groupLabel, fieldLabel, optionLabel }) => (
        <li key={`${fieldId} ${optionId}`}>
          <bdi>{[groupLabel, fieldLabel, optionLabel].filter(Boolean).join(" · ")}</bdi>
        </li>
      ))}
    </ul>
  </Alert>
);
