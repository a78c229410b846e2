import type { Archive } from "#dev/head-office/archive.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { Cashier } from "../cashier.ts";
import { laterScenes } from "../screenshots/later-scenes.ts";
import { DESIGN_SCENES, dialogScenes, play, recordsIn, type Scene } from "../screenshots/scenes.ts";
import type { Stranger } from "./stranger.ts";

/** Uses the current records, because the stranger may have cancelled the order that an earlier scene showed. */
function scenesOf(archive: Archive): Scene[] {
  const records = recordsIn(archive);
  const designScenes = archive.all("tappe_sets").length > 0 ? DESIGN_SCENES : [];
  return [...dialogScenes(records), ...laterScenes(records), ...designScenes];
}

export const sceneNames = (archive: Archive): string[] => scenesOf(archive).map(({ name }) => name);

/** Plays the scene, after those that it goes on from. */
export async function leadTo(name: string, cashier: Cashier, stranger: Stranger): Promise<void> {
  const scenes = scenesOf(cashier.till.office.archive);
  const upToIt = scenes.slice(0, scenes.findIndex((scene) => scene.name === name) + 1);
  for (const scene of upToIt.slice(upToIt.findLastIndex(({ path }) => path !== undefined))) {
    if (scene.path !== undefined) {
      // Go to another screen first, so that this one is mounted anew.
      await stranger.open(ROUTES.myPay.path);
      await stranger.open(scene.path);
    }
    await play(scene, cashier);
  }
}
