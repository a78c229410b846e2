/*
 * Reports what the last action did, in one notice for work that was given, taken back or finished
 * and another for garments that were shelved. A batch that touched nothing gets no notice, but one
 * whose garments were all skipped does, worded as unchanged. Both notices share the same
 * `onDismiss`.
 */
import { Fragment } from "react";
import { DoneNotice } from "#ui/components/DoneNotice.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { NoticeArea } from "#ui/components/Screen.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import type { ShelvingBatch } from "#ui/features/shelves/useBinPicker.ts";
import { PieceCountText } from "#ui/features/workshop/lane-pieces.tsx";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import type { Notices } from "#ui/screens/designers/useDesignerStation.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface Dismissible {
  readonly onDismiss: () => void;
}

export const StationNotices = ({
  notices: { work, shelving },
  onDismiss,
}: Dismissible & { readonly notices: Notices }) => (
  <NoticeArea>
    {work && work.rows.length + work.skipped > 0 && <JustGaveNotice batch={work} onDismiss={onDismiss} />}
    {shelving && shelving.entries.length > 0 && <JustFinishedNotice batch={shelving} onDismiss={onDismiss} />}
    <OldTickets />
  </NoticeArea>
);

/**
 * Indexed by the batch's kind, so a new kind needs its text here before the lookup below
 * type-checks.
 */
const CONFIRMATIONS = {
  gave: "designGaveConfirmation",
  took_back: "designTookBackConfirmation",
  finished: "designFinishedStepConfirmation",
} as const;

/**
 * Serves every kind of work batch. With no rows and one skipped, it shows the artisan's name and
 * the line that the garment was already theirs, without a confirmation or a count. With two rows
 * and one skipped, it shows the confirmation, the count of two and that line as well.
 */
function JustGaveNotice({ batch, onDismiss }: Dismissible & { readonly batch: WorkBatch }) {
  const t = useStrings();
  return (
    <DoneNotice onDismiss={onDismiss} isUnchanged={batch.rows.length === 0}>
      <p>
        {batch.rows.length > 0 && t[CONFIRMATIONS[batch.kind]]} <bdi className="font-title">{batch.artisanName}</bdi>
        {batch.rows.length > 0 && (
          <>
            {" · "}
            <PieceCountText rows={batch.rows} />
          </>
        )}
      </p>
      {batch.kind === "finished" && <p className="text-xs text-muted-foreground">{t.designFinishedFindIt}</p>}
      {batch.skipped > 0 && <p className="text-xs text-muted-foreground">{t.designAlreadyTheirs}</p>}
    </DoneNotice>
  );
}

/**
 * Names each bin once, in the order of first use: three garments in bins A, A and B give a count
 * of three and the labels A and B. Removing the repeats also keeps the fragment keys unique.
 */
function JustFinishedNotice({ batch: { entries }, onDismiss }: Dismissible & { readonly batch: ShelvingBatch }) {
  const t = useStrings();
  return (
    <DoneNotice onDismiss={onDismiss}>
      <p>
        {t.designFinishedConfirmation} · <PieceCountText rows={entries.map(({ row }) => row)} />
        {[...new Set(entries.map(({ binLabel }) => binLabel))].map((label) => (
          <Fragment key={label}>
            {" · "}
            <Latin className="font-mono text-lg font-title">{label}</Latin>
          </Fragment>
        ))}
      </p>
      <p className="text-xs text-muted-foreground">{t.designFinishedShareStands}</p>
    </DoneNotice>
  );
}
