import type { ReactNode } from "react";
import { useDiscardQuestion } from "#ui/components/ConfirmDialog.tsx";

/**
 * For a page that loses what is typed when it is left. While `hasTyped`, whatever would open another page asks first: a
 * link, a key, a scan, the way back. So does closing the till. Render what this returns. `body` is for work that is more
 * than typed.
 */
export const useAskBeforeLeaving = (hasTyped: boolean, body?: string): ReactNode =>
  useDiscardQuestion("page", () => hasTyped, { body }).question;
