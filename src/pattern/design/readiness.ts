import { foldCode } from "#pattern/design/answers.ts";
import { describeLinkGroups } from "#pattern/design/descriptions.ts";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { indexTiles } from "#pattern/design/tile-lookup.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";

/** The problems that keep a set from drawing a whole sheet at the till. */
export interface SetReadiness {
  readonly unboundGroups: number;
  /** Bound questions that are gone, or that take a typed code and name no library. */
  readonly fieldsWithoutLibrary: number;
  /** Fixed tiles that are gone, and choices that are no tile's code. */
  readonly codesWithoutTile: number;
}

export const isReady = (readiness: SetReadiness): boolean =>
  readiness.unboundGroups === 0 && readiness.fieldsWithoutLibrary === 0 && readiness.codesWithoutTile === 0;

/** Checks the groups on the sheet. A choice counts as known whichever library its tile is in. */
export function readinessOf(set: TappeSet, tiles: readonly TappeTile[], fields: readonly TappeField[]): SetReadiness {
  const { byId, byFoldedCode } = indexTiles(tiles);
  const aliases = new Set(set.codeAliases?.filter(({ tileId }) => byId.has(tileId)).map(({ code }) => foldCode(code)));
  const isKnown = (code: string) => byFoldedCode.has(foldCode(code)) || aliases.has(foldCode(code));

  const bindings = describeLinkGroups(emptyStateOf(set), "en").map(({ id }) =>
    set.groupBindings.find(({ groupId }) => groupId === id),
  );
  const questionIds = new Set(
    bindings.flatMap((binding) => (binding?.source === "field" ? [binding.fieldId ?? ""] : [])),
  );
  const questions = [...questionIds].map((id) => fields.find((field) => field.id === id));
  const missingFixed = bindings.filter((binding) => binding?.source === "fixed" && !byId.has(binding.tileId ?? ""));
  const missingChoices = questions.flatMap((question) =>
    question?.inputType === "SELECT" ? [...new Set(question.choices)].filter((choice) => !isKnown(choice)) : [],
  );
  return {
    unboundGroups: bindings.filter((binding) => !binding || binding.source === "none").length,
    fieldsWithoutLibrary: questions.filter(
      (question) => !question || (question.inputType === "TEXT" && question.imageLibrary === null),
    ).length,
    codesWithoutTile: missingFixed.length + missingChoices.length,
  };
}
