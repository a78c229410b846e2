/*
 * Shows the dialog of the station's current action and turns its outcome into notices. `model.act`
 * picks the dialog, so at most one is open; `begin` replaces the action and `end` clears it. A
 * finished cut goes straight on to a second action, which offers the garment to the next artisan
 * and carries the finished batch along, so that it can still be reported if nobody is chosen.
 */
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { BinPickerDialog } from "#ui/features/shelves/BinPickerDialog.tsx";
import { useShelfRack } from "#ui/features/shelves/useShelfRack.ts";
import { AssignDialog } from "#ui/features/workshop/assign/AssignDialog.tsx";
import { rosterGroups } from "#ui/features/workshop/roster-groups.ts";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import { FinishStepDialog } from "#ui/screens/designers/FinishStepDialog.tsx";
import { awaitsTrialAfter } from "#ui/screens/designers/row-offers.ts";
import { TakeBackDialog } from "#ui/screens/designers/TakeBackDialog.tsx";
import type { Notices, StationModel } from "#ui/screens/designers/useDesignerStation.ts";

interface StationDialogsProps {
  readonly model: StationModel;
  /** An action has been written, and its dialog is closing. */
  readonly onDone: () => void;
}

export function StationDialogs({ model, onDone }: StationDialogsProps) {
  const { act, brand, board, roster, begin, end, notify } = model;
  // Called before the early return, although shelving alone needs it, because hooks must run on
  // every render.
  const rack = useShelfRack();
  if (!act || !brand || !board) return null;
  const workflow = brand.businessLineWorkflow;

  // The way out after something was written. A plain cancel calls `end` by itself and leaves no
  // notice.
  function done(notices: Notices) {
    end();
    notify(notices);
    onDone();
  }

  switch (act.kind) {
    case "take_back":
      return (
        <TakeBackDialog row={act.row} onClose={end} onTookBack={() => done({ work: batchOf("took_back", act.row) })} />
      );
    // Offers the artisans of the board's own path, whereas a finished cut further down is offered
    // to groups made from the roster.
    case "reassign":
      return (
        <AssignDialog
          target={{ rows: [act.row], mode: "reassign" }}
          groups={[{ path: board.path, artisans: board.artisans }]}
          brand={brand}
          onClose={end}
          onGave={(work) => done({ work })}
        />
      );
    case "finish": {
      const forTrial = awaitsTrialAfter(act.row, workflow);
      // Built from the row as it was before the write, so the notice names the artisan who held
      // the garment during the step.
      const finished = batchOf("finished", act.row);
      // A garment that waits for its trial is not passed on, and one that could not be read again
      // cannot be offered. Both end here with the notice.
      const goOn = (row: GarmentWithOrder | undefined) =>
        row && !forTrial ? begin({ kind: "pass_on", row, finished }) : done({ work: finished });
      return <FinishStepDialog row={act.row} forTrial={forTrial} brand={brand} onClose={end} onFinished={goOn} />;
    }
    // The step before this was already written, so closing the dialog, or giving nothing, still
    // reports it as finished.
    case "pass_on":
      return (
        <AssignDialog
          target={{ rows: [act.row], mode: "assign" }}
          groups={rosterGroups(roster)}
          brand={brand}
          onClose={() => done({ work: act.finished })}
          onGave={(gave) => done({ work: gave.rows.length > 0 ? gave : act.finished })}
        />
      );
    case "shelve":
      // The action stays set meanwhile, so the dialog appears as soon as the rack is there.
      if (!rack) return null;
      return (
        <BinPickerDialog
          target={{ rows: act.rows, mode: "shelve" }}
          rack={rack}
          brand={brand}
          onClose={end}
          onProgress={(shelving) => notify({ shelving })}
          onDone={(shelving) => done({ shelving })}
        />
      );
  }
}

const batchOf = (kind: WorkBatch["kind"], row: GarmentWithOrder): WorkBatch => ({
  kind,
  artisanName: row.garment.designerName ?? "",
  rows: [row],
  skipped: 0,
});
