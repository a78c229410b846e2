import { t } from "#pattern/strings/lookup.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { logWarning } from "#ui/builder/log.ts";

/** Hands a JSON text to the host or downloads it. Resolves to false, after saying so, when that failed. */
export async function downloadText(inst: Inst, kind: string, text: string, fileName: string): Promise<boolean> {
  try {
    await inst.deliver(kind, text, fileName, "application/json");
    return true;
  } catch (error) {
    logWarning("save file", error);
    inst.pToast(t("proj.saveFail", { msg: messageOf(error) }));
    return false;
  }
}
