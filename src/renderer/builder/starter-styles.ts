/*
 * Looks up the starter styles' texts on each call, so they follow the current language, and finds
 * the style that the design matches.
 */
import { t } from "#pattern/strings/lookup.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { type StarterStyle, STYLES } from "#pattern/template/styles.ts";
import type { Store } from "#ui/builder/store/store.ts";

export const styleLabel = ({ id }: StarterStyle): string => t(`style.${id}.label`);

export const styleDesc = ({ id }: Pick<StarterStyle, "id">): string => t(`style.${id}.desc`);

export const styleTip = (style: StarterStyle): string => `${styleLabel(style)}: ${styleDesc(style)}`;

/** The design's own sizes in that style. */
export const starterParams = (store: Store, { params }: StarterStyle): ParamMap => ({
  ...store.state.params,
  ...params,
});

/** Returns the most specific of the styles that the design matches. */
export function activeStyle(store: Store): StarterStyle | undefined {
  const size = ({ params }: StarterStyle) => Object.keys(params).length;
  // Several styles can match at once: of two with 2 and 5 parameters, the one with 5 wins. A tie
  // goes to the earlier in `STYLES`.
  return STYLES.filter(({ params }) => store.matchesPreset(params)).sort((a, b) => size(b) - size(a))[0];
}
