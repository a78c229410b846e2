/** A screen's chunk failed to load. Unlike a render error, this lasts until the window is reloaded. */
export class ScreenChunkError extends Error {
  override readonly name = "ScreenChunkError";
  readonly screen: string;

  constructor(screen: string, cause: unknown) {
    super(`the chunk for the ${screen} screen could not be loaded`, { cause });
    this.screen = screen;
  }
}
