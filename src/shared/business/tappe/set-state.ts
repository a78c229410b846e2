import type { TappeUnit } from "#shared/constants/patterns.ts";

/** What a pattern sheet is drawn from. Stored documents keep `params` and `linkMap` as lists of entries instead. */
export interface SetState {
  readonly templateId: string;
  /** A missing one takes the template's default. Sizes are in millimetres. */
  readonly params: Readonly<Record<string, number>>;
  /** The tile that each link group shows; `null` for a group left empty. */
  readonly groupAssignments: Readonly<Record<string, string | null>>;
  /** Tiles for single items, found only in older states. They override the item's group. */
  readonly laneOverrides: Readonly<Record<string, string | null>>;
  /** The link group of each item that was moved out of its template's group. */
  readonly linkMap?: Readonly<Record<string, string>>;
  readonly includeOutlines: boolean;
  readonly unit: TappeUnit;
  readonly exportOptions?: {
    readonly infoBlock: boolean;
    readonly cropMarks: boolean;
    readonly workspaceGuides: boolean;
    /** Typed while the set is being edited, never stored. */
    readonly orderNo?: string;
  };
  /** The frames whose size cannot change. */
  readonly locked?: readonly string[];
}
