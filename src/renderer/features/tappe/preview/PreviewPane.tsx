/*
 * Forms the preview column of an order screen and the header button that shows or hides it. The
 * pane combines the garment's chain and entries with the line's layers and the image folders into
 * a picture plan, and bundles the answer callbacks for adjusting. Business lines with designs get
 * `PatternPreview`, which resolves the design first; the others get `GarmentPreview` directly, so
 * the pattern engine is not loaded for them.
 */
import Shirt from "lucide-react/icons/shirt";
import { lazy, Suspense } from "react";
import { useNavigate } from "react-router";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { planPreview } from "#ui/features/image-libraries/preview-plan.ts";
import { PreviewLoading } from "#ui/features/image-libraries/PreviewBody.tsx";
import { useImageLibraries } from "#ui/features/image-libraries/useImageLibraries.ts";
import type { PreviewOpen } from "#ui/features/order-rail/usePreviewOpen.ts";
import { GarmentPreview } from "#ui/features/tappe/preview/GarmentPreview.tsx";
import type { TappeAdjust, TappeExportName } from "#ui/features/tappe/preview/order-design.ts";
import type { PreviewedGarment } from "#ui/features/tappe/preview/useTappeSetResolution.ts";
import { useDesignLayers } from "#ui/hooks/order-form.ts";
import { firstFailureText } from "#ui/hooks/streams.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

const PatternPreview = lazy(async () => ({
  default: (await import("#ui/features/tappe/preview/PatternPreview.tsx")).PatternPreview,
}));

/**
 * Whether the column is open is decided outside it; the pane only reads `preview`.
 */
interface PreviewPaneProps {
  readonly garment: PreviewedGarment;
  /** `undefined` while the screen takes no answers. */
  readonly answering: Pick<TappeAdjust, "onEntry" | "onPick"> | undefined;
  readonly exportName: TappeExportName | undefined;
  readonly preview: Pick<PreviewOpen, "isOpen" | "liesOverForm">;
}

/** The preview column of an order screen. Its width is fixed, so that the picture keeps its size while the form changes. */
export function PreviewPane({ garment, answering, exportName, preview }: PreviewPaneProps) {
  const t = useStrings();
  const navigate = useNavigate();
  const { businessLine, chain, entries } = garment;
  const layersRead = useDesignLayers(businessLine);
  // Only loading withholds the value. After a failure, whatever the read still holds is used, and
  // `planFailure` carries the reason beside it.
  const layers = layersRead.status === "loading" ? undefined : layersRead.value;
  const { folders } = useImageLibraries();
  const mappedLibraries = new Set(Object.keys(folders ?? {}));
  // `plan` stays `undefined` until chain, layers and folders are all there, so a half-read garment
  // is not shown as one without pictures. `adjust` likewise needs both the chain, for its fields,
  // and the callbacks.
  const props = {
    plan:
      chain &&
      layers &&
      folders &&
      planPreview({ ...chain, layers, entries, mappedLibraries, fallbackLabel: t.orderUnnamedField }),
    planFailure: firstFailureText(layersRead, t),
    adjust: chain && answering && { fields: chain.fields, entries, ...answering },
    exportName,
    onConfigure: () => void navigate(ROUTES.settings.path),
  };
  // A closed pane is hidden with a class but stays mounted, so the picked view and the loaded
  // drawing survive closing and opening. It also means that the pane goes on following the form
  // while it is out of sight.
  return (
    <aside
      aria-label={t.previewTitle}
      className={cn(
        "flex w-(--preview-width) shrink-0 flex-col border-s bg-card",
        preview.liesOverForm && "absolute inset-y-0 end-0 z-1 shadow-float",
        !preview.isOpen && "hidden",
      )}
    >
      <Suspense fallback={<PreviewLoading />}>
        {TAPPE_SET_BUSINESS_LINES.some((line) => line === businessLine) ? (
          <PatternPreview {...props} garment={garment} />
        ) : (
          <GarmentPreview {...props} />
        )}
      </Suspense>
    </aside>
  );
}

/** For the screen's header. */
export function PreviewToggle({
  isOpen,
  onChange,
}: {
  readonly isOpen: boolean;
  /**
   * Receives the new state, the opposite of `isOpen`. The button keeps no state of its own.
   */
  readonly onChange: (isOpen: boolean) => void;
}) {
  const t = useStrings();
  return (
    <Button variant="outline" size="sm" aria-pressed={isOpen} onClick={() => onChange(!isOpen)}>
      <Shirt />
      {isOpen ? t.previewHideAction : t.previewShowAction}
    </Button>
  );
}
