/*
 * Draws the choices of one garment field as a dropdown, radio tiles or checkbox tiles, and turns
 * presses into a new list of picks. The picks come in through `entry`, changes go out as a whole
 * list through the context's `onEntry`, and a later render shows the result. Picks whose option is
 * no longer offered get tiles of their own, where they can only be taken off. An option sold by
 * the unit or at an agreed price also opens a box for its quantity or amount.
 */
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import type { PickedOption } from "#shared/business/pricing/compose-options.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { MAX_COUNT } from "#shared/constants/field-limits.ts";
import { smallestQuantityStep } from "#shared/utils/quantities.ts";
import { Choice } from "#ui/components/Choice.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { RadioGroup } from "#ui/components/RadioGroup.tsx";
import type { FieldContext } from "#ui/features/garment-form/field-context.ts";
import { asksForMore, isDropdown, isSingleChoice } from "#ui/features/garment-form/field-layout.ts";
import { InlineOptionAdd } from "#ui/features/garment-form/InlineOptionAdd.tsx";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";

/**
 * `options` holds the choices on offer. A pick in `entry` without a match there counts as retired,
 * so leaving an option out does not delete its pick.
 */
interface SelectFieldProps {
  readonly field: AttributeField;
  readonly options: readonly AttributeOption[];
  readonly entry: GarmentEntry;
  readonly accessibleName: string;
  readonly invalid: boolean;
  readonly context: FieldContext;
}

/**
 * Shared by the radio, checkbox and retired tiles so that their columns line up: as many as fit at
 * 9.5rem or more.
 */
const CHOICE_GRID = "grid grid-cols-[repeat(auto-fill,minmax(9.5rem,1fr))] gap-1.5";

export function SelectField({ field, options, entry, accessibleName, invalid, context }: SelectFieldProps) {
  const { disabled, priceOf, labelOf } = context;
  const { t, direction } = useLanguage();
  const selection = useSelection(field, entry, context);
  // A missing `allowFreeText` counts as no. Without options and without adding, the field shows a
  // text instead of an empty grid.
  const offersAdding = field.allowFreeText === true && context.canCreateInline && !disabled;
  // The dropdown and the radio group show this one. It is `undefined` when the field's only pick
  // is retired.
  const picked = options.find(({ id }) => selection.pickOf(id));
  // Compares with the offered options instead of reading a flag, so a deleted option lands here as
  // well as one that still exists but is no longer offered.
  const retired = selection.picks.filter(({ optionId }) => !options.some(({ id }) => id === optionId));

  // An id that matches no offered option, such as `null`, clears the whole field, retired picks
  // included.
  function pickById(id: unknown) {
    const option = options.find((one) => one.id === id);
    if (!option) selection.clear();
    // A dropdown also reports its own value chosen again, which must not empty the amount.
    else if (option !== picked) selection.pick(option);
  }

  function detailsOf(option: AttributeOption | undefined): ReactNode {
    const pick = option && selection.pickOf(option.id);
    if (!option || !pick || !asksForMore(option)) return undefined;
    // The key gives a dropdown a new box when another option is chosen, so what was typed for one
    // option does not stay in the box of the next.
    return <PickDetails key={option.id} {...{ option, pick, invalid, context }} onChange={selection.change} />;
  }

  // A currency follows its amount in the page's direction, as it does in the totals, whatever its script.
  function priceDetailOf(option: AttributeOption): ReactNode {
    const price = priceOf(option);
    return price && <span dir={direction}>{price}</span>;
  }

  // A function, so that the dropdown branch builds no tiles.
  const tiles = () =>
    options.map((option) => (
      <Choice
        key={option.id}
        kind={isSingleChoice(field) ? "radio" : "checkbox"}
        value={option.id}
        label={option.label}
        detail={priceDetailOf(option)}
        disabled={disabled}
        checked={selection.pickOf(option.id) !== undefined}
        onChange={(checked) => (checked ? selection.pick(option) : selection.unpick(option.id))}
      >
        {detailsOf(option)}
      </Choice>
    ));

  return (
    <>
      {options.length === 0 ? (
        !offersAdding && <p className="text-muted-foreground">{t.orderNoOptions}</p>
      ) : isDropdown(field) ? (
        <>
          <FormSelect
            aria-label={accessibleName}
            placeholder={t.orderChoosePlaceholder}
            options={options.map((option) => ({ value: option.id, label: menuLabel(option, priceOf(option)) }))}
            value={picked?.id ?? ""}
            onValueChange={pickById}
            invalid={invalid}
            disabled={disabled}
          />
          {detailsOf(picked)}
        </>
      ) : isSingleChoice(field) ? (
        <RadioGroup
          aria-label={accessibleName}
          aria-invalid={invalid}
          className={CHOICE_GRID}
          value={picked?.id ?? null}
          onValueChange={pickById}
          disabled={disabled}
        >
          {tiles()}
        </RadioGroup>
      ) : (
        <div role="group" aria-label={accessibleName} className={CHOICE_GRID}>
          {tiles()}
        </div>
      )}
      {retired.length > 0 && (
        <div data-needs-attention className={CHOICE_GRID}>
          {retired.map(({ optionId }) => (
            <Choice
              key={optionId}
              kind="checkbox"
              checked
              label={labelOf(optionId) ?? t.orderOptionDeleted}
              detail={<span className="text-destructive">{t.orderOptionRetired}</span>}
              disabled={disabled}
              onChange={() => selection.unpick(optionId)}
            />
          ))}
        </div>
      )}
      {offersAdding && (
        <InlineOptionAdd priced={options.some(({ pricingType }) => pricingType !== "NONE")} onAdd={selection.add} />
      )}
    </>
  );
}

