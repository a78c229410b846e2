/*
 * Builds the nested settings blocks that the brand schema places among its properties. Each export
 * is a factory that returns a schema piece when called, and two private helpers supply the entry
 * of the workflow map and the list of quick lengths. Absence carries meaning in these blocks: it
 * stands for a built-in default, no limit or a feature that is off, depending on the field. Code
 * that reads the settings therefore has to tell a missing key from a stored value.
 */
import { weekdayProperty } from "#shared/collections/work-pattern/work-pattern.blocks.ts";
import { PROFILE_PROMPT_MODES } from "#shared/constants/catalogue.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import { COUNT_MODES, LENGTH_UNITS, MAX_QUICK_LENGTHS, TAG_FIELDS } from "#shared/constants/products.ts";
import { fragment } from "#shared/schema/fragment.ts";
import { keyedProperty } from "#shared/schema/keyed.ts";
import { countProperty, enumProperty, positiveQuantityProperty } from "#shared/schema/properties.ts";
import { LINE_KEYS } from "#shared/schema/tax-blocks.ts";

/** A branch's map overrides its brand's. A line that is in neither prints on the printer's default paper. */
export const designerTicketPaperProperty = () =>
  keyedProperty(LINE_KEYS, enumProperty(PAPER_SIZES), "The paper of each business line's artisan ticket.");

/**
 * The map is keyed by business line and may be partial. A missing line is a valid state with its
 * own meaning, so readers must handle an undefined entry and not assume one per line.
 */
export const businessLineWorkflowProperty = () =>
  keyedProperty(
    LINE_KEYS,
    workflowEntryProperty(),
    "How garments of each line move through the workshop; those of an absent line may be shelved directly.",
  );

/**
 * The block as a whole may be absent, but once it is written the three required keys must all be
 * there. `tagFields` takes its limit from the constant's length and forbids repeats, so a tag can
 * list each known field at most once, and an empty list is accepted.
 */
export const inventorySettingsProperty = () =>
  fragment({
    type: "object",
    properties: {
      countMode: enumProperty(COUNT_MODES, "Whether a stock count shows the expected quantity."),
      returnWindowDays: countProperty("Days after a sale in which a return is accepted; absent means no limit."),
      exchangeWindowDays: countProperty("Days after a sale in which an exchange is accepted; absent means no limit."),
      crossBranchReturns: { type: "boolean", description: "Whether another branch of the brand takes a piece back." },
      tagFields: {
        type: "array",
        items: enumProperty(TAG_FIELDS),
        maxItems: TAG_FIELDS.length,
        uniqueItems: true,
        description: "What a price tag prints beside its barcode, in this order.",
      },
      quickLengths: keyedProperty(
        LENGTH_UNITS,
        quickLengthListProperty(),
        "The quick length buttons of each unit; an absent unit offers the built-in ones.",
      ),
      clothOnTickets: {
        type: "boolean",
        description: "Whether a garment may draw cloth from stock; off is written as absence.",
      },
    },
    required: ["countMode", "crossBranchReturns", "tagFields"],
    description: "Absent means the built-in defaults.",
  });

/**
 * Unlike the inventory block, this one has no optional keys: it is either absent or complete. ISO
 * weekdays run from 1 for Monday to 7 for Sunday, so a Friday off is 5.
 */
export const attendanceSettingsProperty = () =>
  fragment({
    type: "object",
    properties: {
      tracksSalaried: { type: "boolean", description: "Whether salaried people are on the clock by default." },
      tracksPerPiece: {
        type: "boolean",
        description: "Whether artisans paid by the piece are on the clock by default.",
      },
      defaultDayOff: weekdayProperty("The ISO weekday that a new work pattern starts with as its day off."),
    },
    required: ["tracksSalaried", "tracksPerPiece", "defaultDayOff"],
    description: "Absent means the built-in defaults.",
  });

/**
 * A function declaration, so it is hoisted and may stand below the factory that calls it. The
 * optional flags do not share one default: a missing `supportsRushPricing` counts as allowed, so
 * readers must compare it with `false` and not test for truthiness. `maxTrials` refuses 0; trials
 * are switched off through `offersTrial`, which leaves the stored limit in place.
 */
function workflowEntryProperty() {
  return fragment({
    type: "object",
    properties: {
      requiresDesignerStep: {
        type: "boolean",
        description: "A garment must pass an artisan before it can be shelved. Every other step needs this one.",
      },
      requiresCuttingStep: { type: "boolean", description: "A master cuts the garment before the artisan takes it." },
      faultToAnotherArtisan: {
        type: "boolean",
        description: "A fault in a finished garment may go to a different artisan than its maker.",
      },
      offersTrial: { type: "boolean", description: "A garment may be given a date for a fitting trial." },
      maxTrials: {
        type: "integer",
        minimum: 1,
        multipleOf: 1,
        description: "The most rounds of trial changes; absent means no limit. Kept while trials are switched off.",
      },
      supportsRushPricing: { type: "boolean", description: "Absent means that the line may be priced as rush work." },
      profilePrompt: enumProperty(
        PROFILE_PROMPT_MODES,
        "What the order form does when the customer has saved measurements; a branch's own choice goes before this.",
      ),
    },
    required: ["requiresDesignerStep"],
  });
}

/**
 * Repeats are refused, so [2, 2] fails, and an empty list passes because no minimum length is set.
 */
function quickLengthListProperty() {
  return fragment({
    type: "array",
    items: positiveQuantityProperty(),
    maxItems: MAX_QUICK_LENGTHS,
    uniqueItems: true,
  });
}
