import { expect, test, vi } from "vitest";
import { canvasOf } from "../builder-canvas.ts";
import { useBuilderPage } from "../builder-page.ts";
import { PLAIN_TILES, STITCHED_TILES } from "../sample-tiles.ts";
import { recordWait } from "./waits.ts";

// The page is built as the till's is. For development, React would mount the builder twice.
vi.stubEnv("NODE_ENV", "production");
const builder = useBuilderPage();
const canvas = canvasOf(builder);

const FRAMES = 120;

/**
 * Presses at a place of the sheet and moves there and back. Returns the times between the frames, shortest first,
 * and the processor time of a frame, which a busy machine distorts less: compare it with that of a pan.
 * The moves are made in the page, one in every frame: sent from here they would leave every other frame idle.
 */
async function sweep(place: string, dx: number, dy: number): Promise<{ times: number[]; work: number }> {
  const { mouse } = builder.page;
  await canvas.rest();
  const { x, y } = await canvas.pointAt(place);
  await mouse.move(x, y);
  await mouse.down();
  const session = await builder.page.context().newCDPSession(builder.page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const times = await builder.page.evaluate<number[]>(`(async () => {
    const stamps = [];
    for (let frame = 0; frame <= ${FRAMES}; frame++) {
      const share = 1 - Math.abs((2 * frame) / ${FRAMES} - 1.01);
      const at = { clientX: ${x} + share * ${dx}, clientY: ${y} + share * ${dy} };
      window.sheetView.canvas.dispatchEvent(new PointerEvent("pointermove", { pointerId: 1, ...at }));
      stamps.push(await new Promise(requestAnimationFrame));
    }
    return stamps.slice(1).map((stamp, index) => stamp - stamps[index]);
  })()`);
  const { metrics } = await session.send("Performance.getMetrics");
  await session.detach();
  await mouse.up();
  const busySeconds = metrics.find(({ name }) => name === "TaskDuration")?.value ?? NaN;
  return { times: times.sort((a, b) => a - b), work: (busySeconds * 1000) / FRAMES };
}

test("the builder opens with 2,000 tiles", async () => {
  await builder.open("lang=fa&filled&tiles=2000");
  await builder.page.locator(".tile-card canvas[style]").first().waitFor();
  await builder.settle();
  // From the start of the navigation: the scripts are loaded, the sheet is painted and the first thumbnails are drawn.
  const elapsed = await builder.page.evaluate<number>("performance.now()");
  const cards = await builder.page.locator(".tile-card").count();
  console.log(`opened in ${elapsed.toFixed(0)} ms, with ${cards} cards`);
  recordWait("Patterns: the builder opens with 2,000 tiles", { any: elapsed }, 1000);
  expect(elapsed).toBeLessThan(1000);
  expect(cards).toBeLessThan(30);
});

test.each([
  ["plain tiles", PLAIN_TILES],
  ["tiles of 2,000 points", STITCHED_TILES],
])("frames while dragging and panning, out of 2,000 tiles: %s", async (name, tiles) => {
  await builder.open("lang=fa&tiles=2000");
  await builder.run(`store.edit((state) => void (state.groupAssignments = ${JSON.stringify(tiles)}))`);
  await builder.run("store.selectFrame('jeeg')");
  const runs = {
    "yoke's height": await sweep("knob('jeeg.h')", 0, 90),
    "yoke's width, which moves every piece": await sweep("knob('jeeg.w')", 40, 0),
    pan: await sweep("({ x: -40, y: 600 })", 240, 120),
  };
  expect(await builder.run("store.version"), "the knobs were taken").toBeGreaterThan(1.8 * FRAMES);
  await builder.page.mouse.wheel(0, -800);
  const all = { ...runs, "pan, enlarged": await sweep("({ x: -10, y: 600 })", 240, 120) };

  for (const [what, { times, work }] of Object.entries(all)) {
    const at = (share: number) => times[Math.ceil(times.length * share) - 1]!;
    const figures = [0.5, 0.95, 1].map((share) => at(share).toFixed(0)).join(" / ");
    console.log(`${name}, ${what}: median / 95 % / longest ${figures} ms, ${work.toFixed(1)} ms of work`);
    expect.soft(at(0.95), what).toBeLessThan(33);
  }
});
