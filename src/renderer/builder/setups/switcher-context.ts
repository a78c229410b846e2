import type { ParamMap } from "#pattern/template/params.ts";
import type { StarterStyle } from "#pattern/template/styles.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import type { SetupActions } from "#ui/builder/setups/actions.ts";
import type { Setup } from "#ui/builder/setups/setup-record.ts";
import type { Setups } from "#ui/builder/setups/setups.ts";
import type { Thumbs } from "#ui/builder/thumbs/thumbs.ts";

export interface SetupsContext {
  readonly inst: Inst;
  readonly thumbs: Thumbs;
  readonly setups: Setups;
  readonly actions: SetupActions;
}

export interface SwitcherOptions {
  /** "apply" puts frames on the design, "new" starts a new one with them. */
  readonly mode?: "apply" | "new";
  readonly anchor?: HTMLElement;
  /** Open with the form that names a new setup. */
  readonly naming?: boolean;
}

/** A saved setup or a starter style. */
export type Row = { readonly key: string; readonly name: string; readonly params: ParamMap } & (
  | { readonly rec: Setup; readonly style?: undefined }
  | { readonly style: StarterStyle; readonly rec?: undefined }
);

export const keyOfSetup = ({ id }: Setup): string => `u:${id}`;

/** What the list and the footer ask of the open switcher. */
export interface SwitcherHost extends SetupsContext {
  highlight(key: string | undefined, scroll: boolean): void;
  choose(row: Row): void;
  close(giveFocusBack: boolean): void;
  focusSearch(): void;
  /** Clears the search and the tag filter, and highlights this setup. */
  reveal(setup: Setup): void;
}
