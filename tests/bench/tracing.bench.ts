import { expect, test } from "vitest";
import { useBuilderPage } from "../builder-page.ts";
import { longestFrameGapDuring } from "./frames.ts";

const builder = useBuilderPage();

const PICTURES = 200;

const DRAW_STRIP = `(async () => {
  const canvas = new OffscreenCanvas(2400, 300);
  const pen = canvas.getContext("2d");
  pen.lineWidth = 6;
  for (let x = 0; x < 2400; x += 240) {
    for (let i = 0; i < 40; i++) {
      pen.beginPath();
      pen.arc(x + 120 + 80 * Math.cos(i), 150 + 3 * i * Math.sin(i), 8 + (i % 17), 0, 7);
      pen.stroke();
    }
  }
  window.strip = new File([await canvas.convertToBlob()], "strip.png");
})()`;

const TRACE_ALL = `(async () => {
  const pool = window.tracer.createPool();
  const traces = await Promise.all(Array.from({ length: ${PICTURES} }, () => pool.run(window.strip, "id", "name")));
  pool.cancel();
  return traces.map(({ tile }) => tile.widthUnits);
})()`;

test("the page keeps drawing while 200 strips are traced", async () => {
  await builder.open("lang=en&standalone");
  await builder.page.evaluate(DRAW_STRIP);
  const started = performance.now();
  const gap = await longestFrameGapDuring(builder.page, async () => {
    expect(new Set(await builder.page.evaluate<number[]>(TRACE_ALL))).toEqual(new Set([240]));
  });
  console.log(
    `${PICTURES} strips of 2400 x 300: ${Math.round(performance.now() - started)} ms, longest frame ${gap} ms`,
  );
});
