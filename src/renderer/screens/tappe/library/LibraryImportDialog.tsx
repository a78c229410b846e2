/*
 * Takes a library of tiles from a file, or traces one from a folder of pictures, and imports it
 * after a preview. The import hook owns the state: the chosen source, the work under way, the
 * library name and kind, and the tiles that result. The parts here draw that model and call its
 * functions. The usual path is to choose a source, wait for reading or tracing, check the options
 * and the preview, and run the import, whose totals then appear above the buttons. While work is
 * under way the source and the options are locked.
 */
import FileUp from "lucide-react/icons/file-up";
import FolderOpen from "lucide-react/icons/folder-open";
import { Fragment, type ReactNode, useRef } from "react";
import { isLibraryName } from "#shared/business/tappe/library-import.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TAPPE_LIBRARY_LENGTH } from "#shared/constants/patterns.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogMessage,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { Segmented } from "#ui/components/Segmented.tsx";
import type { LibraryImportOutcome } from "#ui/db/tappe/import-library.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { Count } from "#ui/screens/tappe/Count.tsx";
import { ImportPreview, TraceReport } from "#ui/screens/tappe/library/ImportPreview.tsx";
import {
  type LibraryImportModel,
  useLibraryImport,
  type ImportWork,
} from "#ui/screens/tappe/library/useLibraryImport.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Keyed by the reason that parsing gives for refusing a file. Two reasons share a text, because
 * the user can do the same about both.
 */
const REFUSAL_TEXTS = {
  "too-big": "tdImportTooBig",
  "not-json": "tdImportBad",
  unknown: "tdImportBad",
  "setups-only": "tdImportSetups",
  "no-tiles": "tdImportNoTiles",
} as const;

/**
 * Sets the order in which the totals are read out. Tiles that the import skipped are presented as
 * unchanged.
 */
const TOTALS = [
  ["created", "tdImpAdded"],
  ["updated", "tdImpUpdated"],
  ["skipped", "tdImpUnchanged"],
  ["failed", "tdImpFailed"],
] as const;

/**
 * Narrows what the file picker offers, but does not bind the user to it. A file of another kind
 * can still arrive, and is then refused by its content.
 */
const FILE_INPUT = { accept: ".json,.tappe,application/json" };
/** The till denies every permission, so the browser's folder picker API is unavailable. */
const FOLDER_INPUT = { webkitdirectory: "", multiple: true };

interface LibraryImportDialogProps {
  readonly userId: string;
  /** Retired ones included. */
  readonly tiles: readonly TappeTile[];
  readonly onClose: () => void;
}

