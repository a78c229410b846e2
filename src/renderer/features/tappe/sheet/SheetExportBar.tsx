/*
 * Shows the buttons that save a sheet in one of three formats or print it for the customer. Saving
 * renders the file's bytes in the page, then passes them over the bridge to be written, and ends
 * in a toast or in a logged failure. Printing goes through the shared order printer, which
 * supplies its own busy and halted states, while `isSaving` covers the file buttons alone.
 */
import Printer from "lucide-react/icons/printer";
import { useId, useState } from "react";
import { toast } from "sonner";
import { invoke, log } from "#bridge/page/client.ts";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { usePrintOrder } from "#ui/features/printing/usePrintOrder.ts";
import type { ExportKind, SheetToExport } from "#ui/features/tappe/sheet/sheet-files.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import type { DesignToPrint } from "#ui/papers/design-sheet.ts";
import { useStrings } from "#ui/strings/language.tsx";

const KINDS = [
  { kind: "svg", label: "SVG" },
  { kind: "png", label: "PNG" },
  { kind: "ai", label: ".ai" },
] as const;

/** The renderer and the exporters load with the first file. */
const loadSheetFiles = () => import("#ui/features/tappe/sheet/sheet-files.ts");

interface SheetExportBarProps {
  readonly sheet: SheetToExport;
  /** What the customer's paper says beside the picture. */
  readonly paper: Omit<DesignToPrint, "svg">;
}

/** Saves a sheet as a file, or prints it for the customer. Neither waits for the other. */
export function SheetExportBar({ sheet, paper }: SheetExportBarProps) {
  const t = useStrings();
  // Ties the print button to the notice below it, so that a screen reader can say why the button
  // is disabled.
  const haltedId = useId();
  const zone = useStoreZone();
  const brand = useBrand();
  const printer = usePrintOrder(brand);
  const [isSaving, setSaving] = useState(false);

  // Handles its own failures and does not rethrow, which is why the buttons can call it without
  // awaiting the result.
  async function save(kind: ExportKind) {
    setSaving(true);
    try {
      // The import is inside the `try` as well, so a module that fails to load is reported like a
      // failed export.
      const bytes = await (await loadSheetFiles()).fileOf(sheet, kind, { brand, zone });
      const { saved } = await invoke("export:save-file", { kind, suggestedName: sheet.fileBase, bytes });
      // When nothing was saved and nothing failed, neither toast appears.
      if (saved) toast.success(t.tappeExportSaved);
    } catch (failure) {
      // The reason is cut to 200 characters, which keeps a long error message from filling the
      // log.
      log.warn("tappe", "a sheet could not be exported", { kind, reason: String(failure).slice(0, 200) });
      toast.error(t.tappeExportFailed);
    }
    // Reached after success and failure alike, because the `catch` swallows the error. Otherwise
    // the file buttons would stay disabled.
    setSaving(false);
  }

  // The picture is passed as a function, so the renderer is loaded and the sheet drawn only when
  // the printer asks for it. It is the plain sheet, without the information block that saved
  // vector files carry.
  const print = () => printer.printTappeDesign(paper, async () => (await loadSheetFiles()).plainSvgOf(sheet));

  return (
    <div aria-busy={isSaving} className="@container flex flex-wrap items-center justify-end gap-near">
      <span role="status" className="text-xs text-muted-foreground @max-sm:w-full">
        {isSaving ? t.tappeExporting : t.tappeExportLead}
      </span>
      {KINDS.map(({ kind, label }) => (
        <Button
          key={kind}
          variant="outline"
          size="sm"
          className="@max-sm:flex-1"
          disabled={isSaving}
          focusableWhenDisabled
          onClick={() => void save(kind)}
        >
          <Latin>{label}</Latin>
        </Button>
      ))}
      <Button
        variant="outline"
        size="sm"
        className="@max-sm:w-full"
        disabled={printer.printing || printer.halted}
        focusableWhenDisabled
        aria-describedby={printer.halted ? haltedId : undefined}
        onClick={() => void print()}
      >
        <Printer />
        {t.tappePrintCustomer}
      </Button>
      {printer.halted && (
        <p id={haltedId} role="status" className="w-full text-xs text-warning">
          {t.printingHaltedNotice}
        </p>
      )}
    </div>
  );
}
