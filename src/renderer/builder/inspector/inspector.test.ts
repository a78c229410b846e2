import { expect, it } from "vitest";
import { tileOf } from "#pattern/testing/sheets.ts";
import { createInspector } from "#ui/builder/inspector/inspector.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";
import { Thumbs } from "#ui/builder/thumbs/thumbs.ts";

it("shows a strip as it is now drawn, when only its picture has changed", () => {
  const inst = anInstance();
  const { store, wrapper } = inst;
  const inspector = createInspector(wrapper, {
    inst,
    thumbs: new Thumbs(inst),
    zoomToFrame() {},
    frames: () => undefined,
  });
  const lane = store.items[0]!;
  store.assign(lane.id, "a");
  store.selectLane(lane.id);
  const widths = [10, 20].map((width) => {
    store.baseTiles = [{ ...tileOf("a", 10, "M0 0L9 9Z"), widthUnits: width }];
    store.emit();
    inspector.render();
    return wrapper.querySelector<HTMLElement>(".tile-thumb")?.style.width;
  });
  expect(widths).toEqual(["14px", "27px"]);
});
