/*
 * Connects the print channels to the print service and the printer settings. Calls about one open
 * job pass on the page from the handler's context along with the job id, because the service
 * matches the two and does not serve a page that asks for another window's job.
 */
import type { HandlersOf } from "#main/ipc/handler.ts";
import type { PrintService } from "#main/print/print-service.ts";
import type { PrinterSettings } from "#main/print/printer-settings.ts";

export const printHandlers = (printing: PrintService, settings: PrinterSettings): HandlersOf<"print"> => ({
  "print:document": (request) => printing.printDocument(request),

  "print:payload": ({ jobId }, { page }) => printing.takePrintJob(jobId, page),
  "print:ready": ({ jobId }, { page }) => printing.signalPrintReady(jobId, page),
  "print:failed": ({ jobId, message }, { page }) => printing.signalPrintFailed(jobId, page, message),
  "print:now": ({ jobId }, { page }) => printing.printPreviewNow(jobId, page),
  "print:close": ({ jobId }, { page }) => printing.closePrintPreview(jobId, page),

  "print:printers": (_, { window }) => printing.listPrinters(window),
  "print:get-routing": () => settings.readPrinterRouting(),
  "print:set-routing": (change) => settings.setPrinterRouting(change),
  "print:set-halted": ({ halted }) => settings.setPrintingHalted(halted),
});
