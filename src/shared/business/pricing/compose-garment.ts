import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { activeGroupsOf, activeOptionsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { hasOtherUnit, lostAnswers } from "#shared/business/pricing/changed-questions.ts";
import { composeOptions, type PriceList } from "#shared/business/pricing/compose-options.ts";
import type { Finding, GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AppliedAttribute, AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";

/** What the customer agreed to when the garment was sold: the stored snapshot itself. */
type AgreedTerms = readonly AppliedAttribute[];

export const agreedTermsFrom = (appliedAttributes: readonly AppliedAttribute[]): AgreedTerms => appliedAttributes;

export interface GarmentToCompose extends PriceList {
  readonly entries: readonly GarmentEntry[];
  /** Questions that need a number for this garment, although the form does not insist on one. */
  readonly measured?: readonly string[] | undefined;
  /** For an amendment. Options that are still picked keep their price, even if they have been retired. */
  readonly agreed?: AgreedTerms | undefined;
  /** For an amendment that changes the tier: everything with a price is priced anew. */
  readonly isRequoted?: boolean | undefined;
}

export interface ComposedGarment {
  readonly appliedAttributes: readonly AppliedAttribute[];
  /** The price of one piece. */
  readonly unitAmount: Money;
  /** In the order of the form, and then the answers that it no longer takes. */
  readonly issues: readonly GarmentIssue[];
}

const MAX_NAMED_ANSWERS = 3;

type GroupHeading = Omit<AppliedAttribute, "fields" | "subtotal">;
type FieldValue = Pick<AppliedField, "selectedOptions" | "textValue" | "numberValue" | "unit" | "subtotal">;

interface Answer {
  readonly value?: FieldValue;
  readonly findings: readonly Finding[];
}

/** Turns the entries of the order form into what a garment stores, and says what is wrong with them. Never throws. */
export function composeGarment(garment: GarmentToCompose): ComposedGarment {
  const { chain, isRequoted = false, currencyCode } = garment;
  const agreed = isRequoted ? unpricedAnswers(garment.agreed) : (garment.agreed ?? []);
  const entries = new Map(garment.entries.map((entry) => [entry.fieldId, entry]));
  const agreedFields = new Map(agreed.flatMap((group) => group.fields).map((field) => [field.fieldId, field]));
  const rows = new Map<string, { heading: GroupHeading; fields: AppliedField[] }>();
  const issues: GarmentIssue[] = [];
  const asked = new Map<string, AttributeField["inputType"]>();

  for (const { group, fields } of activeGroupsOf(chain)) {
    const { id: groupId, label: groupLabel, ordinal, showOnCustomerReceipt } = group;
    const answered: AppliedField[] = [];
    for (const field of fields) {
      const stored = agreedFields.get(field.id);
      const isAskedDifferently = stored && (stored.inputType !== field.inputType || hasOtherUnit(stored, field));
      if (isAskedDifferently && isUnchanged(stored, entries.get(field.id))) continue;
      asked.set(field.id, field.inputType);
      const named = { fieldId: field.id, ...(field.label && { fieldLabel: field.label }) };
      const { value, findings } = answerOf(field, entries.get(field.id), isRequoted ? undefined : stored, garment);
      if (value) answered.push({ ...named, inputType: field.inputType, ordinal: field.ordinal, ...value });
      if (findings.length === 0) continue;
      const fieldLabel = field.label || (fields.length > 1 && namedByAnswers(field, chain));
      const place = { fieldId: field.id, ...(fieldLabel && { fieldLabel }), groupLabel };
      issues.push(...findings.map((finding) => ({ ...finding, ...place })));
    }
    rows.set(groupId, { heading: { groupId, groupLabel, ordinal, showOnCustomerReceipt }, fields: answered });
  }

  // The form no longer asks for these, or not in this way, so nobody could enter them again.
  const isCarriedOver = (field: AppliedField) =>
    !asked.has(field.fieldId) && isUnchanged(field, entries.get(field.fieldId));
  for (const { fields, subtotal: _subtotal, ...heading } of agreed) {
    const row = rows.get(heading.groupId) ?? { heading, fields: [] };
    rows.set(heading.groupId, { heading: row.heading, fields: [...row.fields, ...fields.filter(isCarriedOver)] });
  }

  for (const entry of entries.values()) {
    const { fieldId } = entry;
    const stored = agreedFields.get(fieldId);
    if (stored && isCarriedOver(stored)) continue;
    const field = chain.fields.find(({ id }) => id === fieldId);
    const groupLabel = chain.groups.find(({ id }) => id === field?.groupId)?.label ?? "";
    const place = { fieldId, groupLabel, ...(field?.label && { fieldLabel: field.label }) };
    issues.push(...lostAnswers(entry, asked.get(fieldId), chain).map((finding) => ({ ...finding, ...place })));
  }

  const appliedAttributes = inOrder(
    [...rows.values()].filter(({ fields }) => fields.length > 0).map(appliedGroup),
    (group) => group.groupId,
  );
  const { subtotal = money(0, currencyCode) } = subtotalOf(appliedAttributes.map((group) => group.subtotal));
  return { appliedAttributes, unitAmount: subtotal, issues };
}

/** Of several questions under one heading, tells one without a label of its own from the others. */
function namedByAnswers(field: AttributeField, chain: AttributeChain): string {
  const answers = activeOptionsOf(chain, field).map(({ label }) => label);
  return [...answers.slice(0, MAX_NAMED_ANSWERS), ...(answers.length > MAX_NAMED_ANSWERS ? ["…"] : [])].join(" / ");
}

function answerOf(
  field: AttributeField,
  entry: GarmentEntry | undefined,
  agreed: AppliedField | undefined,
  garment: GarmentToCompose,
): Answer {
  if (field.inputType === "TEXT") return textAnswer(field, entry?.textValue);
  if (field.inputType === "NUMBER") {
    const isNeeded = field.numberRequired === true || garment.measured?.includes(field.id) === true;
    return numberAnswer(field, isNeeded, entry);
  }
  const picks = entry?.selectedOptions ?? [];
  const { options, findings } = composeOptions(field, picks, agreed?.selectedOptions ?? [], garment);
  if (options.length === 0) return { findings };
  return { value: { selectedOptions: options, ...subtotalOf(options.map((option) => option.lineTotal)) }, findings };
}

function textAnswer({ textRequired, maxLength }: AttributeField, textValue: string | undefined): Answer {
  if (!textValue?.trim()) return { findings: textRequired ? [{ code: "text_required" }] : [] };
  const tooLong = maxLength !== undefined && textValue.length > maxLength;
  return { value: { textValue }, findings: tooLong ? [{ code: "text_too_long", expected: String(maxLength) }] : [] };
}

function numberAnswer(field: AttributeField, isNeeded: boolean, entry: Partial<GarmentEntry> = {}): Answer {
  const { numberValue, textValue, unit = field.unit } = entry;
  const { minValue = -Infinity, maxValue = Infinity } = field;
  // What was typed is no number. Without this, the garment would be made without that size.
  if (textValue) return { findings: [{ code: "number_unreadable" }] };
  if (numberValue === undefined || !Number.isFinite(numberValue)) {
    return { findings: isNeeded ? [{ code: "number_required" }] : [] };
  }
  const value = { numberValue, ...(unit && { unit }) };
  if (hasOtherUnit(value, field)) return { value, findings: [{ code: "number_in_other_unit" }] };
  const nearest = Math.min(Math.max(numberValue, minValue), maxValue);
  if (nearest === numberValue) return { value, findings: [] };
  const isMinimum = nearest > numberValue;
  return { value, findings: [{ code: "number_out_of_range", expected: String(nearest), isMinimum }] };
}

const unpricedAnswers = (agreed: AgreedTerms = []): AgreedTerms =>
  agreed.map((group) => ({ ...group, fields: group.fields.filter(({ subtotal }) => !subtotal) }));

function isUnchanged(stored: AppliedField, entry: GarmentEntry | undefined): boolean {
  const [storedEntry] = appliedAttributesToEntries([{ fields: [stored] }]);
  return entry !== undefined && storedEntry !== undefined && sameEntry(storedEntry, entry);
}

const PICK_PARTS = ["optionId", "quantity", "amount", "unread"] as const;

/** Whether two entries hold the same value, whatever the order of their options. */
export function sameEntry(a: GarmentEntry, b: GarmentEntry): boolean {
  const picksOfA = a.selectedOptions ?? [];
  const picksOfB = b.selectedOptions ?? [];
  return (
    a.fieldId === b.fieldId &&
    (a.textValue ?? "") === (b.textValue ?? "") &&
    a.numberValue === b.numberValue &&
    (a.unit ?? "") === (b.unit ?? "") &&
    picksOfA.length === picksOfB.length &&
    picksOfA.every((pick) => picksOfB.some((other) => PICK_PARTS.every((part) => other[part] === pick[part])))
  );
}

/** Builds a garment from answers that are already priced. Each goes under the first of `groups` that has its field. */
export function regroupAnswers(
  groups: readonly AppliedAttribute[],
  answers: readonly AppliedField[],
  currencyCode: Money["currencyCode"],
): Pick<ComposedGarment, "appliedAttributes" | "unitAmount"> {
  const groupIdOf = ({ fieldId }: AppliedField) =>
    groups.find(({ fields }) => fields.some((field) => field.fieldId === fieldId))?.groupId;
  const regrouped = groups
    .filter(({ groupId }, at) => groups.findIndex((group) => group.groupId === groupId) === at)
    .map(({ fields: _fields, subtotal: _subtotal, ...heading }) =>
      appliedGroup({ heading, fields: answers.filter((answer) => groupIdOf(answer) === heading.groupId) }),
    )
    .filter(({ fields }) => fields.length > 0);
  const { subtotal } = subtotalOf(regrouped.map((group) => group.subtotal));
  return {
    appliedAttributes: inOrder(regrouped, (group) => group.groupId),
    unitAmount: subtotal ?? money(0, currencyCode),
  };
}

const appliedGroup = ({ heading, fields }: { heading: GroupHeading; fields: AppliedField[] }): AppliedAttribute => ({
  ...heading,
  fields: inOrder(fields, (field) => field.fieldId),
  ...subtotalOf(fields.map((field) => field.subtotal)),
});

/** Omits the subtotal when nothing is priced, so that a row of measurements does not show a cost of 0. */
function subtotalOf(amounts: readonly (Money | undefined)[]): { readonly subtotal?: Money } {
  const priced = amounts.filter((amount) => amount !== undefined);
  const sum = priced.reduce((total, { amount }) => total + amount, 0);
  return priced[0] ? { subtotal: money(sum, priced[0].currencyCode) } : {};
}

const inOrder = <T extends { readonly ordinal: number }>(items: readonly T[], idOf: (item: T) => string): T[] =>
  sortByOrdinal(items.map((item) => ({ id: idOf(item), ordinal: item.ordinal, item }))).map(({ item }) => item);
