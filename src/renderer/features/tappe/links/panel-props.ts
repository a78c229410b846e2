import type { LinkGroupInfo, ParamInfo } from "#pattern/design/descriptions.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { TillLinks } from "#ui/features/tappe/customise/design-payload.ts";

export interface TillLinksPanelProps extends TillLinks {
  readonly groups: readonly LinkGroupInfo[];
  readonly params: readonly ParamInfo[];
  readonly fields: readonly TappeField[];
  /** Retired ones included. */
  readonly tiles: readonly TappeTile[];
  /** The group of the lane that is selected in the builder. */
  readonly activeGroupId: string | null;
  readonly readOnly: boolean;
  readonly isDefault: boolean;
  /** The canvas shows examples where a question decides, and not one garment's own strips. */
  readonly showsSamples: boolean;
  readonly showLinks: boolean;
  /** `null` removes the binding. The three group callbacks should be stable references, so that rows can skip a render. */
  readonly onGroupBinding: (groupId: string, binding: GroupBinding | null) => void;
  readonly onHoverGroup: (group: LinkGroupInfo | null) => void;
  readonly onPickGroup: (group: LinkGroupInfo) => void;
  readonly onParamBinding: (paramKey: string, fieldId: string | null) => void;
  readonly onAliases: (aliases: TillLinks["codeAliases"]) => void;
  readonly onShowLinks: (isShown: boolean) => void;
}
