/*
 * Connects the store-choice model to its view, passing everything as props.
 */
import { SelectStoreView } from "#ui/screens/sign-in/SelectStoreView.tsx";
import { useStoreChoice } from "#ui/screens/sign-in/useStoreChoice.ts";

export function SelectStoreScreen() {
  return <SelectStoreView {...useStoreChoice()} />;
}
