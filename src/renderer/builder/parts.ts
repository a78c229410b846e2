import type { Inst } from "#ui/builder/env/inst.ts";
import type { Renderers } from "#ui/builder/shell/refresh.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";

/** What the mount needs of the canvas and the panels. */
export interface Parts extends Renderers {
  pickFrame(number: number): void;
  /** Selects an item and zooms to its piece. */
  jumpTo(itemId: string): void;
  highlight(itemId: string | null): void;
  /** Runs once the host's tiles are in place. It checks `inst.disposed` after every wait. */
  start(): Promise<void>;
}

/** Creates the canvas and the panels whose elements exist. The order of creation is the order in which they hear keys. */
export function createParts(inst: Inst, _refs: Refs): Parts {
  const { store } = inst;
  return {
    render() {},
    startStyles: () => undefined,
    pickFrame: (number) => store.selectFrame(store.frames[number - 1]?.id ?? null),
    jumpTo: (itemId) => store.selectLane(itemId),
    highlight() {},
    async start() {
      inst.raf(() => inst.fit());
    },
  };
}
