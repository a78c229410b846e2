import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import { CustomerLink } from "#ui/features/customers/CustomerLink.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Says that another customer, possibly an archived one, already has the phone number, and who it is. */
export function PhoneHolderWarning({
  holder,
  onChoose,
  className,
}: {
  readonly holder: Customer | undefined;
  /** Where a customer is chosen. An archived one is not offered. */
  readonly onChoose?: (holder: Customer) => void;
  readonly className?: string;
}) {
  const t = useStrings();
  const isLive = holder && isLiveRecord("customers", holder);
  const canChoose = isLive && onChoose !== undefined;
  return (
    // Always rendered: a screen reader announces only changes inside a live region that already exists.
    <div role="status" className={cn("empty:hidden", className)}>
      {holder && (
        <Alert variant="warning" role="presentation">
          <TriangleAlert />
          <p>
            {canChoose ? t.customerPhoneKnown : isLive ? t.customerDuplicateWarning : t.customerRetiredWarning}{" "}
            {canChoose ? <bdi className="font-title">{holder.name}</bdi> : <CustomerLink {...holder} />}
          </p>
          {canChoose && (
            <Button size="sm" autoFocus className="mt-near justify-self-start" onClick={() => onChoose(holder)}>
              {t.customerChooseHolder}
            </Button>
          )}
        </Alert>
      )}
    </div>
  );
}
