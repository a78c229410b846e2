import { isCrmEnabled } from "#ui/db/customers/crm-switch.ts";
import { useBrand } from "#ui/hooks/frame.ts";

/** Whether the brand uses customer tags and offers. */
export const useCrmOn = (): boolean => isCrmEnabled(useBrand());
