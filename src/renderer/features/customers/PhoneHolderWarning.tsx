import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { cn } from "#ui/components/cn.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import { CustomerLink } from "#ui/features/customers/CustomerLink.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Says that another customer, possibly an archived one, already has the phone number, and who it is. */
export function PhoneHolderWarning({
  holder,
  className,
}: {
  readonly holder: Customer | undefined;
  readonly className?: string;
}) {
  const t = useStrings();
  return (
    // Always rendered: a screen reader announces only changes inside a live region that already exists.
    <div role="status" className={cn("empty:hidden", className)}>
      {holder && (
        <Alert variant="warning" role="presentation">
          <TriangleAlert />
          <p>
            {isLiveRecord("customers", holder) ? t.customerDuplicateWarning : t.customerRetiredWarning}{" "}
            <CustomerLink {...holder} />
          </p>
        </Alert>
      )}
    </div>
  );
}
