import { useBoot } from "#ui/boot/boot-value.ts";
import { crmOn$ } from "#ui/db/customers/crm-switch.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** Whether the brand uses customer tags and offers. */
export const useCrmOn = (): boolean => useTolerantStream("crm switch", crmOn$, useBoot().terminal.brandId) === true;
