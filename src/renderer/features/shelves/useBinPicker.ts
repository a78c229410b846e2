import { useState } from "react";
import { defer } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { type BinCell, type BinPlacement, planBinAllocation, type ShelfRack } from "#shared/business/workshop/rack.ts";
import { shelvingActFor } from "#shared/business/workshop/shelving.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import { siblingBinIds } from "#ui/db/shelves/rack.ts";
import { moveGarment, shelveGarment } from "#ui/db/shelves/shelving.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { completeAndShelveGarment, previewDesignerCompletion } from "#ui/db/workshop/finish-step.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface BinPickerTarget {
  /** Garments of one order, in the order in which they are written. */
  readonly rows: readonly GarmentWithOrder[];
  readonly mode: "shelve" | "move";
}

interface ShelvedEntry {
  readonly row: GarmentWithOrder;
  readonly previousStatus: OrderDetailStatus;
  readonly previousShelfId: string | undefined;
  /** The bin that it was put into. */
  readonly shelfId: string;
  readonly binLabel: string;
  readonly undoable: boolean;
}

/** "complete" also finishes the work of the artisan who has the garment. */
type Act = BinPickerTarget["mode"] | "complete";

export interface ShelvingBatch {
  readonly mode: Act;
  readonly entries: readonly ShelvedEntry[];
}

export interface BinPickerInputs {
  readonly target: BinPickerTarget;
  readonly rack: ShelfRack;
  /** Every garment is written. The caller closes the dialog. */
  readonly onDone: (batch: ShelvingBatch) => void;
  /** The run stopped after some garments were written. */
  readonly onProgress?: (batch: ShelvingBatch) => void;
  /** Replaces the plain shelving. Resolves to the sentence of a refusal, if there is one. */
  readonly shelveWith?: (garmentId: string, shelfId: string) => Promise<string | undefined>;
}

interface Placement {
  readonly row: GarmentWithOrder;
  readonly garmentId: string;
  readonly suggestion: BinPlacement | undefined;
  readonly isOverridden: boolean;
  readonly shelfId: string | undefined;
  /** Live. `undefined` also when the bin was retired since it was chosen. */
  readonly cell: BinCell | undefined;
  readonly isWritten: boolean;
}

export type BinPickerModel = ReturnType<typeof useBinPicker>;

