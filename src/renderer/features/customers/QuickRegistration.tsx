import X from "lucide-react/icons/x";
import { type FormEvent, type KeyboardEvent, useState } from "react";
import { flushSync } from "react-dom";
import { log } from "#bridge/page/client.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { useDiscardQuestion } from "#ui/components/ConfirmDialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { createTypingWatch } from "#ui/components/typed-work.ts";
import { createCustomer } from "#ui/db/customers/create-customer.ts";
import { findCustomerByPhone } from "#ui/db/customers/phones.ts";
import { ConsentTick } from "#ui/features/customers/ConsentTick.tsx";
import {
  type CustomerField,
  EMPTY_CUSTOMER_FORM,
  formForSearch,
  type Problems,
  problemsOf,
} from "#ui/features/customers/customer-form.ts";
import { PhoneHolderWarning } from "#ui/features/customers/PhoneHolderWarning.tsx";
import { useCrmOn } from "#ui/features/customers/useCrmOn.ts";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useActor } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface QuickRegistrationProps {
  /** The search term that found nobody. It becomes the phone or the name. */
  readonly searched: string;
  readonly storeId: string;
  readonly showEmail: boolean;
  /** The new customer, or the one who has that phone number already. */
  readonly onPick: (customer: Customer) => void;
  readonly onClose: () => void;
}

/** The short form of the customer picker. */
export function QuickRegistration({ searched, storeId, showEmail, onPick, onClose }: QuickRegistrationProps) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const getActor = useActor();
  const asksConsent = useCrmOn();
  const { isBusy, error, run } = useWrite("customers");
  const [started] = useState(() => formForSearch(foldDigitsToAscii(searched)));
  const startsWithName = started.name !== "";
  const [name, setName] = useState(started.name);
  const [phone, setPhone] = useState(started.phone);
  const [email, setEmail] = useState("");
  const [isConsentGiven, giveConsent] = useState(false);
  const [refusedField, setRefusedField] = useState<string>();
  /** The customer whose phone number it was: the search does not find an archived one. */
  const [phoneHolder, setPhoneHolder] = useState<Customer>();
  const refusedBox = useFocusOnFailure(error);
  const [problems, setProblems] = useState<Problems>({});
  const [typing] = useState(createTypingWatch);
  const { leave, question } = useDiscardQuestion("form", typing.hasTyped);
  const markIfRefused = (field: CustomerField) => ({
    ...(field === refusedField && { ref: refusedBox }),
    "aria-invalid": field === refusedField || problems[field] !== undefined,
  });
  const errorOf = (field: CustomerField) => problems[field] && t[problems[field]];
  const isComplete = name.trim() !== "" && phone.trim() !== "";

  function save(event: FormEvent<HTMLFormElement>) {
    event.preventDefault();
    if (!isComplete) return;
    const entered = { phone: { from: "", text: phone }, ...(showEmail && { email: { from: "", text: email } }) };
    const found = problemsOf({ ...EMPTY_CUSTOMER_FORM, name, phone, email }, entered);
    flushSync(() => setProblems(found));
    if (Object.keys(found).length > 0) {
      event.currentTarget.querySelector<HTMLInputElement>("[aria-invalid=true]")?.focus();
      return;
    }
    void run("could not register from the order screen", async () => {
      const { brandId = "", deviceId } = terminal;
      setRefusedField(undefined);
      setPhoneHolder(undefined);
      const customer = await createCustomer(
        database,
        { brandId, deviceId, actor: getActor(), storeId },
        {
          name: name.trim(),
          phone: phone.trim(),
          email: (showEmail && email.trim()) || undefined,
          consentGranted: asksConsent && isConsentGiven,
        },
      ).catch(async (failure: unknown) => {
        const { code, params } = toAppError(failure).primary;
        const holder = code === "DUPLICATE" ? await findCustomerByPhone(database, { brandId, phone }) : undefined;
        setPhoneHolder(holder);
        // The offer to choose the number's customer takes the focus.
        if (!holder) setRefusedField(String(params["field"]));
        throw failure;
      });
      const { customerNumber, deviceCode } = customer;
      log.info("customers", "customer registered from the order screen", { customerNumber, deviceCode });
      onPick(customer);
    });
  }

  function handleKey(event: KeyboardEvent<HTMLElement>) {
    const { key, currentTarget } = event;
    if (key === "Escape" && !isBusy) {
      // The question that comes now would hear it too, and close.
      event.stopPropagation();
      leave(onClose);
    }
    if (key !== "Enter" || isComplete) return;
    const required = [...currentTarget.querySelectorAll<HTMLInputElement>("input[required]")];
    required.find(({ value }) => value.trim() === "")?.focus();
  }

  return (
    <>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- hears the keys of the inputs inside */}
      <form
        noValidate
        aria-label={t.orderNewCustomer}
        className="grid gap-near"
        onSubmit={save}
        onKeyDown={handleKey}
        onInput={typing.onInput}
      >
        <div className="flex items-center justify-between">
          <h3 className="font-title">{t.orderNewCustomer}</h3>
          <Button variant="ghost" size="icon-sm" aria-label={t.cancel} disabled={isBusy} onClick={onClose}>
            <X />
          </Button>
        </div>
        <ErrorRegion error={phoneHolder ? undefined : error} />
        <PhoneHolderWarning holder={phoneHolder} onChoose={onPick} />
        <div className="grid grid-cols-2 gap-near">
          <Field label={t.orderCustomerName} required error={errorOf("name")}>
            <Input
              required
              autoFocus={!startsWithName}
              disabled={isBusy}
              value={name}
              {...markIfRefused("name")}
              onChange={(event) => setName(event.currentTarget.value)}
            />
          </Field>
          <Field label={t.orderCustomerPhone} required error={errorOf("phone")}>
            <Input
              required
              type="tel"
              autoFocus={startsWithName}
              disabled={isBusy}
              value={phone}
              {...markIfRefused("phone")}
              onChange={(event) => setPhone(event.currentTarget.value)}
            />
          </Field>
        </div>
        {showEmail && (
          <Field label={t.customerEmail} hint={t.customerEmailHint} error={errorOf("email")}>
            <Input
              type="email"
              autoComplete="off"
              disabled={isBusy}
              value={email}
              {...markIfRefused("email")}
              onChange={(event) => setEmail(event.currentTarget.value)}
            />
          </Field>
        )}
        {asksConsent && (
          <ConsentTick checked={isConsentGiven} onChange={giveConsent} disabled={isBusy} forEmail={showEmail} />
        )}
        {/* Stays in sight where the form is longer than its box. */}
        <div className="sticky bottom-0 -mb-near grid bg-card pt-tight pb-near">
          <Button type="submit" variant="secondary" disabled={isBusy || !isComplete}>
            {isBusy ? t.savingCustomer : t.orderSaveCustomer}
          </Button>
        </div>
      </form>
      {question}
    </>
  );
}
