import { canInStore } from "#shared/business/access/capability-checks.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { appError } from "#shared/errors.ts";
import type { Actor } from "#ui/db/audit.ts";

export interface PaymentWriteContext {
  readonly actor: Actor;
  readonly user: Pick<User, "role" | "active" | "storeIds" | "brandId">;
  readonly roleConfigs: readonly RoleConfig[];
  readonly brandId: string;
  /** The store that the user works in. */
  readonly storeId: string;
  /** Absent on a till that is not paired. */
  readonly deviceId?: string | undefined;
  readonly currencyCode: CurrencyCode;
}

/** `act` begins the refusal's message, as in "Taking a payment". */
export function requireCapability(
  context: Pick<PaymentWriteContext, "user" | "roleConfigs" | "brandId" | "storeId">,
  capability: Capability,
  act: string,
): void {
  const { user, storeId, brandId, roleConfigs } = context;
  if (canInStore(user, capability, { id: storeId, brandId }, roleConfigs)) return;
  throw appError("CAPABILITY_REQUIRED", `${act} requires ${capability}.`, { capability });
}
