/*
 * Puts the garments page together: header buttons, notices, filter bar, results and whichever
 * dialog is open. One `model` carries the search, filters and rows, and one `actions` object
 * carries the open dialog and what was done with the garments; the children share both. An action
 * sets `dialog`, its `kind` picks the dialog rendered here, and a finished dialog reports back to
 * `actions` and then readies the search box for the next scan.
 */
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { AssignDialog } from "#ui/features/workshop/assign/AssignDialog.tsx";
import { rosterGroups } from "#ui/features/workshop/roster-groups.ts";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { GarmentFilterBar } from "#ui/screens/garments/GarmentFilterBar.tsx";
import { GarmentNotices } from "#ui/screens/garments/GarmentNotices.tsx";
import { GarmentResults, SelectionButtons } from "#ui/screens/garments/GarmentResults.tsx";
import { SizingDialog } from "#ui/screens/garments/SizingDialog.tsx";
import { useGarmentActions } from "#ui/screens/garments/useGarmentActions.ts";
import { useGarmentsScreen } from "#ui/screens/garments/useGarmentsScreen.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function GarmentsScreen() {
  const t = useStrings();
  const model = useGarmentsScreen();
  const actions = useGarmentActions();
  // Without this right the selection buttons are not rendered, and the sizing dialog gets no
  // `onGive`.
  const mayAssign = useSession().can("work.assign");
  // The key handler covers the whole body, so a scan that starts on a focused row or filter still
  // reaches the search box.
  const { boxProps, results, onKeyDown, readyForNextScan } = useScanBox(model.search);
  // While `roster` is undefined, `roster?.digital.length !== 0` is true: only a loaded, empty list
  // tells the sizing dialog that there are no digital designers.
  const { brand, roster, list } = model;
  const { dialog } = actions;

  return (
    <Screen>
      <ScreenHeader title={t.garmentsTitle}>
        {mayAssign && <SelectionButtons model={model} actions={actions} />}
      </ScreenHeader>
      <GarmentNotices actions={actions} />
      <ScreenBody className="grid grid-cols-1 content-start gap-near" onKeyDown={onKeyDown}>
        <GarmentFilterBar model={model} boxProps={boxProps} />
        <div ref={results} aria-live="polite" aria-busy={!list} className="grid grid-cols-1 gap-near">
          <GarmentResults model={model} actions={actions} />
        </div>
      </ScreenBody>
      {dialog?.kind === "sizing" && (
        <SizingDialog
          key={dialog.row.garment.id}
          target={dialog.row}
          hasDigitalDesigners={roster?.digital.length !== 0}
          onClose={actions.close}
          onReleased={() => {
            actions.onSent(dialog.row);
            readyForNextScan();
          }}
          onGive={
            mayAssign
              ? (garment, newSizes) =>
                  actions.ofRows.give([{ garment, order: dialog.row.order }], newSizes !== undefined, newSizes)
              : undefined
          }
        />
      )}
      {dialog?.kind === "assign" && brand && (
        <AssignDialog
          target={{ ...dialog, mode: "assign" }}
          groups={rosterGroups(roster)}
          brand={brand}
          onClose={actions.close}
          onGave={(batch) => {
            actions.onGave(batch);
            readyForNextScan();
          }}
        />
      )}
    </Screen>
  );
}
