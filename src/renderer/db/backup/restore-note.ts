import { invoke } from "#bridge/page/client.ts";

const KEY = "data-restored";

/** Reloads the window after its data was restored. */
export function reloadRestored(): Promise<void> {
  sessionStorage.setItem(KEY, "1");
  return invoke("backup:reload");
}

/** Whether the window was reloaded because its data was restored. Only the first call returns true. */
export function takeRestoreNote(): boolean {
  const isNoted = sessionStorage.getItem(KEY) !== null;
  sessionStorage.removeItem(KEY);
  return isNoted;
}
