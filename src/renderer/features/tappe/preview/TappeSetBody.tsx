/*
 * Shows a resolved design as a sheet, together with what is missing on it and the means to export
 * it. `TappeSetBody` first turns away an unavailable resolution, so the parts below can rely on a
 * ready one. In the panel the sheet is a bitmap of fixed size; in the dialog it is an SVG that can
 * be zoomed piece by piece and, with `adjust`, sized. Legend, size warning and export bar read the
 * same resolution, so they describe the drawing that is being shown.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Fragment, memo, useMemo, useState } from "react";
import { fitsInDocument, frozenDesign } from "#pattern/design/capture.ts";
import { describeParams, type ParamInfo } from "#pattern/design/descriptions.ts";
import { answeredCodes } from "#pattern/design/printed-codes.ts";
import type { ReadyResolution, TappeSetResolution } from "#pattern/design/resolve.ts";
import { type Lang, withLang } from "#pattern/strings/lookup.ts";
import { trE } from "#pattern/strings/template-texts.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { FRAME_LABELS } from "#pattern/template/labels.ts";
import { PARAM_BY_KEY } from "#pattern/template/params.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { NoPicture, PreviewLoading } from "#ui/features/image-libraries/PreviewBody.tsx";
import { AdjustPanel } from "#ui/features/tappe/preview/AdjustPanel.tsx";
import type { TappeAdjust, TappeExportName } from "#ui/features/tappe/preview/order-design.ts";
import { useSheetPicture } from "#ui/features/tappe/sheet/sheet-picture.ts";
import { SheetExportBar } from "#ui/features/tappe/sheet/SheetExportBar.tsx";
import { ZoomStage } from "#ui/features/tappe/sheet/ZoomStage.tsx";
import { usePatternLang } from "#ui/features/tappe/tappe-reads.ts";
import { useBrand, useBusinessDate } from "#ui/hooks/frame.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayForFiles } from "#ui/utils/brand-dates.ts";

/** Sharp in the side panel at twice the usual pixel density. */
const PANEL_PICTURE_PX = 560;
/**
 * Used for the stage and as the least height of its container, so the layout does not jump when
 * the picture replaces the loading text.
 */
const STAGE_HEIGHT = "46vh";

interface TappeSetBodyProps {
  readonly resolution: TappeSetResolution;
  readonly exportName: TappeExportName | undefined;
  /** In the dialog the sheet can be zoomed, and with `adjust` sized. */
  readonly isExpanded?: boolean;
  readonly adjust?: TappeAdjust | undefined;
}

/** A garment's embroidery sheet, what is missing on it, and its export. */
export function TappeSetBody({ resolution, exportName, isExpanded = false, adjust }: TappeSetBodyProps) {
  const t = useStrings();
  // Must come first: it narrows the type to `ReadyResolution`, which the components below require.
  if (resolution.status === "unavailable") return <Warning>{t.tappeUnavailable}</Warning>;
  // The empty note is held back when a library is empty, because the legend already names that
  // cause. It says that the design has no lanes in use only if each group is unbound; a single
  // group with another gap, or none, gives the text for unfilled lanes instead.
  return (
    <div className="flex flex-col gap-field">
      {isExpanded ? <DialogSetBody resolution={resolution} adjust={adjust} /> : <Sheet resolution={resolution} />}
      <Legend resolution={resolution} />
      <SizeWarning resolution={resolution} />
      {resolution.filledCount === 0 && resolution.emptyLibraries.length === 0 && (
        <NoPicture>
          {resolution.groups.every(({ gap }) => gap === "unbound") ? t.tappeLanesEmpty : t.tappeNothingFilled}
        </NoPicture>
      )}
      <TappeExportBar resolution={resolution} exportName={exportName} />
    </div>
  );
}

interface Ready {
  readonly resolution: ReadyResolution;
}

/** A bitmap, because showing an SVG of megabytes would hold up the typing in the form beside it. */
function Sheet({ resolution }: Ready) {
  const t = useStrings();
  // While a newer drawing is under way the last picture stays, marked with `aria-busy`, so the
  // panel does not flicker with every change. The loading text appears only before the first
  // picture.
  const { picture, isCurrent, failed } = useSheetPicture(resolution, PANEL_PICTURE_PX);
  if (failed) return <Warning>{t.tappeDrawFailed}</Warning>;
  if (!picture) return <PreviewLoading />;
  return (
    <img
      src={picture.url}
      alt={t.tappeSheetAlt}
      aria-busy={!isCurrent}
      className="w-full rounded-chip border bg-paper"
      style={{ aspectRatio: picture.width / picture.height }}
    />
  );
}

/**
 * The dialog's version of the sheet. The row of pieces sets the focus of the stage, and the sizes
 * in `AdjustPanel` change the resolution that comes back in through the props.
 */
