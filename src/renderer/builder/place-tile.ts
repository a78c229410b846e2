import { t } from "#pattern/strings/lookup.ts";
import type { Store } from "#ui/builder/store/store.ts";

interface PlaceTileOptions {
  readonly itemId: string;
  readonly tileId: string;
  /** Leave the items linked with it as they are. */
  readonly only: boolean;
}

/** Puts a clicked or dropped tile on an item, and says so when that took the item out of its group. */
export function placeTile(
  store: Store,
  toast: (message: string) => void,
  { itemId, tileId, only }: PlaceTileOptions,
): void {
  if (!only || store.linkedOthers(itemId).length === 0) store.assign(itemId, tileId);
  else if (store.assignOnly(itemId, tileId)) toast(t("link.onlyToast", { label: store.item(itemId)?.label ?? "" }));
}
