/*
 * Gives an order's preview two ways to create a blank design, both of which write to the database
 * and then call `onCreated`. The quick way takes a proposed free name, makes the design the
 * default and reports a refusal in a toast. The named way returns the refusal code to its caller,
 * and on success also switches the garment to the new design through pickDesign.
 */
import { useRef } from "react";
import { toast } from "sonner";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { TappeWriteCode } from "#ui/db/tappe/write-result.ts";
import { createBlankDesign } from "#ui/features/tappe/blank-design.ts";
import { pickDesign, uniqueDesignName } from "#ui/features/tappe/preview/design-choice.ts";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { useTappeUserId } from "#ui/features/tappe/tappe-reads.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Starts a design from inside an order. Returns `undefined` where that is not allowed. */
export function useDesignCreation(
  design: TappeOrderDesign | undefined,
  adjust: TappeAdjust | undefined,
  onCreated: () => void,
) {
  const t = useStrings();
  const { database } = useBoot();
  const userId = useTappeUserId();
  // A ref changes at once, whereas state would still read false for a second click that arrives
  // before the next render.
  const isCreatingFirst = useRef(false);
  // This return has to stay below the hooks above, because React needs the same hooks to run in
  // every render.
  if (!design?.canEditDesigns || !userId) return undefined;
  const { businessLine, activeSets, noDefaultSet } = design;
  const proposedName = () => uniqueDesignName(t.designBlankName, activeSets);
  return {
    userId,
    proposedName,
    async createFirstDesign(): Promise<void> {
      // The second click of a double click would be refused, as the name is taken by then.
      if (isCreatingFirst.current) return;
      isCreatingFirst.current = true;
      const first = { name: proposedName(), businessLine, makeDefault: true };
      // A rejected write becomes the code "FAILED", so the lines below run in either case and the
      // flag is cleared for another try.
      const refusal = await createBlankDesign(database, userId, first).then(
        (created) => (created.ok ? undefined : created.code),
        () => "FAILED" as const,
      );
      isCreatingFirst.current = false;
      if (refusal) toast.error(tappeWriteErrorText(t, refusal));
      else onCreated();
    },
    async createNamedDesign(name: string): Promise<TappeWriteCode | undefined> {
      // The new design becomes the default only if there is none yet, so an existing default keeps
      // its place.
      const created = await createBlankDesign(database, userId, { name, businessLine, makeDefault: noDefaultSet });
      if (!created.ok) return created.code;
      // Uses the stored id and name, since the garment's answer or pick must refer to the design
      // as it was created. Without `adjust` this does nothing, and the design is merely created.
      pickDesign(design, adjust, created.value);
      onCreated();
      toast.success(fill(t.designCreatedToast, { name: created.value.name }));
      return undefined;
    },
  };
}
