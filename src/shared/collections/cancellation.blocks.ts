import { idProperty, reasonProperty, shortTextProperty, timestampProperty } from "#shared/schema/properties.ts";

/**
 * For ledger rows, which are never removed. A wrong row is cancelled in place, once, and is then left out of every sum.
 */
export const cancellationProperties = () => ({
  ...withdrawalProperties(),
  cancellationReason: reasonProperty("Why it was cancelled; given with every cancellation."),
});

/** A cancellation that needs no reason. */
export const withdrawalProperties = () => ({
  cancelledAt: timestampProperty("When it was cancelled. Set once."),
  cancelledById: idProperty("Who cancelled it. Platform support may, and belongs to no brand."),
  cancelledByName: shortTextProperty("[SNAPSHOT] That person's name at the time."),
});
