import { expect, test } from "vitest";
import { useBuilderPage } from "./builder-page.ts";

const builder = useBuilderPage();

/** Light beads on a dark ground as a JPEG, a ring on a transparent ground, and three pictures that cannot be traced. */
const TRACE_PICTURES = `(async () => {
  const picture = async (name, type, width, height, draw) => {
    const canvas = new OffscreenCanvas(width, height);
    draw(canvas.getContext("2d"));
    return new File([await canvas.convertToBlob({ type })], name);
  };
  const ring = (pen, x) => (pen.beginPath(), pen.arc(x, 50, 25, 0, 7), (pen.lineWidth = 12), pen.stroke());
  const strip = await picture("strip", "image/jpeg", 900, 100, (pen) => {
    pen.fillRect(0, 0, 900, 100);
    pen.strokeStyle = "white";
    for (let x = 45; x < 900; x += 90) ring(pen, x);
  });
  const motif = await picture("motif", "image/png", 100, 100, (pen) => ring(pen, 50));
  const blank = await picture("blank", "image/webp", 50, 50, () => {});
  const huge = new DataView(await motif.arrayBuffer());
  huge.setUint32(16, 40000);
  huge.setUint32(20, 40000);
  const files = [new File(["text"], "broken"), new File([huge], "huge"), blank, strip, motif];

  const pool = window.tracer.createPool();
  const trace = (file) => pool.run(file, "id", file.name).then(
    ({ kind, inverted, tile }) => [kind, inverted, tile.meta.periodPx, tile.paths.length],
    (error) => error.message,
  );
  const cancelled = trace(strip);
  pool.cancel();
  return Promise.all([cancelled, ...files.map(trace)]).finally(() => pool.cancel());
})()`;

test("real workers trace real pictures; a broken, huge or blank one fails alone with its reason", async () => {
  await builder.open("lang=en&standalone");
  expect(await builder.page.evaluate(TRACE_PICTURES)).toEqual([
    "cancelled",
    expect.stringContaining("decoded"),
    "picture too large",
    "no ink found",
    ["border", true, 90, 2],
    ["motif", false, 0, 2],
  ]);
});
