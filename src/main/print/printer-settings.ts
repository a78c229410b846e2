/*
 * Keeps two settings in the terminal's config record: a map from routing key to printer name, and
 * a flag that halts printing. Nothing is cached here, so a read goes back to the record and a
 * change is written through it.
 */
import type { AcceptedRequestOf, PrinterRouting } from "#bridge/contract.ts";
import { logger } from "#main/log/logger.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { routingKeyFor } from "#shared/printing/printer-routing.ts";

export type PrinterSettings = ReturnType<typeof createPrinterSettings>;

/** This till's printer routing and its switch to halt printing. Neither replicates: printer names are local. */
export function createPrinterSettings(record: TerminalRecord) {
  return {
    readPrinterRouting: async (): Promise<PrinterRouting> => (await record.readTerminalConfig())?.printers ?? {},
    // Only a stored `true` halts printing; a missing config or field counts as not halted.
    readPrintingHalted: async (): Promise<boolean> => (await record.readTerminalConfig())?.printingHalted === true,

    async setPrinterRouting(change: AcceptedRequestOf<"print:set-routing">): Promise<PrinterRouting> {
      const { documentType, businessLine, deviceName } = change;
      const target = routingKeyFor(documentType, businessLine);
      // The new map is built from the `current` config given to the callback, so the other routes
      // and fields carry over.
      const written = await record.mutateTerminalConfig((current) => {
        const printers = { ...current.printers };
        // Null removes the key itself, leaving no empty entry behind.
        if (deviceName === null) delete printers[target];
        else printers[target] = deviceName;
        return { ...current, printers };
      });
      logger.info("print", "printer routing changed", { target, routed: deviceName !== null });
      return written.printers ?? {};
    },

    async setPrintingHalted(halted: boolean): Promise<boolean> {
      await record.updateTerminalConfig({ printingHalted: halted });
      logger.info("print", halted ? "printing halted on this terminal" : "printing resumed");
      return halted;
    },
  };
}
