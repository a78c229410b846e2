/*
 * Draws a small diagram of a frame, with one rectangle for its outside and one for the space
 * within, beside three lines of text. The elements are made once; the live update then reads the
 * frame from the store and only changes attributes and texts.
 */
import { t } from "#pattern/strings/lookup.ts";
import { h, setText } from "#ui/builder/dom.ts";
import { sizeWithUnit, type View } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { sizeText, unitLabel } from "#ui/builder/units.ts";

const SVG = "http://www.w3.org/2000/svg";
const BOX = { width: 120, height: 84 };
/**
 * The largest size of the drawn frame. It is 10 less than the box both ways, which leaves a margin
 * of at least 5 on each side.
 */
const ROOM = { width: 110, height: 74 };

/** A frame with the space that its lanes leave free. */
export function workspace({ store, live }: View, frameId: string): HTMLElement {
  const drawing = document.createElementNS(SVG, "svg");
  drawing.setAttribute("viewBox", `0 0 ${BOX.width} ${BOX.height}`);
  drawing.setAttribute("aria-hidden", "true");
  const addRect = () => drawing.appendChild(document.createElementNS(SVG, "rect"));
  const [outerRect, innerRect] = [addRect(), addRect()];
  const [head, size, foot] = [h("small"), h("b"), h("small")];

  keepLive(live, () => {
    const frame = store.frame(frameId);
    // If the store has no such frame, the last drawing and texts stay as they are.
    if (!frame) return;
    const { outer, inner } = frame;
    const { unit } = store.state;
    // The tighter direction decides, so the proportions are kept. An outer size of 22 by 10 gives
    // min(5, 7.4) = 5 and is drawn 110 by 50, with its corner at 5, 17.
    const scale = Math.min(ROOM.width / outer.w, ROOM.height / outer.h);
    const place = (element: SVGRectElement, rect: typeof outer) => {
      const x = BOX.width / 2 + (rect.x - outer.x - outer.w / 2) * scale;
      const y = BOX.height / 2 + (rect.y - outer.y - outer.h / 2) * scale;
      const attributes = { x, y, width: rect.w * scale, height: rect.h * scale };
      for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
    };
    place(outerRect, outer);
    if (inner) place(innerRect, inner);
    innerRect.toggleAttribute("hidden", !inner);
    setText(head, t(inner ? "insp.ws.sub" : "insp.ws.allStrip"));
    setText(size, inner ? sizeWithUnit(store, inner.w, inner.h) : t("insp.ws.none"));
    setText(foot, t("insp.ws.frame", { wh: sizeText(outer.w, outer.h, unit), u: unitLabel(unit) }));
  });
  return h("div", { class: "workspace" }, drawing, h("div", null, head, size, foot));
}
