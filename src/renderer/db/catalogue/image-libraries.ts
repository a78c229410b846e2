import { combineLatest, map, type Observable } from "rxjs";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The image libraries that the brand's live fields and design layers name, each once and sorted. */
export function catalogueLibraries$(database: TillDatabase, brandId: string): Observable<readonly string[]> {
  // The index is named because the one on `fieldId` lacks the layers that are bound to no field.
  const query = { selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] } as const;
  return combineLatest([database.attribute_fields.find(query).$, database.design_layers.find(query).$]).pipe(
    map(([fields, layers]) => [...new Set([...fields, ...layers].flatMap((row) => row.imageLibrary || []))].sort()),
  );
}
