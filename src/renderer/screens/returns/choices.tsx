import type { PaymentMethod } from "#shared/constants/payments.ts";
import type { ReturnDisposition, ReturnReason } from "#shared/constants/stock.ts";
import { FieldGroup } from "#ui/components/Field.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { ToggleGroup, ToggleGroupItem } from "#ui/components/ToggleGroup.tsx";
import { METHOD_ORDER } from "#ui/features/payments/tender-rows.ts";
import { paymentMethodLabel, returnReasonLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

const REASON_ORDER: readonly ReturnReason[] = [
  "too_small",
  "too_big",
  "not_as_expected",
  "damaged_defective",
  "changed_mind",
  "other",
];

interface ChoiceProps<Value> {
  readonly label: string;
  /** The accessible name where several lines have such a choice; otherwise the label. */
  readonly name?: string;
  readonly value: Value | undefined;
  readonly onChange: (value: Value) => void;
  readonly disabled: boolean;
}

export const ReasonChoice = (props: ChoiceProps<ReturnReason>) => (
  <Toggles {...props} required options={REASON_ORDER} labelOf={returnReasonLabel} />
);

export const MethodChoice = (props: ChoiceProps<PaymentMethod>) => (
  <Toggles {...props} options={METHOD_ORDER} labelOf={paymentMethodLabel} />
);

export function DispositionChoice(props: ChoiceProps<ReturnDisposition> & { readonly value: ReturnDisposition }) {
  const t = useStrings();
  return (
    <FieldGroup label={props.label}>
      <div className="flex items-center gap-field">
        <Segmented
          {...props}
          label={props.name ?? props.label}
          options={[
            { value: "restock", label: t.retRestock },
            { value: "damaged", label: t.retDamaged, tone: "warning" },
          ]}
        />
        {props.value === "damaged" && <p className="min-w-0 flex-1 text-xs text-warning">{t.retDamagedNote}</p>}
      </div>
    </FieldGroup>
  );
}

interface TogglesProps<Value> extends ChoiceProps<Value> {
  readonly required?: boolean;
  readonly options: readonly Value[];
  readonly labelOf: (value: Value, t: Strings) => string;
}

function Toggles<Value extends string>(props: TogglesProps<Value>) {
  const { label, name = label, value, onChange, disabled, required, options, labelOf } = props;
  const t = useStrings();
  return (
    <FieldGroup label={label} required={required}>
      <ToggleGroup
        aria-label={name}
        variant="outline"
        spacing={1.5}
        className="flex-wrap"
        disabled={disabled}
        value={value ? [value] : []}
        // Pressing the chosen option reports an empty choice, which is ignored.
        onValueChange={([chosen]) => chosen !== undefined && onChange(chosen as Value)}
      >
        {options.map((option) => (
          <ToggleGroupItem key={option} value={option} className="px-2.5">
            {labelOf(option, t)}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
    </FieldGroup>
  );
}
