import { GarmentPreview, type GarmentPreviewProps } from "#ui/features/tappe/preview/GarmentPreview.tsx";
import { type PreviewedGarment, useTappeSetResolution } from "#ui/features/tappe/preview/useTappeSetResolution.ts";

/** The preview for a business line that has designs. It loads the pattern engine, so import it lazily. */
export function PatternPreview({ garment, ...props }: GarmentPreviewProps & { readonly garment: PreviewedGarment }) {
  const design = useTappeSetResolution(garment);
  return <GarmentPreview {...props} design={design} />;
}
