import { stat } from "node:fs/promises";
import { relative, sep } from "node:path";

/** True when the candidate is strictly inside the root. Any name that begins with two dots is refused too. */
export function isContainedIn(root: string, candidate: string): boolean {
  const path = relative(root, candidate);
  return path !== "" && !path.startsWith("..") && !path.startsWith(sep) && !/^[A-Za-z]:/.test(path);
}

export async function isReadableFile(candidate: string): Promise<boolean> {
  try {
    return (await stat(candidate)).isFile();
  } catch {
    return false;
  }
}
