import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { moveThroughRows } from "#ui/components/row-keys.ts";
import type { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";

/** Wires a list's search box for a scanner and the keyboard. `results` goes on the element that holds the rows. */
export function useScanBox(search: ReturnType<typeof useSettledTerm>) {
  const box = useRef<HTMLInputElement>(null);
  const results = useRef<HTMLDivElement>(null);
  const [actionsDone, setActionsDone] = useState(0);
  // As the dialog goes, and no moment later: F2 may have opened the finder by then, which would lose the focus.
  useLayoutEffect(() => {
    if (actionsDone === 0) return;
    box.current?.focus();
    box.current?.select();
  }, [actionsDone]);
  return {
    results,
    /** For `FilterSearch`. */
    boxProps: {
      autoFocus: true,
      isScanBox: true,
      inputRef: box,
      value: search.term,
      onChange: search.type,
      onSubmit(text: string) {
        search.settle(text);
        // The next scan replaces the term.
        box.current?.select();
      },
    },
    /** For the screen's body. Keys pressed in a dialog do not count: the focus is then on neither the box nor a row. */
    onKeyDown: (event: KeyboardEvent) => {
      // Text typed on a row may be a scan: useScannerKeys lets it replace the term.
      if (event.key.length > 1) moveThroughRows(event, box.current, results.current);
    },
    /** Call when an action on a scanned ticket is done, together with closing its dialog: the box takes the focus again. */
    readyForNextScan: () => {
      if (search.term !== "") setActionsDone((count) => count + 1);
    },
  };
}
