import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { DateRange } from "#ui/components/dates.ts";
import { profilesForCustomer$ } from "#ui/db/customer-profiles/profiles.ts";
import { type CustomerRecord, customerRecord$ } from "#ui/db/customers/record.ts";
import { type CustomerRefusal, customerRefusal$ } from "#ui/db/customers/refusal.ts";
import { customerStanding$ } from "#ui/db/customers/standing.ts";
import { retireCustomer } from "#ui/db/customers/update-customer.ts";
import { useCrmOn } from "#ui/features/customers/useCrmOn.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import type { ReadState } from "#ui/hooks/live-reads.ts";
import { firstFailureText, useTolerantStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

export interface CustomerRecordModel {
  readonly customer: Customer;
  readonly mayEdit: boolean;
  readonly refusal: CustomerRefusal | null | undefined;
  readonly profiles: ReadState<readonly CustomerProfile[]>;
  readonly enabledBusinessLines: readonly BusinessLine[];
  readonly showsCrm: boolean;
  /** `undefined` for a user who may not read orders, and while the store loads. */
  readonly history: CustomerHistoryModel | undefined;
  /** Formats an instant as a date in the store's time zone. `undefined` while the store loads. */
  readonly dayText: ((instant: string) => string) | undefined;
  /** The state of `retire`. */
  readonly task: Omit<Write, "run">;
  /** Resolves to whether the write succeeded. */
  readonly retire: () => Promise<boolean>;
}

export interface CustomerHistoryModel {
  /** `undefined` while it is read, and when it could not be read. */
  readonly standing: CustomerStanding | undefined;
  /** The same. */
  readonly record: CustomerRecord | undefined;
  readonly readFailure: string | undefined;
  readonly brand: Brand;
  readonly zone: TradingZone;
  readonly filter: HistoryFilter;
  readonly setFilter: (filter: HistoryFilter) => void;
  /** Goes on reading one of the lists further back. */
  readonly readMore: (list: keyof typeof FIRST_ROWS) => void;
}

interface HistoryFilter {
  readonly range?: DateRange | undefined;
  readonly paymentStatuses: readonly Order["paymentStatus"][];
}

/** The rows of each list that are read at first, and at each further step. */
const ROWS_PER_READ = 200;
const FIRST_ROWS = { history: ROWS_PER_READ, receipts: ROWS_PER_READ };

export function useCustomerRecord(customer: Customer): CustomerRecordModel {
  const { database, terminal } = useBoot();
  const actor = useActor();
  const brand = useBrand();
  const zone = useStoreZone();
  const { run, ...task } = useWrite("customers");
  const { id } = customer;
  const { brandId } = terminal;
  return {
    customer,
    mayEdit: useSession().can("customer.update"),
    refusal: useTolerantStream("what head office refused of a customer", customerRefusal$, id),
    profiles: useTolerantStreamState(
      "a customer's saved profiles on the record screen",
      profilesForCustomer$,
      brandId && { brandId, customerId: id },
    ),
    enabledBusinessLines: brand?.enabledBusinessLines ?? [],
    showsCrm: useCrmOn(),
    history: useCustomerHistory(id, brand, zone),
    dayText: brand && zone && ((instant) => dayIn(brand, zone, instant)),
    task,
    retire: () =>
      run("could not retire a customer", async () => {
        await retireCustomer(database, id, actor());
        log.info("customers", "customer retired from the record", { id });
      }),
  };
}

function useCustomerHistory(
  customerId: string,
  brand: Brand | undefined,
  zone: TradingZone | undefined,
): CustomerHistoryModel | undefined {
  const t = useStrings();
  const { session, can } = useSession();
  const [filter, setFilter] = useState<HistoryFilter>({ paymentStatuses: [] });
  const [limits, setLimits] = useState(FIRST_ROWS);
  const storeId = session?.activeStoreId;
  const branch = can("order.view") &&
    brand &&
    storeId && { brandId: brand.id, storeId, currencyCode: brand.currencyCode };
  const standings = useTolerantStream(
    "a customer's standing on the record screen",
    customerStanding$,
    branch && { ...branch, customerIds: [customerId] },
  );
  const read = useTolerantStreamState(
    "a customer's orders and receipts on the record screen",
    customerRecord$,
    branch && zone && { ...branch, customerId, zone, ...filter, limits },
  );
  if (!branch || !zone) return undefined;
  return {
    standing: standings?.get(customerId),
    record: read.value,
    readFailure: firstFailureText(read, t),
    brand,
    zone,
    filter,
    setFilter(changed) {
      setFilter(changed);
      setLimits(FIRST_ROWS);
    },
    readMore: (list) => setLimits({ ...limits, [list]: limits[list] + ROWS_PER_READ }),
  };
}
