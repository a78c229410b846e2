import type { SagaName } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { can } from "#shared/utils/capability-checks.ts";

/** What a person must hold, all of it, to run a saga. */
export const SAGA_CAPABILITIES: Readonly<Record<SagaName, readonly Capability[]>> = {
  create_order: ["order.create"],
  cancel_order: ["order.cancel"],
  deactivate_store: ["brand.manage", "device.manage", "shelf.manage"],
  deactivate_user: ["user.manage"],
  generate_shelf_grid: ["shelf.manage", "store.manage"],
  reassign_designer: ["work.assign"],
  // Not `work.shelve`, though the run may shelve the garment: a caller that asks for that checks it.
  complete_designer_work: ["work.update_status"],
  garment_cloth: ["order.update"],
  cancel_garment: ["order.cancel"],
  purge_brand: ["platform.manage"],
};

type Can = typeof can;

export const missingCapabilitiesForSaga = (
  saga: SagaName,
  user: Parameters<Can>[0],
  context: Parameters<Can>[2],
): readonly Capability[] => SAGA_CAPABILITIES[saga].filter((capability) => !can(user, capability, context));

export const canRunSaga = (...request: Parameters<typeof missingCapabilitiesForSaga>): boolean =>
  missingCapabilitiesForSaga(...request).length === 0;
