import { useBoot } from "#ui/boot/boot-value.ts";
import { crmOn$ } from "#ui/db/customers/crm-switch.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** Whether the brand keeps tags on its customers and sends them offers. */
export const useCrmOn = (): boolean => useTolerantStream("crm switch", crmOn$, useBoot().terminal.brandId) === true;
