import { t } from "#pattern/strings/lookup.ts";

/** The group of the host's tiles, and of user tiles without one. No folder's name can begin with these characters. */
export const BUILTIN = "\u0000builtin";
export const NONE = "\u0001none";

export function groupName(group: string): string {
  if (group === BUILTIN) return t("lib.builtin");
  return group === NONE ? t("lib.ungrouped") : group;
}

/** "Set 9" comes before "Set 10"; case and accents are ignored. */
export const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

/** The side of a motif's thumbnail. */
export const MOTIF_PX = 72;

const OK_EXT = /\.(jpe?g|png|webp|tiff?|bmp)$/i;

export const ACCEPT = ".jpg,.jpeg,.png,.webp,.tif,.tiff,.bmp,image/jpeg,image/png,image/webp,image/tiff,image/bmp";

export const FORMAT = "tappe-library";

/** The only path data that a tile from a file may carry. */
export const PATH_OK = /^[MLCZ\d .,eE-]+$/;

export const isImageFile = ({ name }: { readonly name: string }): boolean => OK_EXT.test(name);

export const leaf = (path: string): string => path.split(/[\\/]/).findLast(Boolean) ?? "";

export const stem = (fileName: string): string => leaf(fileName).replace(/\.[^.]+$/, "");
