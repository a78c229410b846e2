import { t } from "#pattern/strings/lookup.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import { formatLen } from "#ui/builder/units.ts";

/** The selection in words, for screen readers. */
export function announcementOf(scene: Scene): string {
  const { selectedItem: item, selectedFrame: frame } = scene;
  const { multiIds, unit } = scene.data;
  if (multiIds.length > 1) return t("stage.picked", { n: multiIds.length });
  if (item) {
    const where = frame ? t("stage.selectedIn", { frame: frame.label }) : "";
    return t("stage.selectedLane", { label: item.label, where, n: scene.linkedWith(item).length });
  }
  if (!frame) return "";
  const { label, inner } = frame;
  const workspace = inner ? t("stage.workspaceBy", { w: formatLen(inner.w, unit), h: formatLen(inner.h, unit) }) : "";
  return t("stage.selectedFrame", { label }) + workspace;
}
