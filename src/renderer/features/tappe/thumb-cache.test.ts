import { afterEach, expect, test, vi } from "vitest";
import { createThumbCache } from "#ui/features/tappe/thumb-cache.ts";
import { standInForHost } from "#ui/testing/host.ts";

afterEach(() => void vi.restoreAllMocks());

function start() {
  standInForHost({});
  const cache = createThumbCache();
  const drawn: string[] = [];
  function show(key: string) {
    const shown = new AbortController();
    const draw = async () => {
      drawn.push(key);
      if (key === "broken") throw new Error("no sheet");
      return new Blob([key]);
    };
    return { thumb: cache.hold(key, draw, shown.signal), hide: () => shown.abort() };
  }
  return { drawn, show };
}

test("a picture is drawn once, also when it fails, and not at all if it is hidden before its turn", async () => {
  const { drawn, show } = start();
  const [first, gone, second, broken] = [show("a"), show("gone"), show("a"), show("broken")];
  gone.hide();
  expect((await first.thumb)?.url).toMatch(/^blob:/);
  expect(await second.thumb).toBe(await first.thumb);
  expect(await gone.thumb).toBeUndefined();
  expect(await broken.thumb).toMatchObject({ url: undefined });
  await show("broken").thumb;
  expect(drawn).toEqual(["a", "broken"]);
});

test("a full cache gives up only pictures that nobody shows", async () => {
  const { show } = start();
  const revoke = vi.spyOn(URL, "revokeObjectURL");
  const shown = Array.from({ length: 70 }, (_, n) => show(String(n)));
  const thumbs = await Promise.all(shown.map(({ thumb }) => thumb));
  expect(revoke).not.toHaveBeenCalled();
  shown[5]?.hide();
  await show("one more").thumb;
  expect(revoke.mock.calls).toEqual([[thumbs[5]?.url]]);
});
