/** A screen whose file the window could not read: unlike a screen that fails, it stays away until the window reloads. */
export class ScreenChunkError extends Error {
  override readonly name = "ScreenChunkError";
  readonly screen: string;

  constructor(screen: string, cause: unknown) {
    super(`the chunk for the ${screen} screen could not be loaded`, { cause });
    this.screen = screen;
  }
}
