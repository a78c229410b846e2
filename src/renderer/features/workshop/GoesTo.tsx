import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Who was chosen, for a dialog's notices: among forty artisans the choice is soon out of sight. */
export function GoesTo({ name }: { readonly name: string | undefined }) {
  const t = useStrings();
  return (
    <p className="truncate">
      {name && fillNodes(t.faultConfirmGive, { name: <bdi className="font-title">{name}</bdi> })}
    </p>
  );
}
