/** Which parts of the builder exist. A host overrides these one by one. */
export const DEFAULT_CHROME = {
  topbar: true,
  brand: true,
  units: true,
  undoRedo: true,
  help: true,
  exportButton: true,
  langSwitch: false,
  projectMenu: false,
  frames: false,
  strips: true,
  inspector: true,
  floatbar: true,
  frameBar: true,
  statusBar: true,
  startCard: true,
};

export type Chrome = Readonly<typeof DEFAULT_CHROME>;

const NOT_FOR_VIEWERS = { undoRedo: false, projectMenu: false, frames: false, strips: false };

export const chromeFor = (switches: Partial<Chrome> | undefined, readOnly: boolean): Chrome => ({
  ...DEFAULT_CHROME,
  ...switches,
  ...(readOnly && NOT_FOR_VIEWERS),
});
