import TriangleAlert from "lucide-react/icons/triangle-alert";
import { log } from "#bridge/page/client.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { restoreCustomer } from "#ui/db/customers/update-customer.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Takes the focus, not its button: the second Enter of a double press would restore the customer. */
export const ARCHIVED_CUSTOMER_ID = "archived-customer";

interface ArchivedCustomerProps {
  readonly customer: Pick<Customer, "id" | "deletedAt">;
  /** What it means here. */
  readonly text: string;
}

/** Says that the customer is archived, and restores them or says whom to ask. Renders nothing for any other customer. */
export function ArchivedCustomer({ customer, text }: ArchivedCustomerProps) {
  const t = useStrings();
  const { database } = useBoot();
  const actor = useActor();
  const mayRestore = useSession().can("customer.update");
  const { run, isBusy, error } = useWrite("customers");
  if (isLiveRecord("customers", customer)) return null;
  const restore = () =>
    run("could not restore a customer", async () => {
      await restoreCustomer(database, customer.id, actor());
      log.info("customers", "customer restored", { id: customer.id });
    });
  return (
    <>
      <Alert id={ARCHIVED_CUSTOMER_ID} tabIndex={-1} variant="warning" role="status" className="items-center">
        <TriangleAlert />
        <div className="flex flex-wrap items-center justify-between gap-x-group gap-y-near">
          {text} {!mayRestore && t.customerRestoreNoCapability}
          {mayRestore && (
            <Button variant="outline" size="sm" disabled={isBusy} onClick={() => void restore()}>
              {t.restoreCustomer}
            </Button>
          )}
        </div>
      </Alert>
      <ErrorRegion error={error} />
    </>
  );
}
