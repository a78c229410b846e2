/*
 * Lists the codes that stand for a tile under another name, and lets the user add or remove them.
 * The list itself belongs to the caller: adding and removing both pass a whole new array to
 * `onAliases`, and the tab shows the result when it comes back as `codeAliases`. Only the
 * half-finished new entry is held here, in `NewAlias`. With `readOnly` set, the form and the
 * remove buttons are left out.
 */
import ArrowRight from "lucide-react/icons/arrow-right";
import X from "lucide-react/icons/x";
import { useState } from "react";
import { normaliseCode } from "#pattern/design/answers.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TAPPE_CODE_LENGTH, TAPPE_CODE_PATTERN } from "#shared/constants/patterns.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { IconAction } from "#ui/components/IconAction.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { Problem } from "#ui/features/tappe/links/StripRow.tsx";
import { TilePickerDialog } from "#ui/features/tappe/links/TilePickerDialog.tsx";
import { TileArt } from "#ui/features/tappe/TileArt.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const STORABLE_CODE = new RegExp(TAPPE_CODE_PATTERN);

export function AliasesTab(props: TillLinksPanelProps) {
  const t = useStrings();
  const { codeAliases, tiles, readOnly, onAliases } = props;
  return (
    <>
      <Caption>{t.tdAliasesHelp}</Caption>
      {!readOnly && <NewAlias {...props} />}
      {codeAliases.length === 0 && <Caption>{t.tdAliasesNone}</Caption>}
      <ul>
        {codeAliases.map((alias) => {
          // An alias stores only the id of its tile. If that tile is not in `tiles`, the row stays
          // with a text that it is gone, so that the alias can still be seen and removed.
          const tile = tiles.find(({ id }) => id === alias.tileId);
          return (
            <li key={alias.code} className="flex min-h-target items-center gap-near border-b">
              <Latin className="truncate font-label">{alias.code}</Latin>
              <ArrowRight aria-hidden className="size-4 shrink-0 rtl:-scale-x-100" />
              {tile && <TileArt tile={tile} className="h-7 w-14" />}
              <span className="flex-1">{tile ? <Latin>{tile.code}</Latin> : t.tdTileGone}</span>
              {!readOnly && (
                <IconAction
                  icon={X}
                  label={t.tdAliasRemove}
                  onClick={() => onAliases(codeAliases.filter((other) => other !== alias))}
                />
              )}
            </li>
          );
        })}
      </ul>
    </>
  );
}

/**
 * Keeps the typed code and the picked tile until both are usable. The add button stays disabled
 * while the code is empty, taken or malformed, or no tile is picked.
 */
function NewAlias({ codeAliases, tiles, onAliases }: TillLinksPanelProps) {
  const t = useStrings();
  const [typed, setTyped] = useState("");
  const [tile, setTile] = useState<TappeTile>();
  const [isPicking, setPicking] = useState(false);
  const code = typed.trim();
  // Both sides are normalised, so two spellings that `normaliseCode` makes equal count as the same
  // code. This also keeps the list's `key` unique for codes added here.
  const isTaken = codeAliases.some((alias) => normaliseCode(alias.code) === normaliseCode(code));
  // One alias that cannot be stored would hold back every later save of the design.
  const isMalformed = code !== "" && !STORABLE_CODE.test(code);

  // Checks only the tile, as the disabled button already holds back an unfit code. The code is
  // stored trimmed but not normalised: " ab " is added as "ab".
  function add() {
    if (!tile) return;
    onAliases([...codeAliases, { code, tileId: tile.id }]);
    // Empties the form for the next alias. Without this, the code just added would at once be
    // reported as taken.
    setTyped("");
    setTile(undefined);
  }

  return (
    <div className="grid grid-cols-2 gap-near rounded-card border p-near">
      <Input
        aria-label={t.tdAliasCode}
        placeholder={t.tdAliasCode}
        maxLength={MAX_TAPPE_CODE_LENGTH}
        aria-invalid={isTaken || isMalformed}
        value={typed}
        onChange={(event) => setTyped(event.currentTarget.value)}
      />
      <Button variant="outline" size="sm" onClick={() => setPicking(true)}>
        {tile ? <Latin className="truncate">{tile.code}</Latin> : t.tdPickTile}
      </Button>
      <Button
        variant="secondary"
        size="sm"
        className="col-span-2"
        disabled={code === "" || isTaken || isMalformed || !tile}
        focusableWhenDisabled
        onClick={add}
      >
        {t.tdAliasAdd}
      </Button>
      <div className="col-span-2 empty:hidden">
        {isTaken && <Problem>{t.tdAliasTaken}</Problem>}
        {isMalformed && <Problem>{t.tdAliasMalformed}</Problem>}
      </div>
      {isPicking && (
        <TilePickerDialog
          title={t.tdPickTile}
          tiles={tiles}
          chosenId={tile?.id}
          onPick={setTile}
          onClose={() => setPicking(false)}
        />
      )}
    </div>
  );
}
