/*
 * Shows profile values as pairs of label and answer, or one line of text when there are none. Each
 * answer comes from the first part that is filled in: options, then text, then number.
 */
import { joinRowValues } from "#shared/utils/bidi.ts";
import { type ProfileValue, profileValueLabel } from "#ui/db/customer-profiles/measurements.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function ProfileValueList({ values }: { readonly values: readonly ProfileValue[] }) {
  const t = useStrings();
  if (values.length === 0) return <p className="text-muted-foreground">{t.profileNoValues}</p>;
  return (
    <dl className="columns-2xs gap-screen">
      {values.map((value) => (
        <div
          key={value.fieldId}
          className="flex break-inside-avoid flex-wrap justify-between gap-x-group border-b border-dashed py-tight"
        >
          <dt className="text-xs text-muted-foreground">
            <bdi>{profileValueLabel(value)}</bdi>
          </dt>
          <dd className="wrap-anywhere">
            <Answer {...value} />
          </dd>
        </div>
      ))}
    </dl>
  );
}

function Answer({ selectedOptions = [], textValue, numberValue, unit }: ProfileValue) {
  // A value without options gives an empty list here, and an empty result falls through to the
  // text.
  const chosen = joinRowValues(
    selectedOptions.map(({ label }) => label),
    " · ",
  );
  if (chosen) return chosen;
  if (textValue) return <bdi>{textValue}</bdi>;
  // Compares with undefined because zero is an answer: 0 is shown as 0, and only a missing number
  // becomes the dash.
  if (numberValue === undefined) return "—";
  return (
    // The unit's own letters say on which side of the number it stands.
    <bdi>
      <span className="font-title">{numberValue}</span>
      {unit && <span className="text-muted-foreground"> {unit}</span>}
    </bdi>
  );
}
