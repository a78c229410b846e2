import { appError } from "#shared/errors.ts";
import { MIGRATIONS } from "#shared/migrations/migrations.ts";
import type { MigrationSteps } from "#shared/migrations/steps.ts";
import { ALL_SCHEMAS } from "#shared/registry/schemas.ts";

interface MigrationGap {
  readonly collection: string;
  readonly version: number;
  /** Versions that no step reaches. */
  readonly missing: readonly number[];
  /** Steps that can never run. */
  readonly unreachable: readonly number[];
}

type Versions = Readonly<Record<string, { readonly version: number }>>;

export function findMigrationGaps(
  migrations: Readonly<Record<string, MigrationSteps>> = MIGRATIONS,
  schemas: Versions = ALL_SCHEMAS,
): readonly MigrationGap[] {
  return Object.entries(migrations).flatMap(([collection, steps]) => {
    const version = schemas[collection]?.version ?? 0;
    const targets = Object.keys(steps).map(Number);
    const missing = Array.from({ length: version }, (_, index) => index + 1).filter((to) => !targets.includes(to));
    const unreachable = targets.filter((to) => to > version || to < 1).sort((a, b) => a - b);
    return missing.length + unreachable.length > 0 ? [{ collection, version, missing, unreachable }] : [];
  });
}

export function assertMigrationsAreComplete(gaps = findMigrationGaps()): void {
  if (gaps.length === 0) return;
  throw appError(
    "INTERNAL_ERROR",
    `Migration strategies do not match the schema versions: ${gaps.map(describe).join(". ")}. Every version from 1 to the schema's own must have exactly one strategy, and a migration must set every field the new schema needs — defaults are NOT applied.`,
  );
}

function describe({ collection, version, missing, unreachable }: MigrationGap): string {
  const clauses = [
    missing.length > 0 &&
      `no strategy for version ${missing.join(", ")} — the local store refuses this collection on the terminal`,
    unreachable.length > 0 &&
      `a strategy for version ${unreachable.join(", ")} that can never run, above the schema's ${version}`,
  ];
  return `${collection} (schema version ${version}): ${clauses.filter(Boolean).join("; ")}`;
}
