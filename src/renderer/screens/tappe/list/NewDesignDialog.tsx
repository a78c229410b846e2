/*
 * Asks for a name and creates a blank design with it. `DesignNameDialog` holds the name and calls
 * `create`, and the choice of the default is kept here. When no design is active, a sentence takes
 * the place of the switch, since there is nothing to choose.
 */
import { useState } from "react";
import { toast } from "sonner";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Label } from "#ui/components/Label.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import { createBlankDesign } from "#ui/features/tappe/blank-design.ts";
import { DesignNameDialog } from "#ui/features/tappe/preview/DesignNameDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface NewDesignDialogProps {
  readonly userId: string;
  /** No design is active, so this one becomes the default. */
  readonly isFirst: boolean;
  readonly onClose: () => void;
}

export function NewDesignDialog({ userId, isFirst, onClose }: NewDesignDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const [wantsDefault, setWantsDefault] = useState(false);

  // The result is the answer to the dialog: the code of a refusal, or undefined when the design
  // was created.
  async function create(name: string) {
    // `isFirst` outweighs the switch: true with an untouched switch still gives true.
    const makeDefault = isFirst || wantsDefault;
    const created = await createBlankDesign(database, userId, { name, businessLine: "tappe", makeDefault });
    if (!created.ok) return created.code;
    toast.success(t.tdCreatedPending);
    return undefined;
  }

  return (
    <DesignNameDialog
      title={t.tdNewTitle}
      help={t.tdNewHelp}
      labels={{ name: t.tdNameLabel, cancel: t.tdCancel, create: t.tdCreate, creating: t.tdCreating }}
      initialName=""
      onConfirm={create}
      onClose={onClose}
    >
      {isFirst ? (
        <p className="text-muted-foreground">{t.tdMakeDefaultFirst}</p>
      ) : (
        <Label className="flex items-center gap-near">
          <Switch checked={wantsDefault} onCheckedChange={setWantsDefault} />
          {t.tdMakeDefault}
        </Label>
      )}
    </DesignNameDialog>
  );
}
