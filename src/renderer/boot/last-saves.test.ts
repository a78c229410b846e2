import { expect, test } from "vitest";
import { saveBeforeLeaving } from "#ui/boot/last-saves.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("the till waits for every save, also at the second quit after an update could not be installed", async () => {
  const held: boolean[] = [];
  const host = standInForHost({ "app:hold-quit": (request) => void held.push(request.held) });
  const running: (() => void)[] = [];
  const save = () => new Promise<void>((resolve) => running.push(resolve));
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const finishSaves = async () => {
    for (const finish of running.splice(0)) {
      expect(held.at(-1)).toBe(true);
      finish();
      await settle();
    }
  };

  const leaves = [saveBeforeLeaving(save), saveBeforeLeaving(save)];
  for (const quits of [1, 2]) {
    host.push("app:quitting", null);
    expect(running).toHaveLength(2);
    await finishSaves();
    expect(held.filter((isHeld) => !isHeld)).toHaveLength(quits);
  }

  const left = Promise.all(leaves.map((leave) => leave()));
  await finishSaves();
  await left;
  expect(held).toEqual([true, false, true, false, true, false]);
  host.push("app:quitting", null);
  expect(running).toEqual([]);
});
