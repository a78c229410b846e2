import { type GroupBinding, isActiveDefault, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { appError } from "#shared/errors.ts";
import { createTappeSetSchema } from "#shared/inputs/tappe-sets.ts";
import { compareText } from "#shared/utils/compare-text.ts";
import type { Shown } from "#ui/db/acting.ts";
import { createdBy, patchWithAudit } from "#ui/db/audit.ts";
import { type DesignLists, mergeDesigns } from "#ui/db/merge/design-lists.ts";
import type { WriteSteps } from "#ui/db/store/collection-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { lineSetsQuery } from "#ui/db/tappe/reads.ts";
import { ofBrand, runWrite, type TappeWriteResult, type TappeWriteContext } from "#ui/db/tappe/write-result.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* Each write is one transaction with its checks, so a failure never leaves a line without its default. */

const CONTENT_FIELDS = [
  "name",
  "templateId",
  "templateVersion",
  "params",
  "groupBindings",
  "paramBindings",
  "linkMap",
  "locked",
  "codeAliases",
  "unit",
  "includeOutlines",
  "exportOptions",
] as const;

type SetContent = Pick<TappeSet, (typeof CONTENT_FIELDS)[number]>;

export type NewSet = Partial<SetContent> &
  Pick<TappeSet, "name" | "businessLine" | "templateId" | "templateVersion"> & { readonly makeDefault?: boolean };

/** `exportOptions: null` removes them. */
export type SetChanges = Partial<Omit<SetContent, "exportOptions">> & {
  readonly exportOptions?: TappeSet["exportOptions"] | null;
};

type SetResult = Promise<TappeWriteResult<TappeSet>>;
type Sets = WriteSteps<"tappe_sets">;

export const createSet = (database: TillDatabase, userId: string, input: NewSet): SetResult =>
  runWrite("set create", database, userId, (scope) =>
    database.write(["tappe_sets"], function* ({ tappe_sets: sets }) {
      const { name, businessLine, templateId, templateVersion } = input;
      const set: TappeSet = {
        ...createdBy(scope.actor),
        deletedAt: "",
        brandId: scope.brandId,
        name,
        businessLine,
        templateId,
        templateVersion,
        params: [],
        groupBindings: [],
        paramBindings: [],
        linkMap: [],
        locked: [],
        unit: "mm",
        includeOutlines: false,
        ...patchOf(input),
        isDefault: input.makeDefault === true,
        active: true,
      };
      yield* assertNameFree(sets, set);
      assertShape(set);
      const groupBindings = set.isDefault ? yield* takeOverDefault(sets, set, scope) : set.groupBindings;
      return yield* sets.insert({ ...set, groupBindings: liveGroupBindings({ ...set, groupBindings }) });
    }),
  );

/**
 * A retired set can be saved too. With `seen`, the content that the changes were made to, entries that were changed
 * elsewhere since are kept: another till's new link group would otherwise lose its strip.
 */
export const saveSet = (
  database: TillDatabase,
  userId: string,
  setId: string,
  changes: SetChanges,
  { seen }: Shown<DesignLists> = {},
): SetResult =>
  changeSet("set save", database, userId, setId, function* (sets, stored, scope) {
    const patch = patchOf(seen ? { ...changes, ...mergeDesigns({ ...seen, ...changes }, stored, seen) } : changes);
    const candidate = { ...stored, ...patch };
    if (candidate.name !== stored.name) yield* assertNameFree(sets, candidate);
    assertShape(candidate);
    return yield* patchWithAudit(sets, setId, { ...patch, groupBindings: liveGroupBindings(candidate) }, scope.actor);
  });

/** Clears the line's other defaults even if this set is already one, because replication can leave two. */
export const setDefault = (database: TillDatabase, userId: string, setId: string): SetResult =>
  changeSet("set default", database, userId, setId, function* (sets, stored, scope) {
    if (!stored.active) {
      const params = { collection: "tappe_sets", invariant: "tappe_set_retired_cannot_default" };
      throw appError("INVARIANT_VIOLATED", "A retired set cannot be the default.", params);
    }
    const groupBindings = yield* takeOverDefault(sets, stored, scope);
    return stored.isDefault
      ? stored
      : yield* patchWithAudit(sets, setId, { isDefault: true, groupBindings }, scope.actor);
  });

/** Retiring the default leaves the line without one. */
export const retireSet = (database: TillDatabase, userId: string, setId: string): SetResult =>
  changeSet("set retire", database, userId, setId, function* (sets, stored, scope) {
    return stored.active
      ? yield* patchWithAudit(sets, setId, { active: false, isDefault: false }, scope.actor)
      : stored;
  });

/** The restored set is never the default, even if a merge left that flag on it. */
export const restoreSet = (database: TillDatabase, userId: string, setId: string): SetResult =>
  changeSet("set restore", database, userId, setId, function* (sets, stored, scope) {
    if (stored.active) return stored;
    yield* assertNameFree(sets, stored);
    return yield* patchWithAudit(sets, setId, { active: true, isDefault: false }, scope.actor);
  });

function changeSet(
  phrase: string,
  database: TillDatabase,
  userId: string,
  id: string,
  steps: (sets: Sets, stored: TappeSet, scope: TappeWriteContext) => Steps<TappeSet>,
): SetResult {
  return runWrite(phrase, database, userId, (scope) =>
    database.write(["tappe_sets"], function* ({ tappe_sets: sets }) {
      return yield* steps(sets, ofBrand(yield* sets.get(id), scope, { collection: "tappe_sets", id }), scope);
    }),
  );
}

/** Keeps the content fields that are given. `null` becomes `undefined`, which removes a field. */
function patchOf(changes: SetChanges): Partial<SetContent> {
  const given = CONTENT_FIELDS.filter((field) => changes[field] !== undefined);
  return {
    ...Object.fromEntries(given.map((field) => [field, changes[field] ?? undefined])),
    ...(changes.name !== undefined && { name: changes.name.trim() }),
  };
}

function* assertNameFree(sets: Sets, set: TappeSet): Steps<void> {
  const keyOf = ({ name }: TappeSet) => name.trim().toLowerCase();
  const line = yield* sets.find(lineSetsQuery(set));
  if (line.some((other) => other.active && other.id !== set.id && keyOf(other) === keyOf(set))) {
    throw appError("DUPLICATE", "Another set of this line has that name.", { collection: "tappe_sets", field: "name" });
  }
}

function assertShape(candidate: TappeSet): void {
  const [problem] = createTappeSetSchema.safeParse(candidate).error?.issues ?? [];
  if (!problem) return;
  throw appError("VALIDATION_FAILED", problem.message, {
    field: String(problem.path[0] ?? "document"),
    constraint: problem.message || "invalid",
  });
}

/**
 * Releases the line's other defaults, and returns the bindings of the new one. Only the default's question chooses among
 * designs: without it, every answer would draw the new default.
 */
function* takeOverDefault(sets: Sets, set: TappeSet, { actor }: TappeWriteContext): Steps<GroupBinding[]> {
  const others = (yield* sets.find(lineSetsQuery(set))).filter(({ id }) => id !== set.id);
  const released = others.filter(isActiveDefault);
  for (const { id } of released) yield* patchWithAudit(sets, id, { isDefault: false }, actor);
  // The former default may have been retired first. It is the last one that was, as far as can be told.
  const retired = others.filter(({ active }) => !active).sort((a, b) => compareText(b.updatedAt, a.updatedAt));
  const former = released.length > 0 ? released : retired;
  const choosing = [set, ...former].flatMap(({ groupBindings }) => groupBindings.filter(isSetChoice));
  return [...set.groupBindings.filter((binding) => !isSetChoice(binding)), ...choosing.slice(0, 1)];
}

const isSetChoice = ({ groupId }: GroupBinding) => groupId === TAPPE_SET_CHOICE_GROUP;
