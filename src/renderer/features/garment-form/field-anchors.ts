import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { focusUnlessCovered } from "#ui/components/focus/modal-focus.tsx";

/** The number of pieces, above the rows. */
export const QUANTITY_ID = "__quantity__";

/** The keys of the form's built-in rows. Each can be focused like a field. */
export const CLOTH_GROUP_ID = "__cloth__";
export const TRIAL_GROUP_ID = "__trial__";
export const NOTES_GROUP_ID = "__notes__";

export const garmentFieldAnchorId = (fieldId: string): string => `garment-field-${fieldId}`;

export const jumpableFieldIdsOf = (chain: AttributeChain): ReadonlySet<string> =>
  new Set(chain.fields.filter(({ active }) => active).map(({ id }) => id));

export const firstFieldIdOf = (chain: AttributeChain): string | undefined =>
  activeGroupsOf(chain).flatMap(({ fields }) => fields)[0]?.id;

/** Scrolls the field to the middle of the view and focuses it. Its row must be open. */
export function focusField(fieldId: string): void {
  const lostAnswer = document.querySelector<HTMLElement>(`[data-lost-answer="${CSS.escape(fieldId)}"]`);
  const anchor = lostAnswer ?? document.getElementById(garmentFieldAnchorId(fieldId));
  if (!anchor) return;
  anchor.scrollIntoView({ block: "center" });
  // Focus a missing price or a retired choice first, wherever it is among the tiles.
  const needsAttention = anchor.querySelector("[data-needs-attention]") ?? anchor;
  const controls = needsAttention.querySelectorAll<HTMLElement>("input, textarea, button, [tabindex]");
  focusUnlessCovered([...controls].find(takesFocus) ?? anchor, { preventScroll: true });
}

function takesFocus(control: HTMLElement): boolean {
  if (control.matches(":disabled, [data-disabled]")) return false;
  if (control.tabIndex >= 0) return true;
  // A radio group that was rendered just now has no radio in the tab order yet.
  const group = control.matches("[role=radio]") ? control.closest("[role=radiogroup]") : null;
  return group !== null && !group.querySelector("[role=radio][tabindex='0']");
}
