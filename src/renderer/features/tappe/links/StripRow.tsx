/*
 * Draws the row of one link group, where the user decides whether its tile comes from a question,
 * is fixed, or is left out. The row keeps no copy of the binding: each choice goes through `bind`
 * to `onGroupBinding` and returns as new props. From those props it works out whether the binding
 * can give a tile, and shows a verdict and the matching help texts. Hover and focus are reported
 * so that the group can be highlighted elsewhere, and a row that becomes active scrolls into view.
 */
import Check from "lucide-react/icons/check";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { memo, useEffect, useRef, useState } from "react";
import type { LinkGroupInfo } from "#pattern/design/descriptions.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { indexTiles } from "#pattern/design/tile-lookup.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { QuestionSelect } from "#ui/features/tappe/links/QuestionSelect.tsx";
import { TilePickerDialog } from "#ui/features/tappe/links/TilePickerDialog.tsx";
import { TileArt } from "#ui/features/tappe/TileArt.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/**
 * These props are handed to the rows as the panel got them. `memo` compares them by identity, so a
 * new array or callback on each render would make the row draw again each time.
 */
type Shared = "fields" | "tiles" | "readOnly" | "showsSamples" | "onGroupBinding" | "onHoverGroup" | "onPickGroup";

/** The binding comes as its three values: the builder makes new binding objects on every change. */
interface StripRowProps extends Pick<TillLinksPanelProps, Shared> {
  readonly group: LinkGroupInfo;
  readonly source: GroupBinding["source"];
  readonly fieldId: string | undefined;
  readonly tileId: string | undefined;
  /**
   * With aliases, a question whose library is empty is not marked as needing attention, though the
   * row still shows a text about it.
   */
  readonly hasAliases: boolean;
  readonly isActive: boolean;
}

/** Where one link group gets its tile from. */
export const StripRow = memo(function StripRow(props: StripRowProps) {
  const t = useStrings();
  const { group, source, fieldId, tileId, fields, tiles, hasAliases, isActive, readOnly, onHoverGroup } = props;
  // Choosing "fixed" only opens the picker. The binding is written when a tile is picked, so
  // closing the picker without a pick keeps the earlier source.
  const [isPicking, setPicking] = useState(false);
  const row = useRef<HTMLLIElement>(null);
  // Runs when the row becomes active, not on each render, so the user can scroll away afterwards.
  // "nearest" does not move a row that is already in full view.
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: "nearest" });
  }, [isActive]);

  const title = groupTitle(group, t);
  const field = fields.find(({ id }) => id === fieldId);
  const tile = source === "fixed" ? tiles.find(({ id }) => id === tileId) : undefined;
  const emptyLibrary = emptyLibraryOf(field, tiles);
  // A question needs attention if it is missing, is a text question without a library, or has an
  // empty library and no aliases to help. A fixed tile needs it if it is gone or inactive. For
  // "none" this comes out true as well, but the row then shows the empty text in place of the
  // verdict.
  const needsAttention =
    source === "field" ? !field || lacksLibrary(field) || (emptyLibrary !== undefined && !hasAliases) : !tile?.active;
  // Writes a whole new binding, so values of the earlier source are dropped. Going from a fixed
  // tile to "field" gives only the group and source, and the row needs attention until a question
  // is picked.
  const bind = (binding: Omit<GroupBinding, "groupId">) =>
    props.onGroupBinding(group.id, { groupId: group.id, ...binding });
  // The count of lanes is shown only from two upwards, as one lane says nothing new.
  const lanes = group.itemIds.length > 1 ? [`${t.tdLanes}: ${group.itemIds.length}`] : [];
  return (
    <li
      ref={row}
      className={cn("grid grid-cols-1 gap-near rounded-card border p-near", isActive && "border-primary")}
      onPointerEnter={() => onHoverGroup(group)}
      onPointerLeave={() => onHoverGroup(null)}
      onFocus={() => onHoverGroup(group)}
      onBlur={() => onHoverGroup(null)}
    >
      <div className="flex items-center gap-near">
        <span
          className={cn("size-3 shrink-0 rounded-full", !group.color && "border border-dashed border-input")}
          style={{ background: group.color ?? undefined }}
        />
        <button
          type="button"
          className="grid min-w-0 flex-1 rounded-chip text-start"
          onClick={() => props.onPickGroup(group)}
        >
          <span className="font-label">{title}</span>
          <span className="text-xs text-muted-foreground">{[...group.frames, ...lanes].join(" · ")}</span>
        </button>
        {source === "none" ? (
          <span className="text-xs text-muted-foreground">{t.tdEmpty}</span>
        ) : (
          <Verdict needsAttention={needsAttention} />
        )}
      </div>
      <Segmented
        label={title}
        value={source}
        disabled={readOnly}
        options={[
          { value: "field", label: t.tdSrcField },
          { value: "fixed", label: t.tdSrcFixed },
          { value: "none", label: t.tdSrcNone },
        ]}
        onChange={(chosen) => (chosen === "fixed" ? setPicking(true) : bind({ source: chosen }))}
      />
      {source === "field" && (
        <>
          <QuestionSelect
            label={`${t.tdPickField} ${title}`}
            placeholder={t.tdPickFieldNone}
            fields={fields}
            accepts={(offered) => offered.inputType !== "NUMBER" && !lacksLibrary(offered)}
            fieldId={fieldId}
            disabled={readOnly}
            onChange={(chosen) => bind(chosen ? { source: "field", fieldId: chosen } : { source: "none" })}
          />
          {fieldId && props.showsSamples && <Caption>{t.tdSampleNote}</Caption>}
          {fieldId && group.variant && <Caption>{fill(t.tdGroupVariant, { v: group.variant })}</Caption>}
          {field && lacksLibrary(field) && <Problem>{t.tdFieldNoLibraryHelp}</Problem>}
          {emptyLibrary && (
            <Problem>{fill(hasAliases ? t.tdLibraryEmptyAliases : t.tdLibraryEmpty, { lib: emptyLibrary })}</Problem>
          )}
        </>
      )}
      {source === "fixed" && <FixedTile tile={tile} disabled={readOnly} onClick={() => setPicking(true)} />}
      {isPicking && (
        <TilePickerDialog
          title={fill(t.tdPickTileFor, { name: title })}
          tiles={tiles}
          kind={group.class}
          chosenId={tileId}
          onPick={({ id }) => bind({ source: "fixed", tileId: id })}
          onClose={() => setPicking(false)}
        />
      )}
    </li>
  );
});

