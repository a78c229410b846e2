import { can } from "#shared/business/access/capability-checks.ts";
import type { SagaName } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";

/** The capabilities needed to run each saga. A person must have all of them. */
const SAGA_CAPABILITIES: Readonly<Record<SagaName, readonly Capability[]>> = {
  create_order: ["order.create"],
  cancel_order: ["order.cancel"],
  deactivate_store: ["brand.manage", "device.manage", "shelf.manage"],
  deactivate_user: ["user.manage"],
  generate_shelf_grid: ["shelf.manage", "store.manage"],
  reassign_designer: ["work.assign"],
  // The run may also shelve the garment. A caller that asks for that checks `work.shelve` itself.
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
