import { formatMeasurement, type MeasurementStyle } from "#shared/business/customers/measurements.ts";
import type {
  AppliedAttribute,
  AppliedField,
  AppliedOption,
} from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { formatQuantity } from "#ui/utils/amounts.ts";

/** A garment's chosen options on one line, or what a line of goods sells. */
export const summariseGarment = ({ appliedAttributes, goodsLine }: OrderDetail): string =>
  appliedAttributes
    .flatMap(({ fields }) => fields)
    .flatMap(({ selectedOptions = [] }) => selectedOptions.map(({ label }) => label))
    .join(" + ") ||
  (goodsLine?.title ?? "");

/** A group of the order form that is printed as a grid of boxes on a work ticket. */
export interface TicketGridGroup {
  readonly businessLine: BusinessLine;
  readonly label: string;
  readonly ordinal: number;
  /** The active fields in the order of the form. */
  readonly fields: readonly { readonly id: string; readonly label: string }[];
}

/** By the group's id. */
export type TicketGridGroups = ReadonlyMap<string, TicketGridGroup>;

interface GridCell {
  readonly label: string;
  readonly value: string;
}

interface DescriptionRow {
  readonly label: string;
  readonly values: readonly string[];
  readonly grid?: readonly GridCell[];
}

/**
 * What was ordered, a row for each group of the form, as papers print it.
 *
 * @param workTicketLine On a work ticket: the line whose empty boxes are drawn too, if it wants them.
 */
export function describeGarment(
  appliedGroups: readonly AppliedAttribute[],
  customerOnly: boolean,
  gridGroups?: TicketGridGroups,
  workTicketLine?: BusinessLine,
  style: MeasurementStyle = "decimal",
): DescriptionRow[] {
  const drawsEveryBox = workTicketLine !== undefined && ticketDrawsEveryBox(workTicketLine);

  const rows = appliedGroups
    .filter((group) => !customerOnly || group.showOnCustomerReceipt)
    .map((group) => {
      const specification = gridGroups?.get(group.groupId);
      const grid =
        specification && (drawsEveryBox ? boxedGridCells(specification, group, style) : gridCells(group, style));
      return {
        ordinal: group.ordinal,
        label: group.groupLabel,
        values: group.fields.flatMap((field) => labelledValues(field, style)),
        grid,
      };
    });

  const carried = new Set(appliedGroups.map((group) => group.groupId));
  const emptyRows = [...((drawsEveryBox && gridGroups) || [])]
    .filter(([groupId, { businessLine }]) => businessLine === workTicketLine && !carried.has(groupId))
    .map(([, specification]) => ({
      ordinal: specification.ordinal,
      label: specification.label,
      values: [],
      grid: boxedGridCells(specification, undefined, style),
    }))
    .filter((row) => row.grid);

  const all = emptyRows.length > 0 ? [...rows, ...emptyRows].sort((a, b) => a.ordinal - b.ordinal) : rows;
  return all
    .filter((row) => row.values.length > 0 || row.grid)
    .map(({ label, values, grid }) => ({ label, values, ...(grid && { grid }) }));
}

const TICKET_DRAWS_EVERY_BOX: Readonly<Record<BusinessLine, boolean>> = {
  tappe: true,
  sareeg: false,
  zehdoozi: false,
  mens: false,
  womens: false,
  retail: false,
  alterations: false,
  cleaning: false,
};

/** An embroiderer looks for a box at its place on the paper, filled or not. */
function ticketDrawsEveryBox(businessLine: BusinessLine): boolean {
  if (!Object.hasOwn(TICKET_DRAWS_EVERY_BOX, businessLine)) {
    throw new Error(`No ticket box rule exists for ${businessLine}.`);
  }
  return TICKET_DRAWS_EVERY_BOX[businessLine];
}

export function fieldValues(field: AppliedField, style: MeasurementStyle): string[] {
  const values = (field.selectedOptions ?? []).map(optionText);
  if (field.numberValue !== undefined) {
    const number =
      style === "decimal" ? formatQuantity(field.numberValue) : formatMeasurement(field.numberValue, style);
    values.push(field.unit ? `${number} ${field.unit}` : number);
  }
  if (field.textValue) values.push(field.textValue);
  return values;
}

/** Returns the boxes that were filled, or `undefined` when there are none or one has no label. */
const gridCells = (group: AppliedAttribute, style: MeasurementStyle): GridCell[] | undefined =>
  gridOf(group.fields.map((field) => cellOf(field, style)).filter((cell) => cell.value !== ""));

/** A box for every field of the form, then for whatever the garment has besides. */
function boxedGridCells(
  specification: TicketGridGroup,
  group: AppliedAttribute | undefined,
  style: MeasurementStyle,
): GridCell[] | undefined {
  const applied = new Map(group?.fields.map((field) => [field.fieldId, cellOf(field, style)]));
  const boxes = specification.fields.map(({ id, label }) => ({
    label: label.trim(),
    value: applied.get(id)?.value ?? "",
  }));
  for (const { id } of specification.fields) applied.delete(id);
  return gridOf([...boxes, ...[...applied.values()].filter((cell) => cell.value !== "")]);
}

const gridOf = (cells: GridCell[]): GridCell[] | undefined =>
  cells.length > 0 && cells.every((cell) => cell.label !== "") ? cells : undefined;

const cellOf = (field: AppliedField, style: MeasurementStyle): GridCell => ({
  label: field.fieldLabel?.trim() ?? "",
  value: fieldValues(field, style).join(" + "),
});

function labelledValues(field: AppliedField, style: MeasurementStyle): string[] {
  const [first, ...others] = fieldValues(field, style);
  if (first === undefined) return [];
  return [field.fieldLabel ? `${field.fieldLabel} ${first}` : first, ...others];
}

function optionText({ label, quantity, unitLabel }: AppliedOption): string {
  if (quantity === 1 && !unitLabel) return label;
  return `${label} ×${formatQuantity(quantity)}${unitLabel ? ` ${unitLabel}` : ""}`;
}
