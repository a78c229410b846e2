/** Which saved profile, and which of its measurements, a garment's values came from. For tracing only. */
export interface GarmentProvenance {
  readonly sourceProfileId?: string;
  readonly sourceProfileLabel?: string;
  readonly sourceProfileMeasurementId?: string;
}

/** Use this whenever provenance is copied, from a draft to an order or from a garment to its copy. */
export const garmentProvenanceOf = ({
  sourceProfileId,
  sourceProfileLabel,
  sourceProfileMeasurementId,
}: GarmentProvenance): GarmentProvenance => ({
  ...(sourceProfileId && { sourceProfileId }),
  ...(sourceProfileLabel && { sourceProfileLabel }),
  ...(sourceProfileMeasurementId && { sourceProfileMeasurementId }),
});
