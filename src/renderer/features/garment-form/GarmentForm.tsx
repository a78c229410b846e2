/*
 * Lays out the rows of one garment and passes their edits to the parent's callbacks. GarmentForm
 * works out which rows exist and shares one rows object between the header and the body, so that
 * the header's buttons and the jumps from an issue act on the same open state. An entry from an
 * attribute field is first noted as being typed and then sent to form.onEntry; the issues that
 * come back are filtered by that note before the rows and the summary see them.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { resolveOptionUnitPrice } from "#shared/business/pricing/attribute-chain.ts";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { useMeasurementStyle } from "#ui/components/country.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { FieldError } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { goToNextBox } from "#ui/components/next-box.ts";
import { AttributeRow, attributeRowsOf } from "#ui/features/garment-form/AttributeRow.tsx";
import {
  CLOTH_GROUP_ID,
  jumpableFieldIdsOf,
  NOTES_GROUP_ID,
  TRIAL_GROUP_ID,
} from "#ui/features/garment-form/field-anchors.ts";
import type { FieldContext } from "#ui/features/garment-form/field-context.ts";
import type { GarmentFormProps, TrialRow } from "#ui/features/garment-form/form-props.ts";
import { FormHeader } from "#ui/features/garment-form/FormHeader.tsx";
import { FieldAnchor, GroupRow, type RowState } from "#ui/features/garment-form/GroupRow.tsx";
import { IssueSummary, ProfileNoticeSummary } from "#ui/features/garment-form/Summaries.tsx";
import { type Rows, useRows } from "#ui/features/garment-form/useRows.ts";
import { useInlineOptionCreator } from "#ui/hooks/order-form.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";
import { dayText } from "#ui/utils/brand-dates.ts";

/** Edits one garment, and writes nothing itself. It fills a flex column; only its rows scroll. */
export function GarmentForm(form: GarmentFormProps) {
  const { garment, chain, cloth, trial, mode } = form;
  // Kept while chain is the same object, so that the groups and options keep their identity.
  // FieldControl compares them that way to skip renders.
  const attributeRows = useMemo(() => attributeRowsOf(chain), [chain]);
  // The keys stand in the order in which FormBody draws the rows and under the same conditions. A
  // row added in one place must be added in the other too.
  const rowKeys = [
    ...(cloth ? [CLOTH_GROUP_ID] : []),
    ...attributeRows.map(({ group }) => group.id),
    ...(trial ? [TRIAL_GROUP_ID] : []),
    ...(mode === "values" ? [] : [NOTES_GROUP_ID]),
  ];
  // Called outside the keyed div, so a change of garment does not reset this hook's state.
  const rows = useRows(rowKeys, form);
  return (
    // Half-typed text belongs to one garment, and so do the buttons: the second click of a double click would remove the next
    // garment too. Which rows are closed holds for all.
    <div key={garment.orderDetailId} className="flex min-h-0 min-w-0 flex-1 flex-col">
      <FormHeader {...form} rows={rows} />
      <FormBody {...form} rows={rows} attributeRows={attributeRows} />
    </div>
  );
}

interface FormBodyProps extends GarmentFormProps {
  readonly rows: Rows;
  readonly attributeRows: ReturnType<typeof attributeRowsOf>;
}

