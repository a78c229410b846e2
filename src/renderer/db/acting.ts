import { canInStore } from "#shared/business/access/capability-checks.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { SagaName } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { appError } from "#shared/errors.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { missingCapabilitiesForSaga } from "#ui/db/sagas/capabilities.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* What every writer takes and checks before it changes orders, garments or money. */

/** Who acts, with which rights. The branch is the one that they work in. */
export interface ActingUser extends Branch {
  readonly actor: Actor;
  readonly user: Pick<User, "role" | "active" | "storeIds" | "brandId">;
  readonly roleConfigs: readonly RoleConfig[];
}

/** Screens get it from `useActing`. */
export interface Acting extends ActingUser {
  /** Absent on a till that is not paired. */
  readonly deviceId?: string | undefined;
  readonly currencyCode: CurrencyCode;
}

export const holdsCapability = ({ user, storeId, brandId, roleConfigs }: ActingUser, capability: Capability): boolean =>
  canInStore(user, capability, { id: storeId, brandId }, roleConfigs);

/** `act` begins the refusal's message, as in "Taking a payment". */
export function requireCapability(context: ActingUser, capability: Capability, act: string): void {
  if (!holdsCapability(context, capability)) throw capabilityRequired(capability, act);
}

/** Requires what running the saga takes. `act` is as for `requireCapability`. */
export function requireSaga({ user, storeId, roleConfigs }: ActingUser, saga: SagaName, act: string): void {
  const [capability] = missingCapabilitiesForSaga(saga, user, { storeId, configs: roleConfigs });
  if (capability) throw capabilityRequired(capability, act);
}

export const capabilityRequired = (capability: Capability, act: string) =>
  appError("CAPABILITY_REQUIRED", `${act} requires ${capability}.`, { capability });

/** `what` begins the message, as in "That order". */
export const notOnTill = (what: string, collection: CollectionName, id: string) =>
  appError("RECORD_NOT_FOUND", `${what} is not on this terminal.`, { collection, id });

export function requireOrder(order: Order | undefined, id: string): Order {
  if (order) return order;
  throw notOnTill("That order", "orders", id);
}

export function requireGarment(garment: OrderDetail | undefined, id: string): OrderDetail {
  if (garment) return garment;
  throw notOnTill("That garment", "order_details", id);
}

export function requireBrand(brand: Brand | undefined, id: string): Brand {
  if (brand) return brand;
  throw appError("RECORD_NOT_FOUND", "This brand is not on this terminal yet.", { collection: "brands", id });
}

export const orderOf = async (database: TillDatabase, id: string): Promise<Order> =>
  requireOrder(await database.orders.get(id), id);

export const garmentOf = async (database: TillDatabase, id: string): Promise<OrderDetail> =>
  requireGarment(await database.order_details.get(id), id);

/**
 * A writer's last parameter. `seen` is what the user was shown: what another till has changed since is not overwritten. The
 * writer raises `WRITE_CONFLICT`, or keeps the other change where both can stand.
 */
export interface Shown<What> {
  readonly seen?: What | undefined;
}

export const changedElsewhere = (
  collection: "orders" | "order_details" | "designer_assignments" | "customers" | "customer_profiles",
  documentId: string,
) => appError("WRITE_CONFLICT", "Someone else changed this since it was opened.", { collection, documentId });
