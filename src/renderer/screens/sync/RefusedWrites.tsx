/*
 * Lists the writes that head office refused, each with its name, the reason and advice where there
 * is any. Dismissing takes two steps: the button of a row only remembers the row, and the
 * confirmation that then opens passes its id to `onDismiss`. The label of a row feeds the name,
 * the reason and the advice, and the confirmation repeats the name and the advice. A row without a
 * label shows the first eight characters of its document id instead.
 */
import OctagonX from "lucide-react/icons/octagon-x";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useState } from "react";
import { Link } from "react-router";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Card, CardContent } from "#ui/components/Card.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";
import { customerRefusal$ } from "#ui/db/customers/refusal.ts";
import { CustomerRefusalAdvice } from "#ui/features/customer-refusal/CustomerRefusalAdvice.tsx";
import { CustomerLink } from "#ui/features/customers/CustomerLink.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { RefusedLabel } from "#ui/screens/sync/refused-labels.ts";
import type { RefusedWrite } from "#ui/screens/sync/useSyncScreen.ts";
import { errorText, renderErrorCode } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

/** Names what head office did not accept, and says what to do about each. */
export function RefusedWrites({
  rows,
  mayDismiss,
  onDismiss,
}: {
  readonly rows: readonly RefusedWrite[];
  /**
   * Permission alone is not enough: a row whose label says `mustStay` gets no button either.
   */
  readonly mayDismiss: boolean;
  readonly onDismiss: (rowId: string) => void;
}) {
  const t = useStrings();
  // The row whose dismissal awaits confirmation; `undefined` keeps the dialog closed. The whole
  // row is kept and not only its id, because the dialog shows its label again.
  const [pending, setPending] = useState<RefusedWrite>();
  return (
    <Card>
      <CardContent className="grid gap-field">
        <SectionHeading title={t.syncRefusedTitle} intro={t.syncRefusedIntro} />
        <ul className="grid gap-near">
          {rows.map((row) => (
            <li
              key={row.id}
              className="flex items-center gap-field rounded-control border border-destructive-border px-3.5 py-field"
            >
              <OctagonX className="size-4.5 shrink-0 text-destructive" />
              <div className="min-w-0 flex-1">
                <p className="font-title">
                  {row.label ? (
                    <DocumentName {...row.label} />
                  ) : (
                    <Latin className="font-mono">{row.documentId.slice(0, 8)}</Latin>
                  )}
                </p>
                <Reason {...row} />
                {row.label && <Advice {...row.label} />}
                {row.collectionName === "customers" && <CustomerAdvice customerId={row.documentId} />}
              </div>
              {mayDismiss && !row.label?.mustStay && (
                <Button variant="outline" size="sm" onClick={() => setPending(row)}>
                  {t.syncDismiss}
                </Button>
              )}
            </li>
          ))}
        </ul>
      </CardContent>
      {pending && (
        <ConfirmDialog
          title={t.syncDismissTitle}
          body={t.syncDismissBody}
          action={t.syncDismissConfirm}
          variant="destructive"
          onClose={() => setPending(undefined)}
          onConfirm={() => onDismiss(pending.id)}
        >
          {pending.label && (
            <Alert variant="default" role="presentation">
              <p className="font-title">
                <DocumentName {...pending.label} to={undefined} />
              </p>
            </Alert>
          )}
          {pending.label && <Advice {...pending.label} />}
          <Alert variant="warning" role="presentation">
            <TriangleAlert />
            {t.syncDismissReturns}
          </Alert>
        </ConfirmDialog>
      )}
    </Card>
  );
}

/**
 * Says why a write was refused, or nothing where the advice says it better. The row's whole
 * content is spread into it, though only the code and the label are used.
 */
function Reason({ failureCode, label }: RefusedWrite) {
  const t = useStrings();
  // Head office accepted this one, so there is nothing to try again. The advice says what to check.
  if (failureCode === "WRITE_CONFLICT") return null;
  // The sentence for a failed validation speaks of a form and its marked items.
  const isAboutForm = failureCode === "VALIDATION_FAILED";
  // A known code such as "STORE_OUT_OF_SCOPE" gets its own sentence. "VALIDATION_FAILED" gets the
  // general one together with its code, and a row without a code gets the general one alone.
  const reason =
    failureCode && !isAboutForm ? renderErrorCode(failureCode, t) : { message: t.errorUnexpected, code: failureCode };
  // The advice explains what the general sentence would leave to support.
  if (reason.code && label?.advice) return null;
  // Reached by rows without advice, and by those whose reason has no code even if there is advice.
  return <p className="text-destructive">{errorText(reason)}</p>;
}

/**
 * `advice` is a key of the string table and not a sentence, so the text follows the language. A
 * customer link is added only when the label carries a customer.
 */
function Advice({ advice, customer }: RefusedLabel) {
  const t = useStrings();
  if (!advice) return null;
  return (
    <p>
      {t[advice]} {customer && <CustomerLink {...customer} />}
    </p>
  );
}

/**
 * A component of its own, so that its hook runs only for rows about customers; a hook cannot be
 * called conditionally inside the list. Nothing is shown until a refusal has been read, or if
 * there is none.
 */
function CustomerAdvice({ customerId }: { readonly customerId: string }) {
  const refusal = useTolerantStream("what head office refused of a customer", customerRefusal$, customerId);
  return refusal ? <CustomerRefusalAdvice {...refusal} /> : null;
}

/**
 * Puts the name together from the parts that the label has: kind, number, day, name and amount.
 * With number "T1-0012" and name "Ali" the kind is followed by "T1-0012 · Ali"; without a number
 * the dot is left out too. The confirmation passes `to={undefined}` after the label, which turns
 * the link into plain text there. The `<bdi>` keeps the writing direction of a name from
 * disturbing the parts around it.
 */
export function DocumentName({ kind, number, day, name, amount, to }: RefusedLabel) {
  const t = useStrings();
  // The day is formatted by the brand, so it is left out while there is no brand.
  const brand = useBrand();
  // Only links of the kind "syncRefusedCustomer" depend on this. Without access the customer's
  // name is still shown, but as plain text.
  const mayOpenCustomer = isOpenTo(ROUTES.customerRecord, useRouteAccess());
  return (
    <>
      {t[kind]} {number && <Latin className="font-mono">{number}</Latin>}
      {day && brand && <Latin>{dayText(day, brand)}</Latin>}
      {number && name && " · "}
      {name && (
        <bdi>
          {to && (kind !== "syncRefusedCustomer" || mayOpenCustomer) ? (
            <Link to={to} className="underline underline-offset-4">
              {name}
            </Link>
          ) : (
            name
          )}
        </bdi>
      )}
      {amount && (
        <>
          {" · "}
          <MoneyText money={amount} />
        </>
      )}
    </>
  );
}
