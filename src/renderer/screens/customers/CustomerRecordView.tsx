/*
 * Draws one customer's record: actions, notices, identity, profiles and history. The model passes
 * whole from `CustomerRecordView` to the smaller components, and each takes the fields it needs.
 * The one piece of state here is whether the archiving dialog is open; the work itself, with its
 * busy flag and error, belongs to `task` in the model. Parts that are read separately, such as
 * profiles and history, may still be missing while the rest is on screen.
 */
import CloudAlert from "lucide-react/icons/cloud-alert";
import Pencil from "lucide-react/icons/pencil";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type ReactNode, useState } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Below, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import type { CustomerRefusal } from "#ui/db/customers/refusal.ts";
import { CustomerRefusalAdvice } from "#ui/features/customer-refusal/CustomerRefusalAdvice.tsx";
import { ArchivedCustomer } from "#ui/features/customers/ArchivedCustomer.tsx";
import { CustomerNumber } from "#ui/features/customers/CustomerNumber.tsx";
import { CustomerStandingBadges } from "#ui/features/customers/Standing.tsx";
import { BackLink, ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { CustomerCrmPanel } from "#ui/screens/customers/CustomerCrmPanel.tsx";
import { CustomerHistory } from "#ui/screens/customers/CustomerHistory.tsx";
import { ProfilesSection } from "#ui/screens/customers/ProfilesSection.tsx";
import type { CustomerRecordModel } from "#ui/screens/customers/useCustomerRecord.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function CustomerRecordView(props: CustomerRecordModel) {
  const { customer, mayEdit, refusal, showsCrm, task, retire } = props;
  const t = useStrings();
  // Besides opening the dialog, this decides where a `task` error appears: in the dialog while it
  // is open, otherwise in the region under the actions, so the same error is not shown twice.
  const [isRetiring, setRetiring] = useState(false);
  // An empty `deletedAt` marks a live customer and any other value an archived one. The same test
  // is repeated in `Actions` and `Profiles`, so a change to this rule has to reach all three.
  const isRetired = customer.deletedAt !== "";
  // `task` outlives the dialog, so an error from an earlier attempt is forgotten before the dialog
  // opens. Otherwise it would greet the user with a failure before anything was confirmed.
  const askToRetire = () => {
    task.forgetError();
    setRetiring(true);
  };
  // The name sits in `bdi` because it may run in the other direction from the interface, and would
  // otherwise disturb the order of the badges beside it. A refusal is shown for a live customer
  // only. The history is left out until the model has it.
  return (
    <Screen>
      <ScreenHeader
        title={
          <span className="flex items-center gap-near">
            <bdi className="truncate">{customer.name}</bdi>
            <CustomerStandingBadges standing={props.history?.standing} />
          </span>
        }
      >
        <CustomerNumber {...customer} />
      </ScreenHeader>
      <ScreenBody className="grid auto-rows-max gap-group">
        <Actions {...props} onRetire={askToRetire} />
        <ErrorRegion error={isRetiring ? undefined : task.error} />
        {refusal && !isRetired && <RefusalNotice {...refusal} />}
        <ArchivedCustomer customer={customer} text={t.customerRetired} />
        <Identity {...props} />
        {showsCrm && <CustomerCrmPanel customer={customer} mayEdit={mayEdit} />}
        <Profiles {...props} />
        <Below isWaiting={props.profiles.status === "loading"}>
          {props.history && <CustomerHistory {...props.history} />}
        </Below>
      </ScreenBody>
      {isRetiring && (
        <ConfirmDialog
          title={fill(t.retireCustomerTitle, { name: customer.name })}
          body={t.retireCustomerConfirm}
          action={t.retireCustomer}
          variant="destructive"
          isBusy={task.isBusy}
          error={task.error}
          onConfirm={retire}
          onClose={() => setRetiring(false)}
        />
      )}
    </Screen>
  );
}

