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
  if (!design?.canEditDesigns || !userId) return undefined;
  const { businessLine, activeSets, noDefaultSet } = design;
  const proposedName = () => uniqueDesignName(t.designBlankName, activeSets);
  return {
    userId,
    proposedName,
    async createFirstDesign(): Promise<void> {
      const created = await createBlankDesign(database, userId, {
        name: proposedName(),
        businessLine,
        makeDefault: true,
      });
      if (created.ok) onCreated();
      else toast.error(tappeWriteErrorText(t, created.code));
    },
    async createNamedDesign(name: string): Promise<TappeWriteCode | undefined> {
      const created = await createBlankDesign(database, userId, { name, businessLine, makeDefault: noDefaultSet });
      if (!created.ok) return created.code;
      pickDesign(design, adjust, created.value);
      onCreated();
      toast.success(fill(t.designCreatedToast, { name: created.value.name }));
      return undefined;
    },
  };
}
