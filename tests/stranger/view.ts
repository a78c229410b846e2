/** What tests/pages/stranger.ts reports from inside the page. */

export interface Control {
  /** Its position in the last view, by which the page finds it again. */
  readonly index: number;
  readonly kind: "box" | "select" | "option" | "choice" | "link" | "button" | "surface";
  readonly name: string;
  /** Equal for controls that are built alike, such as the rows of a table. */
  readonly shape: string;
  /** A box's `type` and `inputmode`. */
  readonly accepts: string;
  readonly isEmpty: boolean;
  readonly isInvalid: boolean;
  readonly isPrimary: boolean;
  /** In the navigation or the header, which every screen has. */
  readonly isInFrame: boolean;
}

export interface View {
  readonly path: string;
  readonly language: string;
  /** The title of the top dialog. */
  readonly dialog: string | undefined;
  /** A menu, list or calendar is open. */
  readonly hasPopup: boolean;
  readonly isBusy: boolean;
  /** Something is marked as invalid, even if it is disabled or lies behind a popup. */
  readonly hasMarks: boolean;
  /** Those of the top popup or dialog, if one is open. */
  readonly controls: readonly Control[];
  /** Texts and labels that no earlier view had. */
  readonly newTexts: readonly string[];
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface StrangerInPage {
  look(): Promise<View>;
  /** Scrolls to a control. Returns `undefined` if it is gone or covered. */
  aim(index: number, across: number, down: number): Point | undefined;
  /** Clicks a button or selects a box's text, several times faster than the mouse. Returns false where `aim` fails. */
  tap(index: number): boolean;
  go(path: string): void;
  /** The serious and critical findings of axe-core. */
  audit(): Promise<readonly string[]>;
}
