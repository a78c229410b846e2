/*
 * Joins a design editor to two React views that change the same design: the pattern builder and
 * the till links panel. The builder reports each change through `onChange`, the editor follows it,
 * and this hook renders again from the editor's state. Group titles and rows are derived from that
 * state, while panel visibility and the selected lane are read from the builder's own store. That
 * store exists only after `onReady`, so each use of `handle` copes with null until then. Binding
 * changes from the panel go to the editor, whereas hovering and picking go to the builder.
 */
import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { describeLinkGroups, describeParams, type LinkGroupInfo } from "#pattern/design/descriptions.ts";
import { sampleTileFor } from "#pattern/design/editing.ts";
import { engineLibrary } from "#pattern/design/engine-tiles.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { type GroupBinding, isActiveDefault } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { BuilderHostProps } from "#ui/builder/BuilderHost.tsx";
import type { BuilderHandle } from "#ui/builder/mount.ts";
import { useCountry } from "#ui/components/country.ts";
import { useTheme } from "#ui/components/theme.tsx";
import { byCode } from "#ui/features/tappe/by-code.ts";
import type { DesignEditor } from "#ui/features/tappe/customise/design-editor.ts";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { usePatternLang } from "#ui/features/tappe/tappe-reads.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface LinkedBuilderSources {
  readonly editor: DesignEditor;
  readonly set: TappeSet;
  readonly tiles: readonly TappeTile[];
  readonly fields: readonly TappeField[];
  /** Key the `BuilderHost` by it. The new builder starts from what was edited so far. */
  readonly readOnly?: boolean;
}

/** Returns the props of a builder and of the till links panel beside it, which both work on `editor`. */
export function useLinkedBuilder({ editor, set, tiles, fields, readOnly = false }: LinkedBuilderSources) {
  const t = useStrings();
  const country = useCountry();
  const lang = usePatternLang();
  const theme = useTheme().theme === "dark" ? "dark" : "light";
  const [handle, setHandle] = useState<BuilderHandle | null>(null);
  const { state, links } = useSyncExternalStore(editor.subscribe, editor.current);

  const listed = useMemo(() => tiles.toSorted(byCode), [tiles]);
  // Built from the sorted list and memoised, so the builder gets the same library object until
  // `tiles` changes.
  const library = useMemo(() => engineLibrary(listed), [listed]);
  useEffect(() => editor.setTiles(tiles), [editor, tiles]);
  const params = useMemo(() => describeParams(set.templateId, lang), [set.templateId, lang]);
  // A drag reports on every frame, and seldom changes the groups.
  const groupsText = useMemo(() => JSON.stringify(describeLinkGroups(state, lang)), [state, lang]);
  // Parsed from the text and not taken from the description itself, so `groups` keeps its identity
  // while the text is equal. `groupActions` depends on it, and memoised rows would otherwise draw
  // again on each report.
  const groups = useMemo(() => JSON.parse(groupsText) as LinkGroupInfo[], [groupsText]);

  // Its identity changes with `handle`, which makes both store reads below subscribe again when a
  // builder becomes ready. Without a handle it returns an unsubscribe that does nothing.
  const subscribe = useCallback((listener: () => void) => handle?.store.subscribe(listener) ?? (() => {}), [handle]);
  const showLinks = useSyncExternalStore(subscribe, () => handle?.store.showLinks ?? false);
  const selectedId = useSyncExternalStore(subscribe, () => handle?.store.selectedLaneId ?? "");

  const groupActions = useMemo(
    () => ({
      onGroupBinding(groupId: string, binding: GroupBinding | null) {
        const group = groups.find(({ id }) => id === groupId);
        const [itemId] = group?.itemIds ?? [];
        const field = fields.find(({ id }) => id === binding?.fieldId);
        // A tile fixed by the binding is its own sample. A question binding names no tile, so one
        // is chosen to suit the group and question. An unknown group, or one without items, gives
        // no sample at all.
        const sample =
          group && itemId ? { itemId, tileId: binding?.tileId ?? sampleTileFor(group, field, tiles)?.id } : undefined;
        editor.bindGroup(groupId, binding, sample);
      },
      onHoverGroup: (group: LinkGroupInfo | null) => handle?.highlight(group?.itemIds[0]),
      onPickGroup: (group: LinkGroupInfo) => handle?.store.selectLane(group.itemIds[0] ?? null),
    }),
    [editor, handle, groups, fields, tiles],
  );

  const builder: BuilderHostProps = {
    initialState: state,
    readOnly,
    library,
    lang,
    theme,
    country,
    garment: editor.rules,
    isSizeAsked: editor.isSizeAsked,
    onUnreadSize: (text) => toast.warning(fill(t.tdSizeUnread, { text })),
    // The handle can also be null, which returns the store reads to their defaults. Only a real
    // builder is attached to the editor.
    onReady(ready) {
      setHandle(ready);
      if (ready) editor.attach(ready.store);
    },
    // The editor gets a deep copy, so it shares no object with the builder's report.
    onChange: (reported) => editor.follow(structuredClone(reported)),
  };
  const panel: TillLinksPanelProps = {
    ...links,
    ...groupActions,
    groups,
    params,
    fields,
    tiles: listed,
    showLinks,
    activeGroupId: groups.find(({ itemIds }) => itemIds.includes(selectedId))?.id ?? null,
    readOnly,
    isDefault: isActiveDefault(set),
    showsSamples: editor.rules === undefined,
    onShowLinks: (isShown) => handle?.store.setShowLinks(isShown),
    onAliases: (codeAliases) => editor.bindSizesAndCodes({ codeAliases }),
    // Replaces the binding of one parameter. With a→f1 and b→f2, choosing f3 for a gives b→f2,
    // a→f3; choosing no question for a leaves only b→f2.
    onParamBinding: (paramKey, fieldId) =>
      editor.bindSizesAndCodes({
        paramBindings: [
          ...links.paramBindings.filter((binding) => binding.paramKey !== paramKey),
          ...(fieldId ? [{ paramKey, fieldId }] : []),
        ],
      }),
  };
  return { builder, panel };
}
