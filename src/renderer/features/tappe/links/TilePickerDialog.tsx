/*
 * Shows a modal grid of tiles with a search box and reports the tile that is clicked. The search
 * text, the active flag and an optional kind narrow the caller's list, and a limit that grows on
 * scrolling decides how much of the result is rendered. Text and limit share one state, so a new
 * search starts again at the first batch. The chosen tile is not kept here: it comes in as an id
 * and a pick goes out through a callback.
 */
import { useState } from "react";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { TileArt } from "#ui/features/tappe/TileArt.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** A library has thousands of tiles, so more are rendered as the list nears its end. */
const BATCH = 30;
/**
 * Pixels left below the visible part at which the next batch is added. With scrollHeight 2000,
 * clientHeight 500 and scrollTop 1150, 350 remain, so the list grows.
 */
const LOOK_AHEAD_PX = 400;
const HELP = { strip: "tdPickerHelpStrip", motif: "tdPickerHelpMotif", any: "tdPickerHelpAny" } as const;

interface TilePickerDialogProps {
  readonly title: string;
  readonly tiles: readonly TappeTile[];
  readonly kind?: TappeTile["kind"];
  readonly chosenId: string | undefined;
  readonly onPick: (tile: TappeTile) => void;
  /**
   * Also called right after a pick, so the caller must not treat it as a cancellation.
   */
  readonly onClose: () => void;
}

/** Open for as long as it is rendered. */
export function TilePickerDialog({ title, tiles, kind, chosenId, onPick, onClose }: TilePickerDialogProps) {
  const t = useStrings();
  const [{ search, limit }, setListing] = useState({ search: "", limit: BATCH });
  const term = foldLettersForMatching(search);
  // Inactive tiles are dropped whatever the search says, so a chosen tile that has been retired
  // has no pressed button in the grid.
  const found = tiles.filter(
    (tile) => tile.active && (!kind || tile.kind === kind) && someContain([tile.code, tile.name, tile.library], term),
  );
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="h-140 sm:max-w-xl">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{t[HELP[kind ?? "any"]]}</DialogDescription>
          <Input
            type="search"
            aria-label={t.tdSearchTiles}
            placeholder={t.tdSearchTiles}
            value={search}
            onChange={(event) => setListing({ search: event.currentTarget.value, limit: BATCH })}
          />
        </DialogHeader>
        <DialogScrollBody
          className="grid grid-cols-3 content-start gap-near"
          onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
            const isNearEnd = scrollHeight - scrollTop - clientHeight < LOOK_AHEAD_PX;
            // The check against the number of matches stops the growth. With 70 matches the limit
            // goes from 30 to 60 to 90 and then stays, so scrolling at the end sets no more state.
            if (isNearEnd && limit < found.length) setListing({ search, limit: limit + BATCH });
          }}
        >
          {found.length === 0 && (
            <p className="col-span-3 text-muted-foreground">{term ? t.tdNoTilesMatch : t.tdNoTilesYet}</p>
          )}
          {found.slice(0, limit).map((tile) => (
            <Button
              key={tile.id}
              variant="outline"
              className="h-auto min-w-0 flex-col gap-0 p-near"
              aria-pressed={tile.id === chosenId}
              onClick={() => {
                // The pick goes first, so the caller has the tile before it is asked to take the
                // dialog away.
                onPick(tile);
                onClose();
              }}
            >
              <TileArt tile={tile} className="h-12 w-full" />
              <Latin>{tile.code}</Latin>
              <bdi className="max-w-full truncate text-xs text-muted-foreground">
                {tile.library ? `${tile.name} · ${tile.library}` : tile.name}
              </bdi>
            </Button>
          ))}
        </DialogScrollBody>
      </DialogContent>
    </Dialog>
  );
}
