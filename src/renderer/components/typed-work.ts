import { createContext } from "react";

/** Runs `leave` if the user agrees to lose what is typed. */
export type AskToLeave = (leave: () => void) => void;

/** What loses its typed text when it closes: a page, a form that opens on it or in a dialog, or a confirmation. */
export interface TypedPlace {
  readonly kind: "page" | "form" | "confirmation";
  readonly hasTyped: () => boolean;
  readonly ask: AskToLeave;
}

/** The page, then what is over it in the order in which it opened. */
const places: TypedPlace[] = [];

/** Returns the function that removes it. */
export function addTypedPlace(place: TypedPlace): () => void {
  if (place.kind === "page") places.unshift(place);
  else places.push(place);
  return () => void places.splice(places.indexOf(place), 1);
}

export const isTypedOnPage = (): boolean => places.some((place) => place.kind === "page" && place.hasTyped());

export const isSomethingTyped = (): boolean => places.some((place) => place.hasTyped());

/** For whatever takes the user away from the page and its dialogs. Asks once for all of them. */
export const leaveTypedWork: AskToLeave = (leave) => {
  // In the topmost dialog, which would take a click on a question beneath it for a click beside itself. A confirmation has
  // no such clicks, and may be the question that is being asked already.
  const top = places.findLast(({ kind, hasTyped }) => kind !== "confirmation" || hasTyped());
  if (top && isSomethingTyped()) top.ask(leave);
  else leave();
};

/** Fewer characters are typed again faster than a question is answered. */
const WORTH_A_QUESTION = 8;

/** Otherwise every amount in rials would be work: 5,200,000 is typed as fast as 52. */
const SEPARATORS_AND_LAST_ZEROS = /[\s,٬]|[0۰]+$/g;

/** A term to search for and a password are no work. */
const TEXT_BOX =
  ":is(input, textarea):not([type=search], [type=password], [type=checkbox], [type=radio], [role=combobox], [data-scan-box])";

/** Watches the text boxes of a dialog, whatever they are for. */
export function createTypingWatch() {
  const touched = new Set<HTMLInputElement>();
  return {
    onInput: ({ target }: { readonly target: EventTarget }): void => {
      if (target instanceof Element && target.matches(TEXT_BOX)) touched.add(target as HTMLInputElement);
    },
    /** A box that has gone or was emptied, as after a save, no longer counts. */
    hasTyped: (): boolean =>
      [...touched]
        .filter((box) => box.isConnected)
        .reduce((sum, { value }) => sum + value.replace(SEPARATORS_AND_LAST_ZEROS, "").length, 0) >= WORTH_A_QUESTION,
  };
}

/** How the box of a dialog reports what is typed in it. */
export const TypingContext = createContext<((event: { readonly target: EventTarget }) => void) | undefined>(undefined);
