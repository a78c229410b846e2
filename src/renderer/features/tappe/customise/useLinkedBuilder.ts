import { useCallback, useMemo, useState, useSyncExternalStore } from "react";
import { describeLinkGroups, describeParams, type LinkGroupInfo } from "#pattern/design/descriptions.ts";
import { followBuilder, rebindGroup, startEditing } from "#pattern/design/edited-set.ts";
import { sampleTileFor } from "#pattern/design/editing.ts";
import { engineLibrary } from "#pattern/design/engine-tiles.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, isActiveDefault, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { BuilderHostProps } from "#ui/builder/BuilderHost.tsx";
import type { BuilderHandle } from "#ui/builder/mount.ts";
import { completeState, defaultParams } from "#ui/builder/store/state.ts";
import { useTheme } from "#ui/components/theme.tsx";
import type { TillLinks } from "#ui/features/tappe/customise/design-payload.ts";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { usePatternLang } from "#ui/features/tappe/tappe-reads.ts";

interface LinkedBuilderSources {
  readonly set: TappeSet;
  /** Read once. */
  readonly initialState: SetState;
  readonly tiles: readonly TappeTile[];
  readonly fields: readonly TappeField[];
  /** Key the `BuilderHost` by it. The new builder starts from what was edited so far. */
  readonly readOnly?: boolean;
}

/** Filled in as the builder would do, so that the builder's defaults never count as an edit. */
export const openingState = (state: SetState): SetState => completeState(state, defaultParams());

/** Keeps a builder and the till links panel beside it in step. Returns the props of both, and what was edited. */
export function useLinkedBuilder({ set, initialState, tiles, fields, readOnly = false }: LinkedBuilderSources) {
  const lang = usePatternLang();
  const theme = useTheme().theme === "dark" ? "dark" : "light";
  const [handle, setHandle] = useState<BuilderHandle | null>(null);
  const [edited, setEdited] = useState(() => startEditing(initialState, liveGroupBindings(set)));
  const [paramBindings, setParamBindings] = useState(set.paramBindings);
  const [codeAliases, setCodeAliases] = useState(set.codeAliases ?? []);
  const { state, groupBindings } = edited;

  const library = useMemo(() => engineLibrary(tiles), [tiles]);
  const activeTileIds = useMemo(() => new Set(library.tiles.map(({ id }) => id)), [library]);
  const params = useMemo(() => describeParams(set.templateId, lang), [set.templateId, lang]);
  // A drag reports on every frame, and seldom changes the groups.
  const groupsText = useMemo(() => JSON.stringify(describeLinkGroups(state, lang)), [state, lang]);
  const groups = useMemo(() => JSON.parse(groupsText) as LinkGroupInfo[], [groupsText]);

  const subscribe = useCallback((listener: () => void) => handle?.store.subscribe(listener) ?? (() => {}), [handle]);
  const showLinks = useSyncExternalStore(subscribe, () => handle?.store.showLinks ?? false);
  const selectedId = useSyncExternalStore(subscribe, () => handle?.store.selectedLaneId ?? "");

  const groupActions = useMemo(
    () => ({
      onGroupBinding(groupId: string, binding: GroupBinding | null) {
        const group = groups.find(({ id }) => id === groupId);
        const [itemId] = group?.itemIds ?? [];
        if (group && itemId) {
          const field = fields.find(({ id }) => id === binding?.fieldId);
          handle?.store.assign(itemId, binding?.tileId ?? sampleTileFor(group, field, tiles)?.id);
        }
        setEdited((before) => rebindGroup(before, groupId, binding));
      },
      onHoverGroup: (group: LinkGroupInfo | null) => handle?.highlight(group?.itemIds[0]),
      onPickGroup: (group: LinkGroupInfo) => handle?.store.selectLane(group.itemIds[0] ?? null),
    }),
    [handle, groups, fields, tiles],
  );

  const builder: BuilderHostProps = {
    initialState: state,
    readOnly,
    library,
    lang,
    theme,
    onReady(ready) {
      setHandle(ready);
      setEdited((before) => startEditing(before.state, before.groupBindings));
    },
    onChange(reported) {
      const change = { state: structuredClone(reported), step: handle?.store.step ?? 0 };
      setEdited((before) => followBuilder(before, change, activeTileIds));
    },
  };
  const links: TillLinks = useMemo(
    () => ({ groupBindings, paramBindings, codeAliases }),
    [groupBindings, paramBindings, codeAliases],
  );
  const panel: TillLinksPanelProps = {
    ...links,
    ...groupActions,
    groups,
    params,
    fields,
    tiles,
    showLinks,
    activeGroupId: groups.find(({ itemIds }) => itemIds.includes(selectedId))?.id ?? null,
    readOnly,
    isDefault: isActiveDefault(set),
    onShowLinks: (isShown) => handle?.store.setShowLinks(isShown),
    onAliases: setCodeAliases,
    onParamBinding: (paramKey, fieldId) =>
      setParamBindings((bindings) => [
        ...bindings.filter((binding) => binding.paramKey !== paramKey),
        ...(fieldId ? [{ paramKey, fieldId }] : []),
      ]),
  };
  return { builder, panel, state, links };
}
