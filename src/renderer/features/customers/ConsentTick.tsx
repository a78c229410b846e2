import { useId } from "react";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** The consent checkbox of the registration form. Clicking its text toggles it too. */
export function ConsentTick({
  checked,
  onChange,
  disabled = false,
  forEmail = false,
}: {
  readonly checked: boolean;
  readonly onChange: (isGiven: boolean) => void;
  readonly disabled?: boolean;
  /** Asks about e-mails instead of WhatsApp offers. */
  readonly forEmail?: boolean;
}) {
  const t = useStrings();
  const id = useId();
  return (
    <label htmlFor={id} className="flex items-start gap-field rounded-card border bg-card p-group">
      <Checkbox id={id} checked={checked} disabled={disabled} onCheckedChange={onChange} className="mt-tight" />
      <span className="grid">
        <span className="font-label">{forEmail ? t.crmAskEmails : t.crmAskOffers}</span>
        <span className="text-xs text-muted-foreground">{forEmail ? t.crmAskEmailsHint : t.crmAskOffersHint}</span>
      </span>
    </label>
  );
}
