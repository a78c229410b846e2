import { newSetParams } from "#pattern/template/params.ts";
import { balochiSet, TEMPLATE_VERSION } from "#pattern/template/templates.ts";

/** What a new set starts with: the standard sheet, with nothing on it. */
export const blankSetContent = () => ({
  templateId: balochiSet.id,
  templateVersion: TEMPLATE_VERSION,
  params: Object.entries(newSetParams()).map(([key, value]) => ({ key, value })),
});
