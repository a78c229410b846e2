import { useEffect, useState } from "react";
import { tryInvoke } from "#bridge/page/client.ts";
import { isPaperKey, PREVIEW_PAPERS, type PaperKey } from "#print/primitives/preview-papers.ts";
import { useRememberedPaper } from "#print/useRememberedPaper.ts";
import { createScanReader } from "#shared/business/orders/scan-reader.ts";
import { printFaultOf } from "#shared/printing/print-fault.ts";
import type { PrintStrings } from "#shared/printing/print-strings.ts";

interface PreviewBarProps {
  readonly jobId: string;
  readonly t: PrintStrings;
  readonly configuredPaper: PaperKey | null;
  /** This window's place among the previews of one request, from 1. */
  readonly sheetIndex: number;
  readonly sheetCount: number;
}

export function PreviewBar({ jobId, t, configuredPaper, sheetIndex, sheetCount }: PreviewBarProps) {
  const [paper, setPaper] = useRememberedPaper(configuredPaper);
  const [isPrinting, setPrinting] = useState(false);
  const [failure, setFailure] = useState<string>();
  const scanned = useLostScan();

  async function print(): Promise<void> {
    setFailure(undefined);
    setPrinting(true);
    const outcome = await tryInvoke("print:now", { jobId });
    setPrinting(false);
    if (outcome.ok) return;
    const { error } = outcome;
    setFailure(printFaultOf(error) === "no_printer" ? t.previewNoPrinter : error.message);
  }

  return (
    <div className="preview-bar">
      <button type="button" className="primary" disabled={isPrinting} onClick={() => void print()}>
        {t.previewPrint}
      </button>
      <button type="button" onClick={() => void tryInvoke("print:close", { jobId })}>
        {t.previewClose}
      </button>
      {sheetCount > 1 && (
        <b role="status">
          {t.previewSheet.replace("{index}", String(sheetIndex)).replace("{count}", String(sheetCount))}
        </b>
      )}
      <label>
        {t.previewPaper}
        <select dir="ltr" value={paper} onChange={({ target }) => isPaperKey(target.value) && setPaper(target.value)}>
          {Object.entries(PREVIEW_PAPERS).map(([key, { label }]) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </select>
      </label>
      <span className="preview-note">{t.previewNote}</span>
      {failure !== undefined && (
        <p role="status" className="preview-failure">
          {t.previewFailed} <bdi>{failure}</bdi>
        </p>
      )}
      {scanned !== undefined && (
        <p role="status" className="preview-failure">
          {t.previewScanned} <bdi>{scanned}</bdi>
        </p>
      )}
    </div>
  );
}

/** The window stands before the till. What is scanned now does not reach it, and its Enter must not print. */
function useLostScan(): string | undefined {
  const [lost, setLost] = useState<string>();
  useEffect(() => {
    const read = createScanReader();
    function onKey(event: KeyboardEvent) {
      const { scanned } = read(event);
      if (scanned === undefined) return;
      event.preventDefault();
      setLost(scanned);
    }
    document.addEventListener("keydown", onKey, { capture: true });
    return () => document.removeEventListener("keydown", onKey, { capture: true });
  }, []);
  return lost;
}
