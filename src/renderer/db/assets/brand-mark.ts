import { log } from "#bridge/page/client.ts";
import { ASSET_ATTACHMENT_ID } from "#shared/constants/assets.ts";
import { toAppError } from "#shared/errors.ts";
import { filesOf } from "#ui/db/replication/files.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Cached by asset id, including logos that were not found. A new logo has a new id. */
const marks = new Map<string, Promise<string | undefined>>();

/** Returns the brand's logo as a data URL. Never rejects, because a paper can be printed without its logo. */
export async function loadBrandMark(
  database: TillDatabase,
  logo: { readonly assetId: string } | undefined,
): Promise<string | undefined> {
  if (!logo) return undefined;
  const mark = marks.get(logo.assetId) ?? readBrandMark(database, logo.assetId);
  marks.set(logo.assetId, mark);
  return mark;
}

async function readBrandMark(database: TillDatabase, assetId: string): Promise<string | undefined> {
  try {
    if (!(await database.assets.get(assetId))) {
      log.info("print", "Brand logo asset has not replicated to this terminal yet", { assetId });
      return undefined;
    }
    const files = await filesOf(database, "assets", assetId);
    const all = Object.values(files);
    const file = files[ASSET_ATTACHMENT_ID] ?? (all.length === 1 ? all[0] : undefined);
    if (file?.data) return `data:${file.type || "image/png"};base64,${file.data}`;
    log.warn("print", "Brand logo document has replicated but its binary has not", { assetId });
  } catch (error) {
    log.error("print", "Brand logo could not be read", { assetId, reason: toAppError(error).message });
  }
  return undefined;
}
