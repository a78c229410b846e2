import { useDeferredValue } from "react";
import { GarmentPreview, type GarmentPreviewProps } from "#ui/features/tappe/preview/GarmentPreview.tsx";
import { type PreviewedGarment, useTappeSetResolution } from "#ui/features/tappe/preview/useTappeSetResolution.ts";

/** The preview on a business line that has designs. It brings the pattern engine, so import it lazily. */
export function PatternPreview({ garment, ...props }: GarmentPreviewProps & { readonly garment: PreviewedGarment }) {
  // The key shows in the form first, and the sheet follows.
  const design = useTappeSetResolution(useDeferredValue(garment));
  return <GarmentPreview {...props} design={design} />;
}
