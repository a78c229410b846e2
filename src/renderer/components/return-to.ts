/** Returns the return path from a navigation's state, if it is inside the application. Browsers read `/\` like `//`. */
export function returnToOf(state: unknown): string | undefined {
  if (typeof state !== "object" || state === null || !("returnTo" in state)) return undefined;
  const { returnTo } = state;
  return typeof returnTo === "string" && /^\/(?![/\\])/.test(returnTo) ? returnTo : undefined;
}
