/*
 * Holds the colours and fonts that the canvas painters share, and reads those that follow the
 * theme from the stylesheet.
 */
import { isRtl } from "#pattern/strings/lookup.ts";
import { FONT_EN, FONT_FA, hexA, TEAL } from "#ui/builder/canvas/constants.ts";

export const DARK = "#12162b";
export const LABEL = "#222f8a";
export const LINKED_LABEL = "#92400e";
export const LOCKED = "#b45309";

export const accent = (opacity: number): string => hexA(TEAL, opacity);

export const white = (opacity: number): string => hexA("#ffffff", opacity);

/**
 * The direction is asked on each call, so a change of language takes effect at the next painting.
 */
export const font = (weight = 400): string => `${weight} ${isRtl() ? FONT_FA : FONT_EN}`;

/** What lies around the paper follows the theme: the stylesheet sets these colours. What lies on it does not. */
export interface TableColours {
  readonly backdrop: string;
  readonly accent: string;
  readonly ruler: string;
  /**
   * Reads the same variable as `ruler`; just the fallback differs, being opaque.
   */
  readonly rulerCorner: string;
  readonly rulerEdge: string;
  readonly tick: string;
  readonly number: string;
}

export const LIGHT_BACKDROP = "#e4e7ee";

/**
 * Returns plain strings, so it must be called again after a change of theme.
 */
export function tableColoursOf(canvas: Element): TableColours {
  const style = getComputedStyle(canvas);
  // An unset property reads as an empty string, not undefined, hence `||`.
  const colour = (name: string, light: string) => style.getPropertyValue(`--sheet-${name}`) || light;
  return {
    backdrop: colour("backdrop", LIGHT_BACKDROP),
    accent: colour("accent", TEAL),
    ruler: colour("ruler", "rgba(250,251,252,.96)"),
    rulerCorner: colour("ruler", "#fafbfc"),
    rulerEdge: colour("ruler-edge", "#e4e7ea"),
    tick: colour("tick", "#a3abb0"),
    number: colour("number", "#69737a"),
  };
}
