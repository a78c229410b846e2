/*
 * Shows what an import is about to do, and how the tracing of a folder went. Each parsed tile is
 * compared with the stored ones under the chosen library name, which gives it a status. The
 * statuses are counted over the whole file, but a list draws a limited number of rows, so refused
 * tiles beyond the first list get a second one. The trace report stands apart from this and reads
 * nothing but the outcome it is given.
 */
import { memo } from "react";
import type { EntryProblem, ParsedTile } from "#shared/business/tappe/library-file.ts";
import { type PreviewRow, previewRows } from "#shared/business/tappe/library-import.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TAPPE_NAME_LENGTH } from "#shared/constants/patterns.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { Count } from "#ui/screens/tappe/Count.tsx";
import type { TraceOutcome } from "#ui/screens/tappe/library/useLibraryImport.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

/**
 * The limit of one list, not of the import. Both lists of the preview apply it.
 */
const PREVIEW_ROWS = 60;

/**
 * Keyed by the status of a preview row. The counts above the list follow the order of these
 * entries, and the badge on a row takes its text and colour from here too.
 */
const STATUSES = {
  new: { label: "tdImpNew", variant: "success" },
  same: { label: "tdImpSame", variant: "secondary" },
  changed: { label: "tdImpChanged", variant: "warning" },
  blocked: { label: "tdImpBlocked", variant: "destructive" },
} as const;

/**
 * Typed against the full set of problems, so one that is added without a text here fails the type
 * check.
 */
const PROBLEM_TEXTS = {
  "no-paths": "tdImpProbNoPaths",
  "bad-path": "tdImpProbPath",
  "bad-size": "tdImpProbSize",
  "bad-code": "tdImpProbCode",
  "code-too-long": "tdImpProbCodeLong",
  "duplicate-in-file": "tdImpProbDup",
  "too-large": "tdImpProbLarge",
} as const satisfies Record<EntryProblem, StringKey>;

interface ImportPreviewProps {
  readonly tiles: readonly ParsedTile[];
  readonly stored: readonly TappeTile[];
  readonly library: string;
}

/** What importing would do with each tile of a file. */
export const ImportPreview = memo(function ImportPreview({ tiles, stored, library }: ImportPreviewProps) {
  const t = useStrings();
  // Goes through the whole file on each render. The memo around the component keeps that from
  // happening while nothing but the progress of the work changes, as long as the tiles, the stored
  // ones and the library name are the same.
  const rows = previewRows(tiles, stored, library);
  // Counts the whole file, beyond the rows that are drawn.
  const countOf = (status: string) => rows.filter((row) => row.status === status).length;
  // Otherwise nobody could find out which tiles of a long file are refused, and why.
  const laterRefused = rows.slice(PREVIEW_ROWS).filter(({ status }) => status === "blocked");
  return (
    <>
      <ul aria-label={t.tdImportTitle} className="flex flex-wrap gap-near">
        {Object.entries(STATUSES).map(([status, { label, variant }]) => (
          <li key={status}>
            <Badge variant={variant}>
              <Count label={t[label]} value={countOf(status)} />
            </Badge>
          </li>
        ))}
      </ul>
      {countOf("changed") > 0 && (
        <Alert role="status" variant="warning">
          {t.tdImpChangedWarn}
        </Alert>
      )}
      <Rows rows={rows} />
      {laterRefused.length > 0 && (
        <>
          <h3 className="font-title">{t.tdImpLaterRefused}</h3>
          <Rows rows={laterRefused} />
        </>
      )}
    </>
  );
});

/**
 * Draws the first rows and says how many there are if some were left out. With 100 tiles, of which
 * 5 are refused after the 60th, the main list shows 60 of 100 and the second list shows all 5
 * without a count. Refused tiles among the first 60 are not repeated.
 */
function Rows({ rows }: { readonly rows: readonly PreviewRow[] }) {
  const t = useStrings();
  return (
    <>
      <ul className="divide-y rounded-card border">
        {rows.slice(0, PREVIEW_ROWS).map((row) => (
          <Row key={row.tile.index} {...row} />
        ))}
      </ul>
      {rows.length > PREVIEW_ROWS && (
        <p className="text-xs text-muted-foreground">
          <Count label={t.tdShownCount} value={PREVIEW_ROWS} total={rows.length} />
        </p>
      )}
    </>
  );
}

/**
 * Takes the row's parts as separate props, so the memo compares tile and status and not the row
 * object around them. A tile can have several problems, which are joined into one text.
 */
const Row = memo(function Row({ tile, status }: PreviewRow) {
  const t = useStrings();
  return (
    <li className="flex items-center gap-near px-field py-tight">
      {/* A refused code may be megabytes long. */}
      <bdi className="max-w-48 shrink-0 truncate font-label">
        {tile.code.slice(0, MAX_TAPPE_NAME_LENGTH) || t.tdImpNoCode}
      </bdi>
      <bdi className="truncate text-xs text-muted-foreground">{tile.name}</bdi>
      <span className="ms-auto shrink-0 text-xs text-destructive">
        {tile.problems.map((problem) => t[PROBLEM_TEXTS[problem]]).join(", ")}
      </span>
      <Badge variant={STATUSES[status].variant}>{t[STATUSES[status].label]}</Badge>
    </li>
  );
});

export function TraceReport({ trace }: { readonly trace: TraceOutcome }) {
  const t = useStrings();
  const { traced, skipped, failures, wasStopped } = trace;
  // Skipped files do not count here. A folder with nothing but 3 skipped files gives the warning
  // and the 3 beneath it. After a stop, or when every file failed, the count of 0 is shown
  // instead, since the warning would mislead.
  const foundNothing = traced === 0 && failures.length === 0 && !wasStopped;
  return (
    <div className="grid grid-cols-1 gap-tight">
      {foundNothing ? (
        <Alert variant="warning">{t.tdTraceNone}</Alert>
      ) : (
        <Count label={t.tdTraceFolder} value={traced} />
      )}
      {skipped > 0 && <Count label={t.tdTraceSkipped} value={skipped} />}
      {failures.length > 0 && (
        <Alert variant="warning">
          <Count label={t.tdTraceFailed} value={failures.length} />
          <ul ref={scrollStop} className="max-h-24 overflow-y-auto text-xs">
            {failures.map(({ fileName, reason }, position) => (
              // Two folders may hold the same name.
              <li key={position}>
                <Latin>
                  <bdi>{fileName}</bdi> — {reason}
                </Latin>
              </li>
            ))}
          </ul>
        </Alert>
      )}
    </div>
  );
}
