/*
 * Shows measured values as labelled tiles. `ProfileValueList` handles the empty list and the
 * layout, and `Value` picks one form for each value: chosen options first, then text, then a
 * number with its unit, and a dash if it has none of these.
 */
import { formatMeasurement } from "#shared/business/customers/measurements.ts";
import { type ProfileValue, profileValueLabel } from "#shared/business/customers/profile-measurements.ts";
import { joinRowValues } from "#shared/utils/bidi.ts";
import { useMeasurementStyle } from "#ui/components/country.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function ProfileValueList({ values }: { readonly values: readonly ProfileValue[] }) {
  const t = useStrings();
  // A sentence replaces the whole list here, so that no empty `dl` is rendered.
  if (values.length === 0) return <p className="text-muted-foreground">{t.profileNoValues}</p>;
  return (
    // Each value is in one tile with its label, so that it cannot be read as its neighbour's.
    <dl className="grid grid-cols-[repeat(auto-fill,minmax(9rem,1fr))] gap-near">
      {values.map((value) => (
        <div key={value.fieldId} className="rounded-control bg-muted px-field py-near">
          <dt className="text-xs text-muted-foreground">
            <bdi>{profileValueLabel(value)}</bdi>
          </dt>
          <dd className="wrap-anywhere">
            <Value {...value} />
          </dd>
        </div>
      ))}
    </dl>
  );
}

function Value({ selectedOptions = [], textValue, numberValue, unit }: ProfileValue) {
  // Read before the early returns below, since React needs the same hooks to run in each render.
  const style = useMeasurementStyle();
  const chosen = joinRowValues(
    selectedOptions.map(({ label }) => label),
    " · ",
  );
  if (chosen) return chosen;
  if (textValue) return <bdi>{textValue}</bdi>;
  // Compared with `undefined` and not tested for truth, so that a measured 0 is shown as a number
  // and not as a dash.
  if (numberValue === undefined) return "—";
  return (
    // The unit's script decides on which side of the number it appears.
    <bdi>
      <span className="text-lg font-title">{formatMeasurement(numberValue, style)}</span>
      {unit && <span className="text-muted-foreground"> {unit}</span>}
    </bdi>
  );
}
