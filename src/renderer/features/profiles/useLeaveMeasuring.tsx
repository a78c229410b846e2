import { useDiscardQuestion } from "#ui/routes/leaving.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Closes a dialog in which a customer is measured, and asks first if that throws typed measurements away. Render
 * `question` inside the dialog.
 */
export function useLeaveMeasuring(hasTyped: boolean, onClose: () => void) {
  const { ask, question } = useDiscardQuestion(useStrings().profileDiscardTitle);
  return { leave: () => (hasTyped ? ask(onClose) : onClose()), question };
}
