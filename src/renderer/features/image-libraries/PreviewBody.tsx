import ImageOff from "lucide-react/icons/image-off";
import { type ReactNode, useState } from "react";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { libraryImageUrl, type PreviewPart, type PreviewPlan } from "#ui/features/image-libraries/preview-plan.ts";
import { useMeasuredSize } from "#ui/hooks/useMeasuredSize.ts";
import { useStrings } from "#ui/strings/language.tsx";

export type PictureMode = "fit" | "actual";

const PART_GAP_PX = 5;
const ASSUMED_NATURAL_WIDTH = 320;

interface PreviewBodyProps {
  /** `undefined` while its inputs load. */
  readonly plan: PreviewPlan | undefined;
  /** Shown in place of a plan that could not be made. */
  readonly failure?: string | undefined;
  readonly mode: PictureMode;
  readonly onConfigure: () => void;
}

/** A garment put together from the pictures that its answers name. */
export function PreviewBody({ plan, failure, mode, onConfigure }: PreviewBodyProps) {
  const t = useStrings();
  if (failure) return <ErrorRegion error={failure} />;
  if (!plan) return <PreviewLoading />;
  const { parts, gaps, unmappedLibraries } = plan;
  if (unmappedLibraries.length > 0) {
    return (
      <Alert variant="warning" role="status" className="justify-items-start gap-y-near">
        <AlertTitle>{t.previewUnmappedTitle}</AlertTitle>
        <ul>
          {unmappedLibraries.map((library) => (
            <li key={library}>
              <Latin>{library}</Latin>
            </li>
          ))}
        </ul>
        <Button variant="outline" size="sm" onClick={onConfigure}>
          {t.previewConfigureAction}
        </Button>
      </Alert>
    );
  }
  if (parts.length === 0) {
    const isWaiting = gaps.some(({ reason }) => reason === "unfilled");
    return <NoPicture>{isWaiting ? t.previewWaitingForCodes : t.previewNothingConfigured}</NoPicture>;
  }
  const key = JSON.stringify(parts.map(({ layerId, library, code }) => [layerId, library, code]));
  return <PartStack key={key} parts={parts} mode={mode} />;
}

export function PreviewLoading({ children }: { readonly children?: string }) {
  const t = useStrings();
  return (
    <p role="status" className="flex items-center justify-center gap-near py-group text-sm text-muted-foreground">
      <Spinner aria-hidden />
      {children ?? t.previewLoading}
    </p>
  );
}

export const NoPicture = ({ children }: { readonly children: ReactNode }) => (
  <p className="grid justify-items-center gap-near py-group text-center text-sm text-muted-foreground">
    <ImageOff aria-hidden className="size-5" />
    {children}
  </p>
);

/** All pictures share one scale, so that they keep their sizes relative to each other. */
function PartStack({ parts, mode }: { readonly parts: readonly PreviewPart[]; readonly mode: PictureMode }) {
  const t = useStrings();
  const [box, measureBox] = useMeasuredSize();
  const [stack, measureStack] = useMeasuredSize();
  const [widest, setWidest] = useState(ASSUMED_NATURAL_WIDTH);
  const [failed, setFailed] = useState<ReadonlySet<string>>(new Set());
  const scale = mode === "fit" ? Math.min(1, (box.width || ASSUMED_NATURAL_WIDTH) / widest) : 1;
  const frame =
    mode === "fit"
      ? { className: "overflow-hidden", style: { height: stack.height * scale } }
      : { className: "overflow-x-auto", role: "region", "aria-label": t.previewTitle, tabIndex: 0 };
  return (
    <div ref={measureBox} className="flex flex-col gap-near">
      <div dir="ltr" {...frame}>
        <div
          ref={measureStack}
          className="flex w-max origin-top-left flex-col items-start"
          style={{ gap: PART_GAP_PX, scale }}
        >
          {parts
            .filter(({ layerId }) => !failed.has(layerId))
            .map((part) => (
              <img
                key={part.layerId}
                src={libraryImageUrl(part)}
                alt={part.label}
                className="max-w-none"
                onLoad={({ currentTarget: { naturalWidth } }) => setWidest((width) => Math.max(width, naturalWidth))}
                onError={() => setFailed((ids) => new Set(ids).add(part.layerId))}
              />
            ))}
        </div>
      </div>
      <div role="status" className="text-xs text-muted-foreground">
        {failed.size > 0 && (
          <p>
            {t.previewMissingImages} <Latin>{failed.size}</Latin>
          </p>
        )}
        {failed.size === parts.length && <p>{t.previewNoImagesFound}</p>}
      </div>
    </div>
  );
}