export const Problem = ({ children }: { readonly children: string }) => (
  <p role="alert" className="text-xs text-warning">
    {children}
  </p>
);

function Verdict({ needsAttention }: { readonly needsAttention: boolean }) {
  const t = useStrings();
  return needsAttention ? (
    <TriangleAlert role="img" aria-label={t.tdNeedsFix} className="size-4 text-warning" />
  ) : (
    <Check role="img" aria-label={t.tdBound} className="size-4 text-success" />
  );
}

/**
 * With no tile, the button shows the text for a missing tile and still opens the picker, so the
 * user can replace it.
 */
function FixedTile({
  tile,
  ...button
}: {
  readonly tile: TappeTile | undefined;
  readonly disabled: boolean;
  readonly onClick: () => void;
}) {
  const t = useStrings();
  return (
    <Button variant="outline" className="justify-start px-near" {...button}>
      {tile && <TileArt tile={tile} className="h-7 w-14" />}
      {tile ? <Latin>{tile.code}</Latin> : t.tdTileGone}
      <span className="flex-1 truncate text-start text-muted-foreground">{tile?.name ?? t.tdPickTile}</span>
      <span className="text-primary">{t.tdChange}</span>
    </Button>
  );
}

/**
 * Only text questions are held to this. A select or number question without a library passes here,
 * and `accepts` turns number questions away separately.
 */
const lacksLibrary = ({ inputType, imageLibrary }: TappeField) => inputType === "TEXT" && !imageLibrary;

/** Any code may be found in the unnamed library, so no library counts as empty while that one has a tile. */
function emptyLibraryOf(field: TappeField | undefined, tiles: readonly TappeTile[]): string | undefined {
  // A name of only spaces counts as no library. If the question names "rings" and the tiles are
  // all in "caps", the result is "rings"; one tile in the unnamed library makes it `undefined`.
  const name = field?.imageLibrary?.trim();
  const { libraries } = indexTiles(tiles);
  return name && !libraries.has("") && !libraries.has(name) ? name : undefined;
}

/**
 * `as const` keeps the values as exact string keys, so `t[...]` is checked by type. The kinds
 * "solo" and "other" have no entry, so `groupTitle` must deal with them before it looks here.
 */
const TITLES = {
  ring: "tdGroupRing",
  band: "tdGroupBand",
  mix: "tdGroupMix",
  centre: "tdGroupCentre",
  "yoke-fill": "tdGroupYokeFill",
  "pocket-fill": "tdGroupPocketFill",
  flank: "tdGroupFlank",
  buti: "tdGroupButi",
  cap: "tdGroupCap",
  kudok: "tdGroupKudok",
} as const;

/**
 * A numbered group comes first: kind "ring" with `n` 2 fills the ring title with 2. A solo group
 * takes the label of its first item, or its id if it has none.
 */
function groupTitle(group: LinkGroupInfo, t: Strings): string {
  if ("n" in group) return fill(t[TITLES[group.kind]], { n: group.n });
  if (group.kind === "solo") return group.itemLabels[0] ?? group.id;
  return group.kind === "other" ? group.id : t[TITLES[group.kind]];
}
