import type { Question } from "#pattern/design/answers.ts";
import type { TappeSetResolution } from "#pattern/design/resolve.ts";
import type { SetChoice } from "#pattern/design/set-choice.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";

/** Which design a garment uses, why, and what it looks like with the garment's answers. */
export interface TappeOrderDesign extends Pick<SetChoice, "activeSets" | "source" | "choiceField"> {
  /** `undefined` while anything is loading, and when no set applies. */
  readonly resolution: TappeSetResolution | undefined;
  /** Why there is no resolution, when the designs could not be read. */
  readonly readFailure: string | undefined;
  readonly chosenSetId: string | undefined;
  readonly notFoundName: string | undefined;
  readonly options: readonly Pick<AttributeOption, "id" | "fieldId" | "label" | "active">[];
  /** For an ordered garment: the design that it was made in. */
  readonly ownDesign?: OwnDesign | undefined;
  /** It was ordered without any design. */
  readonly isUndrawn?: boolean;
  /** The order cannot be taken while the question that names the design is unanswered. */
  readonly isChoiceRequired: boolean;
  readonly noDefaultSet: boolean;
  /** Only a garment of a draft may have its design edited. */
  readonly canEditDesigns: boolean;
  readonly tiles: readonly TappeTile[];
  readonly businessLine: BusinessLine;
}

interface OwnDesign {
  readonly setId: string;
  /** Since the garment was drawn. */
  readonly hasChanged: boolean;
  /** The garment is to be drawn as the design is now. */
  readonly isRenewed: boolean;
}

/** How the preview changes the garment's answers. */
export interface TappeAdjust {
  readonly fields: readonly Question[];
  readonly entries: readonly GarmentEntry[];
  /** Replaces the garment's entry for that question. */
  readonly onEntry: (entry: GarmentEntry) => void;
  /** Picks a design that no answer names; `undefined` takes the pick back. */
  readonly onPick: (setId: string | undefined) => void;
}

/** What exported and printed sheets are named after. */
export interface TappeExportName {
  readonly fileBase?: string;
  readonly orderNo?: string;
  readonly customerName?: string;
  readonly garmentNumber?: string;
}
