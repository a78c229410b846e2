/*
 * Shows a dialog that searches orders in one of two modes: opening an order, or picking garments
 * to copy. `useOrderFinder` holds the term, the highlight, the picked garments and the previewed
 * order, and the parts drawn here read that one model and call its methods. A previewed order
 * takes the place of the search box and the results, until going back or typing brings them in
 * again. In copy mode the picks reach the caller when the button in the footer is pressed.
 */
import Search from "lucide-react/icons/search";
import { type KeyboardEvent, useEffect, useId, useRef } from "react";
import { flushSync } from "react-dom";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { DialogContent, DialogDescription, DialogFooter, DialogTitle } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { SCAN_BOX, typesText } from "#ui/components/scans.ts";
import {
  SEARCH_HINT_PADDING,
  SEARCH_SHORTCUT,
  SearchShortcutHint,
  useSearchShortcut,
} from "#ui/components/search-shortcut.tsx";
import { FinderResults, optionId } from "#ui/features/order-finder/FinderResults.tsx";
import { OrderPreview } from "#ui/features/order-finder/OrderPreview.tsx";
import { type FinderMode, type FinderModel, useOrderFinder } from "#ui/features/order-finder/useOrderFinder.ts";
import { termNamesGarment } from "#ui/features/ticket-lookup/garment-mark.ts";
import { ReceiptNote } from "#ui/features/ticket-lookup/ReceiptNote.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface OrderFinderProps {
  readonly onClose: () => void;
  /**
   * Opening is the default. The copy mode also carries the business line to search in and the
   * callback that receives the picks.
   */
  readonly mode?: FinderMode;
}

/** Finds an order, or garments to repeat, without leaving the screen. Open for as long as it is rendered. */
export function OrderFinder({ onClose, mode = { kind: "open" } }: OrderFinderProps) {
  const t = useStrings();
  const brand = useBrand();
  // Held here and not in the search box, which is unmounted during a preview. The term and the
  // picks are therefore still there when it comes back.
  const finder = useOrderFinder(mode);
  const { list, previewed, picked } = finder;
  // Links the search box to the listbox, which are drawn by two different components.
  const listId = useId();

  function confirmCopy() {
    // The picks are handed over before the dialog closes, because closing ends the rendering of
    // this component and the model with it. Closing in another way passes nothing on.
    if (mode.kind === "copy") mode.onPick(picked);
    onClose();
  }

  /** The next ticket can be scanned while an order is shown: its first key brings the search box back. */
  function onKeyDown({ nativeEvent, currentTarget }: KeyboardEvent) {
    // React also passes on the keys pressed in the dialogs that the order opens.
    if (previewed && typesText(nativeEvent) && currentTarget.contains(nativeEvent.target as Node)) {
      // The search box has to be in the page and focused before this key event ends, so that the
      // browser puts the character into it. An ordinary state update could render too late, and a
      // scan would lose its first character.
      flushSync(finder.back);
    }
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="top-[10dvh] mt-0 max-h-[min(38rem,80dvh)] sm:max-w-200"
        showCloseButton={false}
        onKeyDown={onKeyDown}
      >
        <DialogTitle className="sr-only">
          {mode.kind === "open" ? t.orderFinderTitle : t.orderRepeatGarment}
        </DialogTitle>
        <DialogDescription className="sr-only">{t.orderFinderDescription}</DialogDescription>
        {previewed && list && brand ? (
          <OrderPreview
            key={previewed.order.id}
            listed={previewed}
            brand={brand}
            markedNumber={termNamesGarment(list.term, previewed.order)}
            onBack={finder.back}
            onOpenTicket={onClose}
          />
        ) : (
          <>
            <SearchBox finder={finder} listId={listId} />
            {mode.kind === "copy" && (
              <p className="px-group pb-near text-xs text-muted-foreground">
                {t.orderFinderCopyScope} {businessLineLabel(mode.businessLine, t)}
              </p>
            )}
            <div aria-live="polite" aria-busy={finder.isBusy} className="flex min-h-24 flex-col border-t">
              <FinderResults {...{ finder, mode, brand, listId, onClose }} />
              {list && mode.kind === "open" && (
                <ReceiptNote term={list.term} className="border-t px-group py-near" onNavigate={onClose} />
              )}
            </div>
            {mode.kind === "copy" && (
              <DialogFooter>
                <Button className="w-full" disabled={picked.length === 0} onClick={confirmCopy}>
                  <Latin>{picked.length}</Latin> {t.orderAddSelectedGarments}
                </Button>
              </DialogFooter>
            )}
          </>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * The box keeps the focus while the arrow keys move a highlight in the list. Screen readers follow
 * through `aria-activedescendant`, which is left out when nothing is highlighted.
 */
function SearchBox({ finder, listId }: { readonly finder: FinderModel; readonly listId: string }) {
  const t = useStrings();
  // Needed for selecting the text and for the shortcut that leads to this box.
  const box = useRef<HTMLInputElement>(null);
  useSearchShortcut(box, { passThroughWhenFocused: false });
  // The term is selected here and after Enter, so that the next scan replaces it.
  useEffect(() => box.current?.select(), []);
  const { term, highlighted } = finder;

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    // While an input method is composing, Enter and the arrows belong to it. Other keys are left
    // to the input, so typing goes through `onChange`.
    if (event.nativeEvent.isComposing || !["ArrowDown", "ArrowUp", "Enter"].includes(event.key)) return;
    // Keeps the arrows from moving the caret within the term.
    event.preventDefault();
    // Down moves by 1 and up by −1. A held arrow key keeps moving, but a held Enter submits once,
    // since its repeats are ignored.
    if (event.key !== "Enter") finder.move(event.key === "ArrowDown" ? 1 : -1);
    else if (!event.repeat) {
      // Takes the text from the element and not `term`, so that what is submitted is what stands
      // in the box at that moment, even straight after a fast scan.
      finder.submit(event.currentTarget.value);
      event.currentTarget.select();
    }
  }

  return (
    <div className="relative m-field shrink-0">
      <Search
        aria-hidden
        className="pointer-events-none absolute inset-y-0 start-3 my-auto size-4 text-muted-foreground"
      />
      <Input
        {...SCAN_BOX}
        ref={box}
        autoFocus
        autoComplete="off"
        role="combobox"
        aria-expanded={finder.choices.length > 0}
        aria-controls={listId}
        aria-activedescendant={highlighted && optionId(highlighted)}
        aria-label={t.orderFinderTitle}
        aria-keyshortcuts={SEARCH_SHORTCUT.ariaKeyShortcuts}
        placeholder={t.ordersSearchPlaceholder}
        className={cn("h-target ps-10", SEARCH_HINT_PADDING)}
        value={term}
        onChange={(event) => finder.type(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <SearchShortcutHint visible={term === ""} />
    </div>
  );
}