function DialogSetBody({ resolution, adjust }: Ready & Pick<TappeSetBodyProps, "adjust">) {
  const t = useStrings();
  const lang = usePatternLang();
  const { templateId } = resolution.set;
  // Depends on the template and the language alone, so sizing a piece, which leaves both as they
  // were, does not describe the parameters anew.
  const params = useMemo(() => describeParams(templateId, lang), [templateId, lang]);
  const { picture, failed } = useSheetPicture(resolution, "svg");
  // Stores the id and not the frame. The frame is looked up again in each new drawing, so its
  // outline follows a changed size; an id that no longer exists falls back to the whole sheet.
  const [chosenId, setChosenId] = useState<string>();
  const { frames } = resolution.built;
  const chosen = frames.find(({ id }) => id === chosenId);
  // The leading `undefined` stands for the whole sheet. It equals `chosen` when no piece is
  // picked, so that button starts out pressed, and clicking it clears the choice.
  return (
    <>
      <div role="group" aria-label={t.tappePiecesLabel} className="flex flex-wrap gap-near">
        {[undefined, ...frames].map((frame) => (
          <Button
            key={frame?.id ?? "sheet"}
            variant="outline"
            size="sm"
            aria-pressed={frame === chosen}
            onClick={() => setChosenId(frame?.id)}
          >
            {frame ? pieceName(frame, params, lang) : t.tappeWholeSheet}
          </Button>
        ))}
      </div>
      <div className="flex flex-col gap-group lg:flex-row">
        <div className="min-w-0 flex-1" style={{ minHeight: STAGE_HEIGHT }}>
          {picture && (
            <ZoomStage
              picture={picture}
              focus={{ key: chosen?.id ?? "sheet", rect: chosen?.outer }}
              alt={t.tappeSheetAlt}
              height={STAGE_HEIGHT}
            />
          )}
          {!picture && (failed ? <Warning>{t.tappeDrawFailed}</Warning> : <PreviewLoading />)}
        </div>
        {adjust && <AdjustPanel resolution={resolution} adjust={adjust} params={params} />}
      </div>
    </>
  );
}

/**
 * Takes the name from the first parameter that has a frame text and whose group is this frame's
 * id. A frame without such a parameter gets its general label, looked up in the given language.
 */
const pieceName = ({ id }: Frame, params: readonly ParamInfo[], lang: Lang): string =>
  params.find(({ key, frame }) => frame !== "" && PARAM_BY_KEY.get(key)?.group === id)?.frame ??
  withLang(lang, () => trE(FRAME_LABELS[id]));

/**
 * With three of five lanes filled, the count reads 3 of 5 in the words of the language. Missing
 * codes and empty libraries are listed apart, since the first are codes without a drawing and the
 * second whole libraries with nothing in them.
 */
function Legend({ resolution: { filledCount, itemCount, missingCodes, emptyLibraries } }: Ready) {
  const t = useStrings();
  return (
    <div className="text-xs wrap-anywhere text-muted-foreground">
      <p>
        {fill(t.countOf, { n: filledCount, total: itemCount })} {t.tappeLanesFilled}
      </p>
      {missingCodes.length > 0 && (
        <p className="text-warning">
          {t.tappeCodesNotFound} <LatinList items={missingCodes} />
        </p>
      )}
      {emptyLibraries.length > 0 && (
        <p role="status" className="text-warning">
          {fillNodes(t.tappeLibraryEmpty, { libs: <LatinList items={emptyLibraries} /> })}
        </p>
      )}
    </div>
  );
}

/** An order with such a drawing is taken without it. Measured only for a new drawing, not with every key in the form. */
const SizeWarning = memo(
  function SizeWarning({ resolution }: Ready) {
    const t = useStrings();
    // May yield nothing to measure, and then there is no warning. The comparison below skips this
    // work while `renderKey` is unchanged, so that key has to change whenever the drawing does.
    const design = frozenDesign(resolution);
    return design && !fitsInDocument(design) && <Warning>{t.tappeTooDetailed}</Warning>;
  },
  (before, after) => before.resolution.renderKey === after.resolution.renderKey,
);

/**
 * The items serve as keys, so they have to be distinct. A comma goes before each item but the
 * first: 7 and 999 read "7, 999".
 */
const LatinList = ({ items }: { readonly items: readonly string[] }) =>
  items.map((item, at) => (
    <Fragment key={item}>
      {at > 0 && ", "}
      <Latin>{item}</Latin>
    </Fragment>
  ));

function TappeExportBar({ resolution, exportName }: Ready & Pick<TappeSetBodyProps, "exportName">) {
  const brand = useBrand();
  const today = useBusinessDate();
  // The dated name needs both the brand and the day; until both are read, the plain one is used. A
  // `fileBase` from the order wins over either. What remains in `names` goes to the paper, not to
  // the file.
  const {
    fileBase = brand && today ? `tappe-set-${dayForFiles(today, brand)}` : "tappe-set",
    orderNo,
    ...names
  } = exportName ?? {};
  // Taken from the resolution being shown, so the paper's codes and the exported drawing come from
  // one source.
  const codes = answeredCodes(resolution, resolution.groups);
  return <SheetExportBar sheet={{ drawing: resolution, fileBase, orderNo }} paper={{ ...names, codes }} />;
}

const Warning = ({ children }: { readonly children: string }) => (
  <Alert variant="warning" role="status">
    <TriangleAlert />
    {children}
  </Alert>
);
