import Check from "lucide-react/icons/check";
import CircleDashed from "lucide-react/icons/circle-dashed";
import Eye from "lucide-react/icons/eye";
import EyeOff from "lucide-react/icons/eye-off";
import { type SubmitEvent, useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { DangerAlert } from "#ui/screens/backup/DangerAlert.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const MINIMUM = 15;

interface PassphraseDialogProps {
  readonly title: string;
  /** Never rejects: the screen shows a refusal. */
  readonly onSave: (passphrase: string) => Promise<void>;
  readonly onClose: () => void;
}

/** Open for as long as it is rendered, so nothing that was typed outlives it. */
export function PassphraseDialog({ title, onSave, onClose }: PassphraseDialogProps) {
  const t = useStrings();
  const [passphrase, setPassphrase] = useState("");
  const [repetition, setRepetition] = useState("");
  const [isAcknowledged, setAcknowledged] = useState(false);
  const [isRevealed, setRevealed] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const isLongEnough = passphrase.length >= MINIMUM;
  const isMatching = passphrase !== "" && repetition === passphrase;
  const box = { type: isRevealed ? "text" : "password", dir: "ltr", autoComplete: "new-password", spellCheck: false };

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    setRevealed(false);
    setSaving(true);
    await onSave(passphrase);
    onClose();
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-128" render={<form onSubmit={(event) => void save(event)} />}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{t.passphraseIntro}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid gap-field">
          <DangerAlert>{t.passphraseWarning}</DangerAlert>
          <div className="grid grid-cols-[1fr_auto] items-end gap-x-near gap-y-field">
            <Field label={t.passphraseNew} required>
              <Input {...box} autoFocus value={passphrase} onValueChange={setPassphrase} />
            </Field>
            <Button
              variant="outline"
              size="icon-sm"
              aria-label={t.passphraseShow}
              aria-pressed={isRevealed}
              onClick={() => setRevealed(!isRevealed)}
            >
              {isRevealed ? <EyeOff /> : <Eye />}
            </Button>
            <Field label={t.passphraseRepeat} required>
              <Input {...box} value={repetition} onValueChange={setRepetition} />
            </Field>
          </div>
          <ul aria-live="polite" className="grid gap-tight">
            <Rule label={t.passphraseRuleLength} isMet={isLongEnough} />
            <Rule label={t.passphraseRuleMatch} isMet={isMatching} />
            <Rule label={t.passphraseRuleAcknowledged} isMet={isAcknowledged} />
          </ul>
          <label className="flex items-center gap-near">
            <Checkbox checked={isAcknowledged} onCheckedChange={setAcknowledged} />
            {t.passphraseAcknowledge}
          </label>
        </DialogScrollBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            {t.passphraseCancel}
          </Button>
          <Button type="submit" disabled={!isLongEnough || !isMatching || !isAcknowledged || isSaving}>
            {t.passphraseSave}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

function Rule({ label, isMet }: { readonly label: string; readonly isMet: boolean }) {
  const t = useStrings();
  return (
    <li aria-atomic className={cn("flex items-center gap-near", !isMet && "text-muted-foreground")}>
      {isMet ? (
        <Check className="size-4 rounded-full bg-success stroke-3 p-0.5 text-card" />
      ) : (
        <CircleDashed className="size-4" />
      )}
      {label}
      <span className="sr-only">{isMet ? t.passphraseRuleMet : t.passphraseRuleUnmet}</span>
    </li>
  );
}
