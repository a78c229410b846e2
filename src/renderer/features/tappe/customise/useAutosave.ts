import { useEffect, useEffectEvent, useRef, useState } from "react";
import { toast } from "sonner";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { saveBeforeLeaving } from "#ui/boot/last-saves.ts";
import { saveSet } from "#ui/db/tappe/set-writes.ts";
import { payloadOfSet } from "#ui/features/tappe/customise/design-payload.ts";
import { createDesignSaver, type SaveStatus } from "#ui/features/tappe/customise/design-saver.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Returns a saver that starts from the set's initial state, and follows its later ones. It saves once more when the
 * editor unmounts or becomes read-only, and when the till is closed.
 */
export function useAutosave(set: TappeSet, userId: string, readOnly = false) {
  const t = useStrings();
  const { database } = useBoot();
  const [status, setStatus] = useState<SaveStatus>({ kind: "upToDate" });
  // Another person may take over the till while the editor is open.
  const actor = useRef(userId);
  useEffect(() => {
    actor.current = userId;
  }, [userId]);
  // oxlint-disable-next-line react/refs -- it is read by a save, never by a render
  const [saver] = useState(() =>
    createDesignSaver(
      payloadOfSet(set),
      (changes, seen) => saveSet(database, actor.current, set.id, changes, { seen }),
      setStatus,
    ),
  );

  useEffect(() => saver.see(payloadOfSet(set)), [saver, set]);

  // Nothing else on the next screen tells what was not saved, so the toasts stay until they are closed.
  const saveLast = useEffectEvent(async () => {
    const { refusal, takenName } = await saver.saveLast();
    if (refusal) {
      const description = tappeWriteErrorText(t, refusal);
      toast.error(fill(t.customiseLastSaveFailed, { name: set.name }), { description, duration: Infinity });
    } else if (takenName) toast.warning(fill(t.tdNameNotSaved, { name: takenName }), { duration: Infinity });
  });
  useEffect(() => {
    if (readOnly) return undefined;
    // A design that is brought back may still hold what its last save could not store.
    saver.saveSoon();
    const leave = saveBeforeLeaving(() => saveLast());
    return () => void leave();
  }, [saver, readOnly]);
  return { saver, status };
}