const menuLabel = ({ label }: AttributeOption, price: string | undefined): string =>
  price ? `${label} · ${price}` : label;

/**
 * What is shown comes from the picks of this render, but changes are built on `latest`, because
 * `add` goes on after a wait in which the picks may have changed.
 */
function useSelection(field: AttributeField, entry: GarmentEntry, { onEntry, onCreateOption }: FieldContext) {
  const picks = entry.selectedOptions ?? [];
  // Adding an option needs a write, and options ticked meanwhile must be kept.
  const latest = useRef(picks);
  // Without a dependency list this runs after every render of the field. If Silk is ticked while
  // Lace is being created, the ref holds Silk by the time Lace arrives, and both are sent.
  useLayoutEffect(() => {
    latest.current = picks;
  });

  // Passes on the complete list, not a difference, so a caller must include the picks it wants to
  // keep.
  const send = (selectedOptions: readonly PickedOption[]) => onEntry({ fieldId: field.id, selectedOptions });
  const without = (id: string) => latest.current.filter(({ optionId }) => optionId !== id);
  // A single choice starts from an empty list, so the new pick replaces a retired one too.
  // Otherwise an earlier pick of the same option is removed first, which rules out duplicates: it
  // comes back at the end, without its amount and at the option's minimum quantity, or 1 if there
  // is none.
  function pick({ id, quantityMin = 1 }: AttributeOption) {
    send([...(isSingleChoice(field) ? [] : without(id)), { optionId: id, quantity: quantityMin }]);
  }

  return {
    picks,
    pickOf: (id: string) => picks.find(({ optionId }) => optionId === id),
    pick,
    unpick: (id: string) => send(without(id)),
    clear: () => send([]),
    // Replaces the pick in place, which keeps the order. If the option was taken off in the
    // meantime, nothing matches and it does not come back.
    change: (changed: PickedOption) =>
      send(latest.current.map((one) => (one.optionId === changed.optionId ? changed : one))),
    // If creating the option fails, the promise rejects before `pick` and the selection stays as
    // it was.
    add: async (label: string) => pick(await onCreateOption({ fieldId: field.id, label })),
  };
}

interface PickDetailsProps {
  readonly option: AttributeOption;
  readonly pick: PickedOption;
  readonly invalid: boolean;
  readonly context: FieldContext;
  /**
   * Gets the whole pick with the edit in it, not the changed value alone.
   */
  readonly onChange: (pick: PickedOption) => void;
}

/** The quantity of an option that is sold by the unit, or the amount of one whose price is agreed. */
function PickDetails({ option, pick, invalid, context: { currencyCode, disabled }, onChange }: PickDetailsProps) {
  const t = useStrings();
  // The money box builds its new pick from these two plus the amount and the unread text. The
  // stepper copies the old pick instead.
  const { optionId, quantity } = pick;
  const step = smallestQuantityStep(option.quantityPrecision);
  // An amount of zero is not missing. The mark set from this lets `focusField` find the box before
  // other controls of the field.
  const lacksAmount = option.pricingType === "VARIABLE" && pick.amount === undefined;

  return (
    <div
      role="presentation"
      data-needs-attention={lacksAmount || pick.unread ? "" : undefined}
      onKeyDown={keepArrowKeys}
    >
      {option.pricingType === "VARIABLE" ? (
        <MoneyInput
          label={`${option.label} — ${t.orderPriceLabel}`}
          currencyCode={currencyCode}
          value={pick.amount}
          unread={pick.unread}
          onChange={(amount, unread) => onChange({ optionId, quantity, amount, unread })}
          invalid={invalid && lacksAmount}
          disabled={disabled}
        />
      ) : (
        <div className="flex flex-wrap items-center gap-x-near in-data-[slot=choice-details]:-mx-near">
          <NumberStepper
            label={`${option.label} — ${t.orderGarmentQuantity}`}
            min={Math.max(step, option.quantityMin ?? step)}
            max={option.quantityMax ?? MAX_COUNT}
            precision={option.quantityPrecision}
            value={quantity}
            unread={pick.unread}
            onChange={(next, unread) => onChange({ ...pick, quantity: next, unread })}
            disabled={disabled}
          />
          {option.unitLabel && <bdi className="text-xs text-muted-foreground">{option.unitLabel}</bdi>}
        </div>
      )}
    </div>
  );
}

/**
 * Otherwise the surrounding radio group would treat an arrow key as a move to the next option, and drop what was typed.
 */
function keepArrowKeys(event: KeyboardEvent) {
  // Stops the event on its way up but leaves its default action alone, so the caret still moves
  // inside the box.
  if (event.key.startsWith("Arrow")) event.stopPropagation();
}
