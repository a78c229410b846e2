import { useEffect, useEffectEvent, useState } from "react";
import { flushSync } from "react-dom";
import { CLOTH_GROUP_ID, focusField } from "#ui/features/garment-form/field-anchors.ts";
import type { GarmentFormProps } from "#ui/features/garment-form/form-props.ts";
import type { RowState } from "#ui/features/garment-form/GroupRow.tsx";

export interface Rows {
  readonly stateOf: (rowKey: string) => RowState;
  readonly allOpen: boolean;
  readonly allClosed: boolean;
  readonly expandAll: () => void;
  readonly collapseAll: () => void;
  /** Opens the field's row and focuses the field. */
  readonly goTo: (fieldId: string) => void;
}

/** Which rows of the form are closed. */
export function useRows(rowKeys: readonly string[], form: GarmentFormProps): Rows {
  const { chain, cloth, pendingFocusFieldId, onFieldFocused } = form;
  const [collapsed, setCollapsed] = useState<readonly string[]>([]);
  const rowKeyOf = (fieldId: string) => chain.fields.find(({ id }) => id === fieldId)?.groupId ?? fieldId;
  const open = (rowKey: string) => setCollapsed(collapsed.filter((key) => key !== rowKey));
  const mayClose = (rowKey: string) => rowKey !== CLOTH_GROUP_ID || !cloth?.holdOpen?.();

  if (pendingFocusFieldId && collapsed.includes(rowKeyOf(pendingFocusFieldId))) open(rowKeyOf(pendingFocusFieldId));
  const focusForHost = useEffectEvent((fieldId: string) => {
    focusField(fieldId);
    onFieldFocused?.();
  });
  useEffect(() => {
    if (pendingFocusFieldId) focusForHost(pendingFocusFieldId);
  }, [pendingFocusFieldId]);

  return {
    stateOf: (rowKey) => ({
      open: !collapsed.includes(rowKey),
      onToggle() {
        if (collapsed.includes(rowKey)) open(rowKey);
        else if (mayClose(rowKey)) setCollapsed([...collapsed, rowKey]);
      },
    }),
    allOpen: !rowKeys.some((key) => collapsed.includes(key)),
    allClosed: rowKeys.every((key) => collapsed.includes(key)),
    expandAll: () => setCollapsed([]),
    collapseAll: () => setCollapsed(rowKeys.filter(mayClose)),
    goTo(fieldId) {
      flushSync(() => open(rowKeyOf(fieldId)));
      focusField(fieldId);
    },
  };
}
