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

/**
 * Whether a garment's sizes may be another person's than the profile's: somebody changed them, and the order has more
 * garments from that profile. One of them may be a copy for a sister.
 */
export const mayBeAnothers = (
  { sourceProfileId, sourceProfileLabel }: GarmentProvenance,
  garments: readonly GarmentProvenance[],
): boolean =>
  !sourceProfileLabel && garments.filter((garment) => garment.sourceProfileId === sourceProfileId).length > 1;
