/** Put it on the input in which a page or a dialog takes what is scanned. `useScannerKeys` finds it there. */
export const SCAN_BOX = { "data-scan-box": "" } as const;

/** Put it on the control that brings the page's scan box back, if something else can stand in its place. */
export const SHOWS_SCAN_BOX = { "data-shows-scan-box": "" } as const;

/** Whether the key types a character, as every key of a scan does. A space presses a button. */
export const typesText = ({
  key,
  ctrlKey,
  altKey,
  metaKey,
}: Pick<KeyboardEvent, "key" | "ctrlKey" | "altKey" | "metaKey">): boolean =>
  key.length === 1 && key !== " " && !ctrlKey && !altKey && !metaKey;