function FormBody({ rows, attributeRows, ...form }: FormBodyProps) {
  const { garment, chain, applied, cloth, trial, mode, profileNotices = [], onDismissProfileNotices } = form;
  const t = useStrings();
  const typing = useNumberBeingTyped();
  // Both calls happen in the same event, so the field is already marked as being typed when the
  // issues for its new value arrive.
  const context = useFieldContext(form, (entry) => {
    typing.note(entry);
    form.onEntry(entry);
  });
  // Both lists go through the same test, so that the rows and the summary at the end agree on what
  // is wrong.
  const issues = form.issues.filter(typing.isSettled);
  const blockingIssues = form.blockingIssues.filter(typing.isSettled);

  // The jump inside the form needs only the field's id. The parent gets the whole issue, and may
  // leave the callback out.
  function goToIssue(issue: GarmentIssue) {
    rows.goTo(issue.fieldId);
    form.onGoToIssue?.(issue);
  }

  // With an optionId only that pick is removed: picks A and B with an issue on B leave A. Without
  // one, the whole selection of the field is emptied. This goes straight to form.onEntry and not
  // through the typing note, because no number is being typed.
  function takeOff({ fieldId, optionId }: GarmentIssue) {
    const picks = garment.entries.find((entry) => entry.fieldId === fieldId)?.selectedOptions ?? [];
    const selectedOptions = optionId ? picks.filter((pick) => pick.optionId !== optionId) : [];
    form.onEntry({ fieldId, selectedOptions });
  }

  // stayUnderHeader is declared at module level, so React sees the same ref on each render and
  // leaves its observer running. An inline function would be detached and attached again every
  // time. goToNextBox listens around the attribute rows only, which leaves out the keys pressed in
  // the cloth, date and notes rows.
  return (
    <div
      ref={stayUnderHeader}
      className="relative grid min-h-0 flex-1 scroll-pt-screen auto-rows-max grid-cols-1 gap-near overflow-y-auto bg-background p-field pb-40 [scrollbar-gutter:stable] has-[:focus-visible]:scroll-pb-40"
    >
      {onDismissProfileNotices && (
        <ProfileNoticeSummary
          notices={profileNotices}
          jumpableFieldIds={jumpableFieldIdsOf(chain)}
          onGoToField={rows.goTo}
          onDismiss={onDismissProfileNotices}
        />
      )}
      {cloth && (
        <GroupRow
          {...rows.stateOf(CLOTH_GROUP_ID)}
          title={t.clothSection}
          summary={cloth.summary}
          amount={cloth.amount}
          blocking={cloth.blocking}
        >
          <FieldAnchor fieldId={CLOTH_GROUP_ID} width="w-full">
            {cloth.content}
          </FieldAnchor>
        </GroupRow>
      )}
      <div role="presentation" className="contents" onKeyDown={goToNextBox}>
        {attributeRows.map((row) => (
          <AttributeRow
            key={row.group.id}
            {...row}
            {...rows.stateOf(row.group.id)}
            {...{ issues, blockingIssues, context }}
            entries={garment.entries}
            applied={applied.find(({ groupId }) => groupId === row.group.id)}
            showsAmount={mode !== "values"}
            showsMissing={form.showsMissing === true}
          />
        ))}
      </div>
      {trial && <TrialDateRow form={form} trial={trial} {...rows.stateOf(TRIAL_GROUP_ID)} />}
      {mode !== "values" && <NotesRow form={form} {...rows.stateOf(NOTES_GROUP_ID)} />}
      {/* Gets shorter with each answer, so it stands where nothing follows it. */}
      <IssueSummary issues={blockingIssues} onGoToIssue={goToIssue} onTakeOff={takeOff} disabled={form.disabled} />
    </div>
  );
}

/** The rows stay where they are on the screen when a line comes or goes in the header above them. */
function stayUnderHeader(rows: HTMLElement | null): (() => void) | undefined {
  if (!rows) return undefined;
  let top = rows.offsetTop;
  // A new header line moves the list down and shrinks it, and the change of size triggers this. If
  // offsetTop goes from 100 to 120, scrollTop grows by 20 and the rows stay in place on the
  // screen. The first call, right after observing starts, finds a difference of 0.
  const sizes = new ResizeObserver(() => {
    rows.scrollTop += rows.offsetTop - top;
    // The new position is the base for the next change. Without this, the same shift would be
    // added again at each later resize.
    top = rows.offsetTop;
  });
  sizes.observe(rows);
  return () => sizes.disconnect();
}

