/*
 * Shows that a visit was recorded, with its reference and the state of its slip, and offers to
 * print the slip again. Both parts read the same kind of printer state, and during a halt the
 * button points at the status text to explain why it can't be pressed.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import Printer from "lucide-react/icons/printer";
import type { ReactNode } from "react";
import { Alert, AlertDescription, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { SlipPrinter } from "#ui/screens/returns/useSlipPrint.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Shared by Recorded, which puts it on the status text, and PrintAgain, which refers to it. Being
 * fixed, it allows for one Recorded on the page at a time.
 */
const SLIP_STATE_ID = "return-slip-state";

interface RecordedProps {
  readonly reference: string;
  readonly printer: SlipPrinter;
  /** List items: what happened, the money first. */
  readonly children: ReactNode;
}

/** Shows head office's reference number, the slip's print status and the next actions. */
export function Recorded({ reference, printer: { halted, hasFailed }, children }: RecordedProps) {
  const t = useStrings();
  // A halt outranks this text below, whether or not the slip has failed, and also keeps the status
  // from turning red.
  const printing = hasFailed ? t.retSlipNotPrinted : t.retSlipPrinting;
  return (
    <>
      <Alert variant="success" role="status">
        <CircleCheck />
        <AlertTitle>{fillNodes(t.retRecordedAs, { n: <Latin>{reference}</Latin> })}</AlertTitle>
        <AlertDescription id={SLIP_STATE_ID} className={hasFailed && !halted ? "text-destructive" : undefined}>
          {halted ? t.printingHaltedNotice : printing}
        </AlertDescription>
      </Alert>
      <ul className="divide-y rounded-card border bg-card *:px-group *:py-field">{children}</ul>
    </>
  );
}

export function PrintAgain({ printer, onClick }: { readonly printer: SlipPrinter; readonly onClick: () => void }) {
  // A running print disables the button as well, but the description is added for a halt alone.
  return (
    <Button
      variant="outline"
      disabled={printer.halted || printer.printing}
      aria-describedby={printer.halted ? SLIP_STATE_ID : undefined}
      onClick={onClick}
    >
      <Printer />
      {useStrings().retPrintAgain}
    </Button>
  );
}