/**
 * Editing and archiving both need `mayEdit`, but archiving also needs a live customer, so an
 * archived record keeps its edit link and loses the other button. That button only calls
 * `onRetire`, which opens the dialog; nothing is archived before the user confirms there.
 */
function Actions({ customer, mayEdit, task, onRetire }: CustomerRecordModel & { readonly onRetire: () => void }) {
  const t = useStrings();
  return (
    <div className="flex flex-wrap items-center gap-near">
      <BackLink to={ROUTES.customers.path} className="-ms-field">
        {t.backToCustomers}
      </BackLink>
      {mayEdit && (
        <ButtonLink
          to={pathTo(ROUTES.customerEdit, { customerId: customer.id })}
          variant="outline"
          size="sm"
          className="ms-auto"
        >
          <Pencil />
          {t.customerRecordEdit}
        </ButtonLink>
      )}
      {mayEdit && customer.deletedAt === "" && (
        <Button variant="ghost" size="sm" className="text-destructive" disabled={task.isBusy} onClick={onRetire}>
          {t.retireCustomer}
        </Button>
      )}
    </div>
  );
}

const RefusalNotice = (refusal: CustomerRefusal) => (
  <Alert variant="destructive" role="status">
    <CloudAlert />
    <CustomerRefusalAdvice {...refusal} />
  </Alert>
);

/**
 * The phone number is drawn in every case, the address and notes only when they are not empty. The
 * registration day waits for `dayText`, the formatter from the model, and its row is absent until
 * there is one.
 */
function Identity({ customer: { phone, address, notes, createdAt }, dayText }: CustomerRecordModel) {
  const t = useStrings();
  return (
    <section className="grid gap-field rounded-card border bg-card p-group">
      <dl className="flex flex-wrap gap-x-screen gap-y-field">
        <LabelledDetail label={t.customerPhone}>
          <Latin>{phone}</Latin>
        </LabelledDetail>
        {address && (
          <LabelledDetail label={t.customerAddress}>
            <bdi>{address}</bdi>
          </LabelledDetail>
        )}
        {dayText && (
          <LabelledDetail label={t.customerRegistered}>
            <Latin>{dayText(createdAt)}</Latin>
          </LabelledDetail>
        )}
      </dl>
      {notes && <TypedText text={notes} />}
    </section>
  );
}

/**
 * One `dt` and `dd` pair, grouped in a `div` as HTML allows inside a `dl`. Callers must therefore
 * place it directly in a `dl`.
 */
const LabelledDetail = ({ label, children }: { readonly label: string; readonly children: ReactNode }) => (
  <div>
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd className="font-title wrap-anywhere">{children}</dd>
  </div>
);

/**
 * Shows the profiles in one of three states. The count appears only for "ready", so a failed read
 * is not mistaken for a customer with 0 profiles. On "failed" the warning stands above a section
 * that is still drawn, with an empty list if no value came. An archived customer's profiles are
 * passed on as read-only even when the user may edit.
 */
function Profiles({ customer, profiles, enabledBusinessLines, mayEdit, dayText }: CustomerRecordModel) {
  const t = useStrings();
  return (
    <section className="grid gap-field">
      <h2 className="flex items-center gap-near text-lg font-title">
        {t.profilesHeading}
        {profiles.status === "ready" && (
          <Badge variant="secondary">
            <Latin>{formatNumber(profiles.value.length)}</Latin>
          </Badge>
        )}
      </h2>
      {profiles.status === "failed" && (
        <Alert variant="warning">
          <TriangleAlert />
          {t.profileReadFailed}
        </Alert>
      )}
      {profiles.status === "loading" ? (
        <p className="late text-muted-foreground">{t.loading}</p>
      ) : (
        <ProfilesSection
          profiles={profiles.value ?? []}
          customerId={customer.id}
          enabledBusinessLines={enabledBusinessLines}
          // Head office refuses changes of an archived customer's profiles.
          mayEdit={mayEdit && customer.deletedAt === ""}
          dayText={dayText}
        />
      )}
    </section>
  );
}
