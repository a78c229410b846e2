/*
 * Drops files on the wrapper and checks that the browser's own handling is prevented each time,
 * while only the file with the design extension, in any letter case, is read.
 */
import { expect, test, vi } from "vitest";
import { installDrop } from "#ui/builder/project/file-actions.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

test("a dropped design file is opened, and no other file opens in the window", async () => {
  const onNotify = vi.fn<(message: string) => void>();
  const inst = anInstance({ onNotify });
  installDrop(inst);
  const drop = (...names: string[]) => {
    const files = names.map((name) => new File(['{"format":"tappe-design"}'], name));
    // It must be cancelable, or defaultPrevented would stay false whatever the handler does.
    const event = new Event("drop", { cancelable: true });
    inst.wrapper.dispatchEvent(Object.assign(event, { dataTransfer: { files, types: ["Files"] } }));
    return event.defaultPrevented;
  };
  expect(drop("a.png")).toBe(true);
  expect(drop("b.png", "a.TAPPE")).toBe(true);
  await vi.waitFor(() => expect(onNotify.mock.calls).toEqual([["This file holds no design.", {}]]));
});
