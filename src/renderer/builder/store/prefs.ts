import { type LocalStore, lsGet } from "#ui/builder/env/persistence.ts";

export const PREFS_KEY = "tappe.prefs.v2";

export const WHEEL_MODES = ["auto", "zoom", "pan"] as const;
export type WheelMode = (typeof WHEEL_MODES)[number];

/** One user's view preferences. Call `store.savePrefs()` after changing one. */
export interface Prefs {
  /** One drop has filled a linked group, and was explained. */
  onboarded: boolean;
  viewOutlines: boolean;
  wheel?: WheelMode;
  /** Which sections are open, and which hints were shown. */
  sec?: Record<string, boolean>;
  /** Which side panels are folded. */
  fold?: { strips?: boolean; insp?: boolean };
}

export const loadPrefs = (local: LocalStore | undefined): Prefs => ({
  onboarded: false,
  viewOutlines: true,
  ...(lsGet(local, PREFS_KEY) as Partial<Prefs> | null),
});
