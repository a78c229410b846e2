import { useState } from "react";
import { recordOfGarment } from "#shared/business/orders/amendments.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { needsCutting } from "#shared/business/workshop/assignment.ts";
import { requiresCuttingStep } from "#shared/business/workshop/business-line-workflow.ts";
import { waitsForTrialChanges } from "#shared/business/workshop/trials.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useMeasurementStyle } from "#ui/components/country.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import type { Acting } from "#ui/db/acting.ts";
import { amendGarment, type AmendOutcome } from "#ui/db/orders/amend-garment.ts";
import { tillDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { markReadyForDesign } from "#ui/db/workshop/pool.ts";
import { findGarment } from "#ui/db/workshop/read-garment.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { blockingIssuesOf, issueText } from "#ui/features/garment-form/issues.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { offersRecut } from "#ui/screens/garments/garment-offers.ts";
import { measurementsOf, mergedEntries, sizesText, sizingGroupsOf } from "#ui/screens/garments/sizing-form.ts";
import { useChangesDrawing } from "#ui/screens/garments/useChangesDrawing.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface SizingDialogProps {
  readonly target: GarmentWithOrder;
  /** Without them nobody would take the garment from the pool. */
  readonly hasDigitalDesigners: boolean;
  readonly onClose: () => void;
  /** The garment went to the pool. The caller closes the dialog. */
  readonly onReleased: () => void;
  /** With `newSizes` it is to be cut again. Absent when the user may not give out work. The caller closes the dialog. */
  readonly onGive: ((garment: OrderDetail, newSizes?: string) => void) | undefined;
}

/** Where the garment goes once its measurements are saved. */
export type Destination = "pool" | "artisan" | "nowhere";

/** A cut garment can be given to a cutter again instead. */
type Step = Destination | "recut";

export type SizingModel = ReturnType<typeof useSizing>;

export function useSizing(props: SizingDialogProps) {
  const { target, hasDigitalDesigners, onClose, onReleased, onGive } = props;
  const { garment, order } = target;
  const t = useStrings();
  const style = useMeasurementStyle();
  const { database } = useBoot();
  const context = useActing();
  const workflow = useBrand()?.businessLineWorkflow;
  const chain = useAttributeChain(order.businessLine);
  const write = useWrite("orders");
  const refusals = useMoneyRefusals();
  // The garment as this dialog last saw it, so that a change from another till is refused and its own save is not.
  const [seen, setSeen] = useState(garment);
  const record = recordOfGarment(seen);
  const stored = measurementsOf(record.entries);
  const [values, setValues] = useState(stored);
  const [stop, setStop] = useState<AmendOutcome>();
  const [tried, setTried] = useState(stored);

  const groups = chain && sizingGroupsOf(chain);
  const fields = groups?.flatMap((group) => group.fields) ?? [];
  const changed = fields.filter(({ id }) => values[id] !== stored[id]);
  const changesDrawing = useChangesDrawing(
    garment,
    order.businessLine,
    changed.map(({ id }) => id),
  );
  const isRoutable = garment.status === "pending";
  const startsWithCutting = requiresCuttingStep(workflow, order.businessLine);

  /** Returns the garment as it then stands, or `undefined` when nothing could be written. */
  async function saveMeasurements(context: Acting, chain: AttributeChain): Promise<OrderDetail | undefined> {
    if (changed.length === 0) return seen;
    const entries = mergedEntries(record.entries, changed, values);
    const outcome = await amendGarment(
      database,
      garment.id,
      { ...record, entries, intent: "sizing" },
      {
        ...context,
        chain,
        businessLineWorkflow: workflow,
        captureDesign: tillDesignCapturer(database, order.brandId, chain),
      },
      { seen: record },
    );
    if (outcome.kind !== "saved") {
      setStop(outcome);
      return undefined;
    }
    const written = (await findGarment(database, garment.id)) ?? seen;
    setSeen(written);
    return written;
  }

  function save(destination: Step): void {
    if (!context || !chain) return;
    void write.run("the sizing dialog could not save", async () => {
      setStop(undefined);
      setTried(values);
      const saved = await saveMeasurements(context, chain);
      if (!saved) return;
      if (destination === "pool") {
        await markReadyForDesign(database, garment.id, context);
        onReleased();
      } else if (destination === "nowhere") onClose();
      else onGive?.(saved, destination === "recut" ? sizesText(saved, changed, style) : undefined);
    });
  }

  const destinations: Destination[] = [];
  const entersPool = hasDigitalDesigners && !startsWithCutting && !waitsForTrialChanges(garment);
  if (isRoutable && entersPool) destinations.push("pool");
  if (isRoutable && onGive) destinations.push("artisan");
  const takesMeasurements = groups?.length !== 0;
  if (destinations.length === 0 && takesMeasurements) destinations.push("nowhere");

  const issues = stop?.kind === "blocked" ? blockingIssuesOf(stop.issues) : [];

  return {
    groups,
    takesMeasurements,
    refusals,
    values,
    setValue: (fieldId: string, value: number | undefined) =>
      setValues((current) => ({ ...current, [fieldId]: value })),
    /** A stored measurement keeps the unit it was taken in, until another number is typed. */
    unitOf({ id, unit }: AttributeField): string | undefined {
      const taken = record.entries.find(({ fieldId }) => fieldId === id);
      return taken?.numberValue !== undefined && taken.numberValue === values[id] ? taken.unit : unit;
    },
    hasTyped: changed.length > 0 || refusals.anyRefused,
    changesDrawing,
    /** The cloth no longer fits what was typed. */
    isCutOtherwise: changed.length > 0 && Boolean(garment.cutAt),
    canRecut: onGive !== undefined && offersRecut(garment),
    warnsOfBlanks: isRoutable && fields.some(({ id }) => values[id] === undefined),
    goesToCutter: needsCutting(garment, workflow, order.businessLine),
    /** The last is the main one. None where there is nothing to save and nobody to give it to. */
    destinations,
    canSave: context !== undefined && chain !== undefined && !write.isBusy && !refusals.anyRefused,
    isSaving: write.isBusy,
    error: stop?.kind === "blocked" ? t.garmentSizingBlocked : write.error,
    /** Shown under a box until it is typed in again. */
    errorOf(fieldId: string): string | undefined {
      const issue = issues.find((one) => one.fieldId === fieldId);
      return issue && values[fieldId] === tried[fieldId] ? issueText(issue, t, style) : undefined;
    },
    dropped: stop?.kind === "would_drop" ? stop.dropped : undefined,
    save,
  };
}
