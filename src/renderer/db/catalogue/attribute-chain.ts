import { combineLatest, map, type Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { AttributeGroup } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import type { DesignLayer } from "#shared/collections/design-layer/design-layer.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { toAppError } from "#shared/errors.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface BrandLine {
  readonly brandId: string;
  readonly businessLine: BusinessLine;
}

const GROUP_INDEX = ["deletedAt", "brandId", "businessLine", "ordinal"] as const;

/**
 * The order form of one line at one branch, retired rows included and in no order. A brand's fields and options are a few
 * hundred documents: they are read whole and joined here.
 */
export const attributeChain$ = (
  database: TillDatabase,
  { brandId, businessLine, storeId }: BrandLine & { readonly storeId: string },
): Observable<AttributeChain> =>
  combineLatest([
    database.attribute_groups.find({ selector: { deletedAt: "", brandId, businessLine }, index: GROUP_INDEX }).$,
    fieldsOf(database, brandId).$,
    database.attribute_options.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }).$,
    database.attribute_option_store_prices.find({
      selector: { deletedAt: "", brandId, storeId },
      index: ["deletedAt", "storeId", "optionId"],
    }).$,
  ]).pipe(
    map(([groups, allFields, allOptions, storePrices]) => {
      const groupIds = new Set(groups.map(({ id }) => id));
      const fields = allFields.filter(({ groupId }) => groupIds.has(groupId));
      const fieldIds = new Set(fields.map(({ id }) => id));
      return { groups, fields, options: allOptions.filter(({ fieldId }) => fieldIds.has(fieldId)), storePrices };
    }),
  );

type SummaryGroup = Pick<AttributeGroup, "label" | "businessLine" | "ordinal">;

/** The groups that the order list tallies, for all lines, by id. Includes retired ones, which old orders still have. */
export const summaryGroups$ = (
  database: TillDatabase,
  brandId: string,
): Observable<ReadonlyMap<string, SummaryGroup>> =>
  groupsOf(database, brandId).$.pipe(
    map((groups) => {
      const chosen = groups.filter((group) => group.showInOrdersListSummary === true);
      return new Map(chosen.map(({ id, label, businessLine, ordinal }) => [id, { label, businessLine, ordinal }]));
    }),
  );

/** The active layers of the garment's picture, by `layerOrder` and then by id. */
export const designLayers$ = (
  database: TillDatabase,
  { brandId, businessLine }: BrandLine,
): Observable<readonly DesignLayer[]> =>
  database.design_layers.find({
    selector: { deletedAt: "", brandId, businessLine, active: true },
    index: ["deletedAt", "brandId", "businessLine", "layerOrder"],
    sort: { layerOrder: "asc" },
  }).$;

interface TicketGridGroup extends SummaryGroup {
  /** All active ones in the form's order, filled in or not. */
  readonly fields: readonly { readonly id: string; readonly label: string }[];
}

/** The groups that a work ticket prints as a grid, by id. Never fails: the ticket then prints them as lines. */
export async function findTicketGridGroups(
  database: TillDatabase,
  brandId: string,
): Promise<ReadonlyMap<string, TicketGridGroup>> {
  try {
    const grids = (await groupsOf(database, brandId).exec()).filter(({ ticketLayout }) => ticketLayout === "grid");
    if (grids.length === 0) return new Map();
    const allFields = sortByOrdinal(await fieldsOf(database, brandId).exec());
    return new Map(
      grids.map(({ id, businessLine, label, ordinal }) => {
        const fields = allFields
          .filter(({ groupId, active }) => active && groupId === id)
          .map((field) => ({ id: field.id, label: field.label ?? "" }));
        return [id, { businessLine, label, ordinal, fields }];
      }),
    );
  } catch (error) {
    log.warn("print", "the ticket's grid groups could not be read", { code: toAppError(error).code });
    return new Map();
  }
}

const groupsOf = (database: TillDatabase, brandId: string) =>
  database.attribute_groups.find({ selector: { deletedAt: "", brandId }, index: GROUP_INDEX });

const fieldsOf = (database: TillDatabase, brandId: string) =>
  database.attribute_fields.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] });
