import type { PrintJob } from "#bridge/print-job.ts";

/**
 * Laid out once after the start and never printed. It uses both scripts and both kinds of barcode that receipts use.
 */
export const WARM_UP_JOB: PrintJob = {
  language: "fa",
  direction: "rtl",
  documents: [
    {
      kind: "customer_receipt",
      heading: {
        storeName: "Till",
        identity: { registered: true, printedNumber: "0", barcode: { value: "0" } },
        trackingCode: { value: "0" },
      },
      lines: [
        {
          position: 1,
          detailNumber: "0",
          description: [],
          quantity: "1",
          unitAmount: "0",
          lineTotal: "0",
          cancelled: false,
        },
      ],
      totals: { grossTotal: "0", payable: "0", amountPaid: "0", balanceDue: "0" },
      footer: {},
    },
  ],
};
