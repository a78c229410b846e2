/*
 * Draws one tile as a list item that can be edited, retired or restored in place. Saving the form
 * and pressing the retire button both go through `run`, which lets one write through at a time and
 * turns its result into a toast or a refusal on the card. The card keeps no copy of the tile: what
 * it shows comes from the `tile` prop. A refusal because of designs that use the tile also lists
 * links to them.
 */
import Pencil from "lucide-react/icons/pencil";
import RotateCcw from "lucide-react/icons/rotate-ccw";
import { memo, useState } from "react";
import { Link } from "react-router";
import { toast } from "sonner";
import { setsUsingTile } from "#shared/business/tappe/sets.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { restoreTile, retireTile, type TileChanges, updateTile } from "#ui/db/tappe/tile-writes.ts";
import type { TappeWriteCode, TappeWriteResult } from "#ui/db/tappe/write-result.ts";
import { useTappeSets } from "#ui/features/tappe/tappe-reads.ts";
import { TileArt } from "#ui/features/tappe/TileArt.tsx";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { useReturnState } from "#ui/screens/tappe/HeaderLinks.tsx";
import { TileForm } from "#ui/screens/tappe/library/TileForm.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface TileCardProps {
  readonly tile: TappeTile;
  readonly libraryNames: readonly string[];
  /**
   * Without it the card can only be read: its buttons are disabled and `run` returns at once.
   */
  readonly userId: string | undefined;
}

/**
 * Renders again for its parent only when a prop is a different object, so the parent must pass the
 * same `libraryNames` array for as long as the names are equal.
 */
export const TileCard = memo(function TileCard({ tile, libraryNames, userId }: TileCardProps) {
  const t = useStrings();
  const { database } = useBoot();
  const [wantsToEdit, setEditing] = useState(false);
  // Somebody else may retire it meanwhile.
  const isEditing = wantsToEdit && tile.active;
  const [isBusy, setBusy] = useState(false);
  // The code of the last refused write. It goes when the next write starts or the form closes.
  const [refusal, setRefusal] = useState<TappeWriteCode>();

  // The refusal goes with the form, since it may speak of text that is no longer on the screen.
  function closeForm() {
    setEditing(false);
    setRefusal(undefined);
  }

  // Passes the checked user id on to `write`, so the callbacks need no check of their own. `done`
  // is the finished text of the toast, built before the write starts.
  async function run(write: (userId: string) => Promise<TappeWriteResult<unknown>>, done: string) {
    if (!userId || isBusy) return;
    setBusy(true);
    setRefusal(undefined);
    const result = await write(userId);
    setBusy(false);
    // Only success closes the form. After a refusal it stays open with the typed text, so that the
    // user can correct it and save again.
    if (result.ok) {
      toast.success(done);
      closeForm();
    } else setRefusal(result.code);
  }

  function save(changes: TileChanges) {
    // The form sends only differences, so an empty object means that nothing changed. It then
    // closes without a write and without a toast.
    if (Object.keys(changes).length === 0) closeForm();
    else void run((user) => updateTile(database, user, tile.id, changes), t.tdTileSaved);
  }

  const retireLabel = tile.active ? t.tdRetire : t.tdRestore;
  function retireOrRestore() {
    // The write and its message are picked as a pair before anything is awaited. If the tile
    // becomes inactive while the retire is still running, the toast still says that it was
    // retired.
    const [write, done] = tile.active ? [retireTile, t.tdTileRetired] : [restoreTile, t.tdTileRestored];
    void run((user) => write(database, user, tile.id), fill(done, { code: tile.code }));
  }

  // With `content-visibility:auto` the browser skips layout and painting of cards outside the
  // view. The intrinsic size reserves 11rem for a card not yet drawn, and afterwards its last real
  // height, which keeps the scrollbar steady.
  return (
    <li
      aria-label={tile.code}
      className={cn(
        "grid grid-cols-1 gap-near rounded-card border p-field [contain-intrinsic-size:auto_11rem] [content-visibility:auto]",
        tile.active ? "bg-card" : "bg-muted",
      )}
    >
      <TileArt tile={tile} className={cn("h-20 p-tight", !tile.active && "opacity-62")} />
      {isEditing ? (
        <TileForm {...{ tile, libraryNames, isBusy }} onSave={save} onCancel={closeForm} />
      ) : (
        <TileFacts tile={tile} />
      )}
      {refusal && (
        <div role="alert" className="text-xs text-destructive">
          {tappeWriteErrorText(t, refusal)}
          {refusal === "BLOCKED_BY_CHILDREN" && <BlockingDesigns tileId={tile.id} />}
        </div>
      )}
      {!isEditing && (
        <div className="flex justify-between gap-near">
          {tile.active && (
            <Button
              variant="outline"
              size="icon-sm"
              aria-label={`${t.tdEdit} ${tile.code}`}
              disabled={!userId}
              onClick={() => setEditing(true)}
            >
              <Pencil />
            </Button>
          )}
          <Button
            variant={tile.active ? "ghost" : "outline"}
            size="sm"
            aria-label={`${retireLabel} ${tile.code}`}
            disabled={isBusy || !userId}
            onClick={retireOrRestore}
          >
            {!tile.active && <RotateCcw className="mirrored" />}
            {retireLabel}
          </Button>
        </div>
      )}
    </li>
  );
});

/**
 * Each `bdi` isolates its text, so a code or name in another writing direction does not reorder
 * what surrounds it. A tile without a library simply has no badge for it.
 */
function TileFacts({ tile }: { readonly tile: TappeTile }) {
  const t = useStrings();
  return (
    <div className="grid grid-cols-1 justify-items-start">
      <bdi className="max-w-full truncate font-title">{tile.code}</bdi>
      <bdi className="max-w-full truncate text-xs text-muted-foreground">{tile.name}</bdi>
      <div className="mt-tight flex max-w-full flex-wrap gap-tight">
        <Badge variant="secondary">{tile.kind === "motif" ? t.tdKindMotif : t.tdKindStrip}</Badge>
        {tile.library && (
          <Badge variant="outline" className="max-w-full">
            <Latin className="truncate leading-normal">{tile.library}</Latin>
          </Badge>
        )}
        {!tile.active && <Badge variant="warning">{t.tdRetiredBadge}</Badge>}
      </div>
    </div>
  );
}

/** Only a card that was refused reads the designs, so that a change of them renders no other card. */
function BlockingDesigns({ tileId }: { readonly tileId: string }) {
  const t = useStrings();
  const returnState = useReturnState();
  // Sets that have not loaded count as an empty list, so the links are missing until they arrive.
  const blocking = setsUsingTile(useTappeSets() ?? [], tileId);
  // The text of the refusal stands outside this component and stays even when no design is found.
  if (blocking.length === 0) return null;
  return (
    <p className="mt-tight flex flex-wrap gap-x-near text-foreground">
      {t.tdRetireBlocked}
      {blocking.map(({ id, name }) => (
        <Link
          key={id}
          className="text-primary underline"
          to={pathTo(ROUTES.tappeEditor, { setId: id })}
          state={returnState}
        >
          <bdi>{name}</bdi>
        </Link>
      ))}
    </p>
  );
}
