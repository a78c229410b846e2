import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** A component instead of a text, so that the toast changes to the new user's language together with the page. */
export const SwitchDoneText = ({ name }: { readonly name: string }) => fill(useStrings().switchDone, { name });
