/*
 * Renders a link to the settings page in warning colours while the halted flag is set, and nothing
 * otherwise.
 */
import PrinterX from "lucide-react/icons/printer-x";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown in the header while printing is switched off. Links to the switch. */
export function PrintingHaltedIndicator() {
  const t = useStrings();
  // Both hooks have run before this return, so their order is the same in each render.
  if (!usePrintingHalted()) return null;
  return (
    <ButtonLink
      to={ROUTES.settings.path}
      variant="outline"
      size="sm"
      className="border-warning-border bg-warning-surface text-warning"
    >
      <PrinterX aria-hidden />
      {t.printingHaltedPill}
    </ButtonLink>
  );
}
