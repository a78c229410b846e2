import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { createSet } from "#ui/db/tappe/set-writes.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Creates a design with the standard sheet. The template is fetched only now. */
export async function createBlankDesign(
  database: TillDatabase,
  userId: string,
  named: { readonly name: string; readonly businessLine: BusinessLine; readonly makeDefault: boolean },
) {
  const { blankSetContent } = await import("#pattern/design/blank-set.ts");
  return createSet(database, userId, { ...named, ...blankSetContent() });
}
