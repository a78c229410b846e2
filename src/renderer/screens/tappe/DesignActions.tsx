import Check from "lucide-react/icons/check";
import RotateCcw from "lucide-react/icons/rotate-ccw";
import Star from "lucide-react/icons/star";
import { useState } from "react";
import { toast } from "sonner";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { restoreSet, retireSet, setDefault } from "#ui/db/tappe/set-writes.ts";
import { useTappeUserId } from "#ui/features/tappe/tappe-reads.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { useOptionNaming } from "#ui/screens/tappe/useOptionNaming.ts";
import { fill, type Template } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function DesignBadge({ set }: { readonly set: TappeSet }) {
  const t = useStrings();
  if (!set.active) return <Badge variant="secondary">{t.tdRetiredBadge}</Badge>;
  return (
    set.isDefault && (
      <Badge variant="info">
        <Star aria-hidden />
        {t.tdDefaultBadge}
      </Badge>
    )
  );
}

interface DesignActionsProps {
  readonly set: TappeSet;
  /** The design's name for notices. In the editor it may not be saved yet. */
  readonly name: string;
  readonly offersDefault: boolean;
}

/** Make default, retire and bring back. */
export function DesignActions({ set, name, offersDefault }: DesignActionsProps) {
  const t = useStrings();
  const { database } = useBoot();
  const userId = useTappeUserId();
  const [isBusy, setBusy] = useState(false);
  const [isConfirming, setConfirming] = useState(false);
  const option = useOptionNaming(set);

  async function run(write: typeof setDefault, done: Template<"name">) {
    if (!userId) return;
    setBusy(true);
    const result = await write(database, userId, set.id);
    setBusy(false);
    if (result.ok) toast.success(fill(done, { name }));
    else toast.error(tappeWriteErrorText(t, result.code));
  }
  const retire = () => void run(retireSet, t.tdRetireDone);

  return (
    <>
      {offersDefault && (
        <Button
          variant="outline"
          size="sm"
          aria-label={`${t.tdSetDefault} ${name}`}
          disabled={isBusy}
          onClick={() => void run(setDefault, t.tdDefaultDone)}
        >
          <Check />
          {t.tdSetDefault}
        </Button>
      )}
      {set.active ? (
        <Button
          variant="ghost"
          size="sm"
          aria-label={`${t.tdRetire} ${name}`}
          disabled={isBusy}
          onClick={set.isDefault || option !== undefined ? () => setConfirming(true) : retire}
        >
          {t.tdRetire}
        </Button>
      ) : (
        <Button
          variant="outline"
          size="sm"
          aria-label={`${t.tdRestore} ${name}`}
          disabled={isBusy}
          onClick={() => void run(restoreSet, t.tdRestoreDone)}
        >
          <RotateCcw className="mirrored" />
          {t.tdRestore}
        </Button>
      )}
      {isConfirming && (
        <ConfirmDialog
          title={fill(t.tdRetireConfirmTitle, { name })}
          body={set.isDefault ? t.tdRetireConfirmBody : fill(t.tdRetireNamedBody, { option: option ?? "" })}
          cancelLabel={t.tdKeepDesign}
          action={t.tdRetire}
          variant="destructive"
          onConfirm={retire}
          onClose={() => setConfirming(false)}
        />
      )}
    </>
  );
}