export function useBinPicker({ target, rack, onDone, onProgress, shelveWith }: BinPickerInputs) {
  const t = useStrings();
  const { database } = useBoot();
  const context = useActing();
  const workflow = useBrand()?.businessLineWorkflow;
  const write = useWrite("orders");
  const { rows } = target;
  const actOn = (row: GarmentWithOrder): Act => (target.mode === "move" ? "move" : shelvingActFor(row, workflow));
  const finishing = rows.filter((row) => actOn(row) === "complete");
  const mode: Act = finishing.length > 0 ? "complete" : target.mode;
  const garmentIds = rows.map(({ garment }) => garment.id);
  // A garment that is to be moved must not be offered the bin that it is in.
  const leftBinId = mode === "move" ? rows[0]?.garment.shelfId : undefined;
  const otherBins = rack.bins.filter(({ shelf }) => shelf.id !== leftBinId);
  const plan = usePlan(otherBins, rows[0]?.order.id, garmentIds);
  const previews = useFreshStream(
    previews$,
    finishing.map(({ garment }) => garment.id),
  );
  const [choices, setChoices] = useState<Readonly<Record<string, string>>>({});
  const [wantedId, setWantedId] = useState<string>();
  const [entries, setEntries] = useState<readonly ShelvedEntry[]>([]);
  const [refusal, setRefusal] = useState<string>();

  const placements = rows.map((row): Placement => {
    const garmentId = row.garment.id;
    const suggestion = plan?.find((planned) => planned.garmentId === garmentId);
    const shelfId = choices[garmentId] ?? suggestion?.cell.shelf.id;
    const cell = rack.bins.find(({ shelf }) => shelf.id === shelfId);
    const isWritten = entries.some((entry) => entry.row.garment.id === garmentId);
    return { row, garmentId, suggestion, isOverridden: garmentId in choices, shelfId, cell, isWritten };
  });
  const unwritten = placements.filter(({ isWritten }) => !isWritten);
  const active = unwritten.find(({ garmentId }) => garmentId === wantedId) ?? unwritten[0];
  const isUnpriced = [...(previews?.values() ?? [])].some(({ unpriced }) => unpriced);
  // The user must see the pay before it is recorded.
  const isReady =
    previews !== undefined && !isUnpriced && rack.bins.length > 0 && placements.every(({ shelfId }) => shelfId);

  /** Resolves to the sentence of a refusal, if there is one. */
  async function place(
    act: Act,
    { garment }: GarmentWithOrder,
    shelfId: string,
    context: Acting,
  ): Promise<string | undefined> {
    const { id } = garment;
    if (act === "complete") return complete(id, shelfId, context);
    if (shelveWith) return shelveWith(id, shelfId);
    if (act === "move") await moveGarment(database, id, shelfId, context, { seen: garment });
    else await shelveGarment(database, id, shelfId, context, { seen: garment });
    return undefined;
  }

  async function complete(garmentId: string, shelfId: string, context: Acting): Promise<string | undefined> {
    const outcome = await completeAndShelveGarment(database, garmentId, shelfId, context, {
      seen: previews?.get(garmentId),
    });
    if (outcome.kind === "completed") return undefined;
    if (outcome.kind !== "needs_attention") return t.shelvesCompleteRolledBack;
    log.error("orders", "complete-and-shelve needs attention", { executionId: outcome.executionId });
    return t.shelvesCompleteNeedsAttention;
  }

  async function placeAll(context: Acting): Promise<void> {
    const written = [...entries];
    setRefusal(undefined);
    try {
      for (const { row, shelfId = "", cell } of unwritten) {
        const act = actOn(row);
        const refused = await place(act, row, shelfId, context);
        if (refused) {
          setRefusal(refused);
          break;
        }
        // An artisan's pay and a recorded trial stand.
        const undoable = act !== "complete" && !shelveWith;
        const { status: previousStatus, shelfId: previousShelfId } = row.garment;
        written.push({ row, previousStatus, previousShelfId, shelfId, binLabel: cell?.label ?? "", undoable });
        setEntries([...written]);
      }
    } finally {
      if (written.length === rows.length) onDone({ mode, entries: written });
      else if (written.length > 0) onProgress?.({ mode, entries: written });
    }
  }

  return {
    mode,
    placements,
    active,
    previews,
    isUnpriced,
    overfilled: overfilledLabels(unwritten),
    isSaving: write.isBusy,
    error: refusal ?? write.error,
    canConfirm: context !== undefined && isReady && !write.isBusy,
    activate: setWantedId,
    choose(shelfId: string) {
      if (active) setChoices({ ...choices, [active.garmentId]: shelfId });
    },
    confirm() {
      if (context && isReady) void write.run("could not shelve the garment", () => placeAll(context));
    },
  };
}

/** Made once, so that the suggestions do not jump while the rack changes. */
function usePlan(bins: readonly BinCell[], orderId: string | undefined, garmentIds: readonly string[]) {
  const siblings = useStream(siblingBinIds$, orderId && { orderId, garmentIds });
  const [plan, setPlan] = useState<readonly BinPlacement[]>();
  if (!plan && siblings && bins.length > 0) setPlan(planBinAllocation(bins, garmentIds, siblings));
  return plan;
}

const siblingBinIds$ = (database: TillDatabase, of: { orderId: string; garmentIds: readonly string[] }) =>
  defer(() => siblingBinIds(database, of.orderId, of.garmentIds));

const previews$ = (database: TillDatabase, garmentIds: readonly string[]) =>
  defer(async () => {
    const found = await Promise.all(garmentIds.map((id) => previewDesignerCompletion(database, id)));
    return new Map(garmentIds.flatMap((id, at) => (found[at] ? [[id, found[at]] as const] : [])));
  });

/** A garment that stays in its own bin is counted there already. */
function overfilledLabels(placements: readonly Placement[]): string[] {
  const arriving = placements.flatMap(({ row, cell }) => (cell && cell.shelf.id !== row.garment.shelfId ? cell : []));
  return [...groupBy(arriving, (cell) => cell)].flatMap(([{ occupancy, capacity, label }, { length }]) =>
    occupancy + length > capacity ? label : [],
  );
}
