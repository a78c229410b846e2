import { onTestFinished, vi } from "vitest";
import { appError } from "#shared/errors.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Makes the storage fail for the documents that `fails` picks, until the test ends. */
export function refuseWrites(
  database: TillDatabase,
  fails: (collection: string, document: Readonly<Record<string, unknown>>) => boolean,
  message = "The disk said no.",
) {
  const { validate } = database.model;
  const spy = vi
    .spyOn(database.model, "validate")
    .mockImplementation((collection, document) =>
      fails(collection, document as Record<string, unknown>)
        ? appError("STORAGE_UNAVAILABLE", message)
        : validate(collection, document),
    );
  // All test databases share one model.
  onTestFinished(() => spy.mockRestore());
  return spy;
}
