/** Which saved profile, and which of its measurements, a garment's values came from. For tracing only. */
export interface GarmentProvenance {
  readonly sourceProfileId?: string;
  readonly sourceProfileLabel?: string;
  readonly sourceProfileMeasurementId?: string;
}

/** The one way that provenance travels, from a draft into an order or from a garment to its copy. */
export const garmentProvenanceOf = ({
  sourceProfileId,
  sourceProfileLabel,
  sourceProfileMeasurementId,
}: GarmentProvenance): GarmentProvenance => ({
  ...(sourceProfileId && { sourceProfileId }),
  ...(sourceProfileLabel && { sourceProfileLabel }),
  ...(sourceProfileMeasurementId && { sourceProfileMeasurementId }),
});
