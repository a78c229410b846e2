/*
 * Joins the wording context, the till's device id and the signed-in user into the props that alert
 * rows need. A missing device id does not hold it back.
 */
import { useBoot } from "#ui/boot/boot-value.ts";
import type { AlertReader } from "#ui/features/alerts/AlertParts.tsx";
import { useAlertWordingContext } from "#ui/features/alerts/useAlertWordingContext.ts";
import { useSession } from "#ui/session/session-value.ts";

/** `undefined` until the brand and the signed-in person are known. */
export function useAlertReader(): AlertReader | undefined {
  const context = useAlertWordingContext();
  const { deviceId } = useBoot().terminal;
  const userId = useSession().user?.id;
  return context && userId ? { context, deviceId, userId } : undefined;
}