function useFieldContext(form: GarmentFormProps, onEntry: (entry: GarmentEntry) => void): FieldContext {
  const { garment, chain, storeId, currencyCode, supportsRush, mode, disabled } = form;
  const t = useStrings();
  const measurementStyle = useMeasurementStyle();
  const { canCreateInline, createOption } = useInlineOptionCreator();
  // Without rush support the normal price applies, whatever tier the garment still carries.
  const tier = supportsRush ? garment.pricingTier : "normal";
  // onEntry is a new function on each render. The ref carries the newest one into the memoized
  // context, so the context need not change with it. With onEntry as a dependency, each key would
  // give all fields a new context and defeat the memo of FieldControl.
  const latestOnEntry = useRef(onEntry);
  useLayoutEffect(() => {
    latestOnEntry.current = onEntry;
  });

  return useMemo(
    () => ({
      currencyCode,
      measurementStyle,
      disabled,
      canCreateInline,
      // Undefined means that no price is to be shown. A variable price and a missing one give a
      // text in place of an amount.
      priceOf(option) {
        if (mode === "values" || option.pricingType === "NONE") return undefined;
        if (option.pricingType === "VARIABLE") return t.orderPriceVariable;
        const price = resolveOptionUnitPrice(option, chain.storePrices, storeId, tier);
        return price ? formatMoney(price) : t.orderPriceMissing;
      },
      labelOf: (optionId) => chain.options.find(({ id }) => id === optionId)?.label,
      onCreateOption: createOption,
      onEntry: (entry) => latestOnEntry.current(entry),
    }),
    [chain, storeId, currencyCode, tier, mode, measurementStyle, disabled, canCreateInline, createOption, t],
  );
}

const TYPING_PAUSE_MS = 800;

/** While typing 112 or 12 3/8, the value is briefly 1 and 11, or no number. Showing those errors would make the form jump on every key. */
function useNumberBeingTyped() {
  const [typed, setTyped] = useState<GarmentEntry>();
  // Each noted entry starts the wait again, because the cleanup clears the timer before it.
  // Entries at 0 ms and 500 ms are let go together at 1300 ms. The cleanup also stops the timer
  // when the form unmounts.
  useEffect(() => {
    if (!typed) return undefined;
    const timer = setTimeout(() => setTyped(undefined), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [typed]);
  return {
    note: setTyped,
    // Holds back just the two number codes, and just on the field last noted. Other issues on that
    // field show at once, and an edit in another field releases the first one without waiting.
    isSettled: ({ code, fieldId }: GarmentIssue) =>
      fieldId !== typed?.fieldId || (code !== "number_out_of_range" && code !== "number_unreadable"),
  };
}

interface OwnRowProps extends RowState {
  readonly form: GarmentFormProps;
}

function TrialDateRow({ form, trial, ...row }: OwnRowProps & { readonly trial: TrialRow }) {
  const t = useStrings();
  // The error comes from the parent with the trial row and not from the issue lists. It counts as
  // one blocking issue, so the row is marked even when closed.
  const { trialDate } = form.garment;
  return (
    <GroupRow
      {...row}
      title={t.trialGarmentLabel}
      summary={trialDate ? dayText(trialDate, trial) : ""}
      blocking={trial.error ? 1 : 0}
    >
      <FieldAnchor fieldId={TRIAL_GROUP_ID} width="grid w-56 gap-tight">
        <DatePicker
          label={t.trialGarmentLabel}
          bound="future"
          calendarSystem={trial.calendarSystem}
          countryCode={trial.countryCode}
          zone={trial.zone}
          value={trialDate}
          onChange={(day) => form.onGarment((latest) => ({ ...latest, trialDate: day }))}
          disabled={form.disabled}
        />
        {trial.error && <FieldError>{trial.error}</FieldError>}
      </FieldAnchor>
    </GroupRow>
  );
}

function NotesRow({ form, ...row }: OwnRowProps) {
  const t = useStrings();
  const { notes = "" } = form.garment;
  const title = form.goodsLine ? t.orderItemNotes : t.orderGarmentNotes;
  // Emptied notes are stored as undefined, and the default above turns that back into a text for
  // the controlled box.
  const setNotes = (text: string) => form.onGarment((latest) => ({ ...latest, notes: text || undefined }));
  return (
    <GroupRow {...row} title={title} summary={notes}>
      <FieldAnchor fieldId={NOTES_GROUP_ID} width="w-full">
        <Textarea
          aria-label={title}
          className="block"
          maxLength={MAX_LONG_TEXT_LENGTH}
          value={notes}
          onChange={(event) => setNotes(event.currentTarget.value)}
          disabled={form.disabled}
        />
      </FieldAnchor>
    </GroupRow>
  );
}
