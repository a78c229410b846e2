import X from "lucide-react/icons/x";
import { type FormEvent, useId, useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { MAX_TAG_LENGTH } from "#shared/constants/messaging.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Label } from "#ui/components/Label.tsx";
import { useAskBeforeLeaving } from "#ui/components/useAskBeforeLeaving.ts";
import type { ConsentEntry } from "#ui/db/customers/consent.ts";
import { type CrmPanelModel, useCrmPanel } from "#ui/screens/customers/useCrmPanel.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

/** The customer's tags and marketing consent. */
export const CustomerCrmPanel = ({ customer, mayEdit }: { readonly customer: Customer; readonly mayEdit: boolean }) => (
  <CustomerCrmPanelView name={customer.name} mayEdit={mayEdit} {...useCrmPanel(customer)} />
);

type Props = CrmPanelModel & { readonly name: string; readonly mayEdit: boolean };

function CustomerCrmPanelView(props: Props) {
  const [isAsking, setAsking] = useState(false);
  return (
    <section className="grid gap-group rounded-card border bg-card p-group">
      <ErrorRegion error={isAsking ? undefined : props.error} />
      <div className="grid gap-screen lg:grid-cols-2">
        <Tags {...props} />
        <Consent
          {...props}
          onAsk={() => {
            props.forgetError();
            setAsking(true);
          }}
        />
      </div>
      {isAsking && <AgreementDialog {...props} onClose={() => setAsking(false)} />}
    </section>
  );
}

function Tags({ tags, setTags, mayEdit, isBusy }: Props) {
  const t = useStrings();
  return (
    <div className="grid grid-cols-1 content-start gap-near">
      <h2 className="font-title">{t.crmTagsTitle}</h2>
      {tags.length === 0 && <p className="text-muted-foreground">{t.crmTagsNone}</p>}
      <ul className="flex flex-wrap gap-near empty:hidden">
        {tags.map((tag) => (
          <li key={tag}>
            <Badge variant="secondary">
              <bdi>{tag}</bdi>
              {mayEdit && (
                <button
                  type="button"
                  disabled={isBusy}
                  aria-label={fill(t.crmTagRemove, { tag })}
                  onClick={() => void setTags(tags.filter((other) => other !== tag))}
                  className="relative -me-1 rounded-chip p-0.5 after:absolute after:-inset-2 hover:bg-accent"
                >
                  <X className="size-3.25" />
                </button>
              )}
            </Badge>
          </li>
        ))}
      </ul>
      {mayEdit && <NewTag isBusy={isBusy} onAdd={(tag) => setTags([...tags, tag])} />}
    </div>
  );
}

function NewTag({ isBusy, onAdd }: { readonly isBusy: boolean; readonly onAdd: (tag: string) => Promise<boolean> }) {
  const t = useStrings();
  const id = useId();
  const [tag, setTag] = useState("");
  const question = useAskBeforeLeaving(tag.trim() !== "" && !isBusy);
  async function add(event: FormEvent) {
    event.preventDefault();
    if (tag.trim() !== "" && (await onAdd(tag))) setTag("");
  }
  return (
    <form className="grid grid-cols-1 justify-items-start gap-tight" onSubmit={(event) => void add(event)}>
      <Label htmlFor={id} className="text-xs text-muted-foreground">
        {t.crmTagInputLabel}
      </Label>
      <div className="flex max-w-full gap-near">
        <Input
          id={id}
          value={tag}
          onValueChange={setTag}
          maxLength={MAX_TAG_LENGTH}
          disabled={isBusy}
          autoComplete="off"
          aria-describedby={`${id}-hint`}
          className="w-56"
        />
        <Button type="submit" variant="outline" size="sm" disabled={isBusy || tag.trim() === ""}>
          {isBusy ? t.crmTagsSaving : t.crmTagAdd}
        </Button>
      </div>
      <p id={`${id}-hint`} className="text-xs text-muted-foreground">
        {fill(t.crmTagInputHint, { max: MAX_TAG_LENGTH })}
      </p>
      {question}
    </form>
  );
}

function Consent({
  consent,
  isAboutEmails,
  mayEdit,
  isBusy,
  isRecorded,
  setConsent,
  onAsk,
}: Props & { readonly onAsk: () => void }) {
  const t = useStrings();
  const state = consent?.state;
  return (
    <div className="grid content-start justify-items-start gap-near">
      <h2 className="font-title">{t[consentTexts(isAboutEmails).title]}</h2>
      <p>{t[sentenceFor(consent, isAboutEmails)]}</p>
      {isAboutEmails && state !== "withdrawn" && (
        <p className="text-xs text-muted-foreground">{t.crmConsentEmailNote}</p>
      )}
      {mayEdit && state === "withdrawn" && <p className="text-xs text-muted-foreground">{t.crmConsentStoppedNote}</p>}
      {mayEdit && (
        <Button
          variant="outline"
          size="sm"
          disabled={isBusy}
          onClick={state === "granted" ? () => void setConsent("withdrawn") : onAsk}
        >
          {state === "granted" ? t.crmConsentStop : state ? t.crmConsentAgreeAgain : t.crmConsentAgree}
        </Button>
      )}
      <p role="status" className="text-success empty:hidden">
        {isRecorded && t.crmConsentRecorded}
      </p>
    </div>
  );
}

/** The panel's texts must match what the customer was asked at registration, which depends on the country. */
const CONSENT_TEXTS = {
  offers: {
    title: "crmConsentTitle",
    granted: "crmConsentStateYes",
    withdrawn: "crmConsentStateStopped",
    confirm: "crmConsentConfirmBody",
    confirmAgain: "crmConsentAgainBody",
  },
  emails: {
    title: "crmConsentEmailTitle",
    granted: "crmConsentEmailStateYes",
    withdrawn: "crmConsentEmailStateStopped",
    confirm: "crmConsentEmailConfirmBody",
    confirmAgain: "crmConsentEmailAgainBody",
  },
} as const satisfies Record<string, Record<string, StringKey>>;

const consentTexts = (isAboutEmails: boolean) => CONSENT_TEXTS[isAboutEmails ? "emails" : "offers"];

function sentenceFor(consent: ConsentEntry | undefined, isAboutEmails: boolean): StringKey {
  if (!consent) return "crmConsentStateNo";
  if (consent.state === "withdrawn" && consent.source === "stop_reply") return "crmConsentStoppedByCustomer";
  return consentTexts(isAboutEmails)[consent.state];
}

function AgreementDialog(props: Props & { readonly onClose: () => void }) {
  const { name, consent, isAboutEmails, isBusy, error, setConsent, onClose } = props;
  const t = useStrings();
  // Captured on open, so that the text does not change while the dialog fades out after saving.
  const [wasAskedBefore] = useState(consent !== undefined);
  const texts = consentTexts(isAboutEmails);
  return (
    <ConfirmDialog
      title={fill(wasAskedBefore ? t.crmConsentAgainTitle : t.crmConsentConfirmTitle, { name })}
      body={fill(t[wasAskedBefore ? texts.confirmAgain : texts.confirm], { name })}
      action={t.crmConsentConfirmAction}
      cancelLabel={t.crmConsentKeep}
      isBusy={isBusy}
      error={error}
      onConfirm={() => setConsent("granted")}
      onClose={onClose}
    />
  );
}
