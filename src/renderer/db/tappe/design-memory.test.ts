import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { standInForHost } from "#ui/testing/host.ts";

function startTill() {
  vi.resetModules();
  return import("#ui/db/tappe/design-memory.ts");
}

beforeEach(() => {
  localStorage.clear();
  standInForHost({});
});
afterEach(() => vi.unstubAllGlobals());

test("choices follow their lines through a restart, and go with their draft", async () => {
  const before = await startTill();
  before.rememberDesign("d1:old", "lotus");
  before.rememberDesign("d10:line", "rose");
  before.copyRememberedDesign("d1:old", "d1:copy");
  before.copyRememberedDesign("d1:old", "d1:new");
  before.rememberDesign("d1:old");

  const keys = ["d1:old", "d1:new", "d1:copy", "d10:line"];
  const after = await startTill();
  expect(keys.map(after.readRememberedDesign)).toEqual([undefined, "lotus", "lotus", "rose"]);
  after.forgetDraftDesigns("d1");
  expect(keys.map((await startTill()).readRememberedDesign)).toEqual([undefined, undefined, undefined, "rose"]);
});

test("the oldest of 201 choices goes, and repeating a choice neither renews it nor notifies", async () => {
  const { rememberDesign, readRememberedDesign, subscribeToDesignMemory } = await startTill();
  for (let line = 0; line < 200; line++) rememberDesign(`d:${line}`, "rose");
  const listener = vi.fn<() => void>();
  subscribeToDesignMemory(listener);

  rememberDesign("d:0", "rose");
  rememberDesign("d:unknown");
  expect(listener).not.toHaveBeenCalled();
  rememberDesign("d:200", "rose");
  expect(listener).toHaveBeenCalledOnce();
  expect(["d:0", "d:1", "d:200"].map(readRememberedDesign)).toEqual([undefined, "rose", "rose"]);
});

test.each(["{", "7", "[null]"])(
  "with %s in a storage that is also full, choices last until the window closes",
  async (stored) => {
    vi.stubGlobal("localStorage", {
      getItem: () => stored,
      setItem() {
        throw new Error("full");
      },
    });
    const { rememberDesign, readRememberedDesign } = await startTill();
    rememberDesign("d:line", "rose");
    expect(readRememberedDesign("d:line")).toBe("rose");
  },
);