/** Open for as long as it is rendered. */
export function LibraryImportDialog({ userId, tiles, onClose }: LibraryImportDialogProps) {
  const t = useStrings();
  // Lives and dies with this dialog, so opening it again starts without a source.
  const model = useLibraryImport(userId);
  // Work is undefined while nothing runs, and otherwise says by its kind whether it is reading,
  // tracing or importing. The number of sendable tiles only labels the button, and canImport
  // decides whether it can be pressed.
  const { source, work, sendable } = model;
  // The dialog is held open by its parent, so the change it asks for can only be to close. The
  // options and the preview appear once the model has tiles. A refused file gets its reason
  // instead.
  return (
    // A stray click beside it must not throw away minutes of tracing.
    <Dialog open disablePointerDismissal onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>{t.tdImportTitle}</DialogTitle>
          <DialogDescription>{t.tdImportHelp}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid flex-auto grid-cols-1 gap-field">
          <SourceChoice {...model} />
          {work?.kind === "reading" && <Progress className="late" aria-label={t.loading} />}
          {work?.kind === "tracing" && (
            <div className="flex items-center gap-field">
              <WorkProgress label={t.tdTracing} work={work} />
              <Button variant="outline" size="sm" ref={focusWhileShown} onClick={model.stopTracing}>
                {t.tdTraceCancel}
              </Button>
            </div>
          )}
          {source.trace && <TraceReport trace={source.trace} />}
          {source.parsed?.ok === false && <Alert variant="destructive">{t[REFUSAL_TEXTS[source.parsed.reason]]}</Alert>}
          {model.tiles && (
            <>
              <ImportOptions {...model} />
              <ImportPreview tiles={model.tiles} stored={tiles} library={model.library} />
            </>
          )}
        </DialogScrollBody>
        <DialogMessage tone="status" className="border-t py-field">
          {work?.kind === "importing" && <WorkProgress label={t.tdImportProgress} work={work} />}
          {source.imported && <ImportTotals {...source.imported} />}
        </DialogMessage>
        <DialogFooter>
          <Button variant="outline" disabled={work?.kind === "importing"} onClick={onClose}>
            {t.tdClose}
          </Button>
          <Button disabled={!model.canImport} onClick={() => void model.runImport()}>
            {sendable > 0 ? <Count label={t.tdImportRun} value={sendable} /> : t.tdImportRun}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** Hands the focus back to the dialog when the button goes. It would otherwise fall to the page behind. */
function focusWhileShown(button: HTMLElement | null) {
  // Used as a ref, so this runs when the button is mounted. The button that started the tracing is
  // disabled by then and cannot keep the focus.
  button?.focus();
  // React calls this in place of a second call with null when the button is taken away. Being a
  // function outside the component it stays the same between renders, so progress does not trigger
  // it.
  return () => {
    // Moves the focus only if the button still has it. A user who has gone on to another control
    // stays there.
    if (document.activeElement === button) button?.closest<HTMLElement>("[role=dialog]")?.focus();
  };
}

function SourceChoice({ source, work, readFile, traceFiles }: LibraryImportModel) {
  const t = useStrings();
  // Blocks both buttons during work of any kind, so a second source cannot be chosen while the
  // first is read, traced or imported.
  const disabled = work !== undefined;
  return (
    <div className="grid grid-cols-1 gap-near">
      <div className="flex items-center gap-near">
        <FileButton input={FILE_INPUT} disabled={disabled} onChoose={readFile}>
          <FileUp />
          {t.tdImportChoose}
        </FileButton>
        <FileButton input={FOLDER_INPUT} disabled={disabled} onChoose={traceFiles}>
          <FolderOpen />
          {t.tdTraceChoose}
        </FileButton>
        {source.name ? (
          <bdi className="truncate font-label">{source.name}</bdi>
        ) : (
          <span className="text-xs text-muted-foreground">{t.tdImportFormats}</span>
        )}
      </div>
      <p className="text-xs text-muted-foreground">{t.tdTraceHelp}</p>
    </div>
  );
}

interface FileButtonProps {
  readonly input: typeof FILE_INPUT | typeof FOLDER_INPUT;
  readonly disabled: boolean;
  readonly onChoose: (files: readonly File[]) => Promise<void>;
  readonly children: ReactNode;
}

/**
 * A button that stands in for a hidden file input, so that it looks like the others. The input's
 * attributes decide whether files or a whole folder can be chosen.
 */
function FileButton({ input, disabled, onChoose, children }: FileButtonProps) {
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button variant="outline" disabled={disabled} onClick={() => picker.current?.click()}>
        {children}
      </Button>
      <input
        {...input}
        ref={picker}
        type="file"
        hidden
        onChange={({ currentTarget }) => {
          // Copied into an array first, because the reset below also empties the input's own list.
          // If there is no list, the result is an empty array.
          const files = [...(currentTarget.files ?? [])];
          // Otherwise choosing the same file again would fire no change event.
          currentTarget.value = "";
          void onChoose(files);
        }}
      />
    </>
  );
}

/**
 * The same two numbers feed the text and the bar, so they cannot disagree. Tracing and importing
 * share it. Reading has no total to show, and gets a plain bar.
 */
const WorkProgress = ({ label, work }: { readonly label: string; readonly work: ImportWork }) => (
  <div className="grid flex-1 gap-tight">
    <Count label={label} value={work.done} total={work.total} />
    <Progress aria-label={label} value={work.done} max={work.total} />
  </div>
);

function ImportOptions({ work, library, setLibrary, kind, setKind }: LibraryImportModel) {
  const t = useStrings();
  // The name and the kind decide what becomes of the tiles, so they hold still until the work is
  // over.
  const disabled = work !== undefined;
  // Checked here for the look of the field and the hint below it, which turns into the error text.
  // Nothing typed is held back, so a bad name reaches the model as well.
  const isValid = isLibraryName(library);
  return (
    <div className="grid grid-cols-[1fr_auto] items-start gap-group border-t pt-field">
      <div className="grid gap-tight">
        <Field label={t.tdImportLibrary}>
          <Input
            dir="ltr"
            autoComplete="off"
            value={library}
            maxLength={MAX_TAPPE_LIBRARY_LENGTH}
            disabled={disabled}
            aria-invalid={!isValid}
            onValueChange={setLibrary}
          />
        </Field>
        <p
          aria-live="polite"
          className={isValid ? "text-xs text-muted-foreground" : "text-xs font-label text-destructive"}
        >
          {isValid ? t.tdLibraryHint : t.tdImportLibraryBad}
        </p>
      </div>
      <FieldGroup label={t.tdImportKind}>
        <Segmented
          label={t.tdImportKind}
          value={kind}
          disabled={disabled}
          options={[
            { value: "auto", label: t.tdImportKindAuto },
            { value: "strip", label: t.tdImportKindStrip },
            { value: "motif", label: t.tdImportKindMotif },
          ]}
          onChange={setKind}
        />
        <p className="text-xs text-muted-foreground">{t.tdImportKindHelp}</p>
      </FieldGroup>
    </div>
  );
}

/**
 * Sums up an import, whether it ran to its end or was stopped. If 41 tiles were sent and the
 * second batch was refused, it shows 40 added without the word that the import is done, then the
 * cause and the note that it stopped. What was saved before a stop stays in the totals. Codes that
 * failed one by one are listed separately, and do not by themselves count as a stop.
 */
function ImportTotals({ totals, failedCodes, stoppedBy }: LibraryImportOutcome) {
  const t = useStrings();
  return (
    <>
      <p>
        {!stoppedBy && <span className="font-title">{t.tdImportDone} </span>}
        {TOTALS.map(([count, label], position) => (
          <Fragment key={count}>
            {position > 0 && " · "}
            <Count label={t[label]} value={totals[count]} />
          </Fragment>
        ))}
      </p>
      {failedCodes.length > 0 && (
        <p ref={scrollStop} className="max-h-24 overflow-y-auto text-destructive">
          {t.tdImpFailed}: <bdi>{failedCodes.join(", ")}</bdi>
        </p>
      )}
      {stoppedBy && (
        <p className="text-destructive">
          {tappeWriteErrorText(t, stoppedBy)} {t.tdImpStopped}
        </p>
      )}
    </>
  );
}
