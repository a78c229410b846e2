import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import type { SagaName } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { appError } from "#shared/errors.ts";
import type { PaymentWriteContext } from "#ui/db/payments/write-context.ts";
import { missingCapabilitiesForSaga } from "#ui/db/sagas/capabilities.ts";

export interface WorkshopContext extends PaymentWriteContext {
  readonly workflow: BusinessLineWorkflow | undefined;
  /** The brand's rate, for an artisan on commission who has none of their own. */
  readonly handDesignerCommissionRate?: number | undefined;
}

export type RoutingContext = Pick<WorkshopContext, "actor" | "user" | "roleConfigs" | "brandId" | "storeId">;

/** `act` begins the refusal's message. */
export function requireSaga({ user, storeId, roleConfigs }: WorkshopContext, saga: SagaName, act: string): void {
  const [capability] = missingCapabilitiesForSaga(saga, user, { storeId, configs: roleConfigs });
  if (capability) throw appError("CAPABILITY_REQUIRED", `${act} requires ${capability}.`, { capability });
}
