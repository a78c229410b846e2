import type { User } from "#shared/collections/user/user.schema.ts";
import {
  type CompensationModel,
  earnsPerGarmentCommission,
  isAssignmentScopedRole,
  type UserRole,
  type WorkScope,
} from "#shared/constants/roles.ts";
import type { Money } from "#shared/utils/money.ts";

/** How a person is paid. Older accounts have no model, and get the one that their role implies. */
export const resolveCompensationModel = (model: CompensationModel | undefined, role: UserRole): CompensationModel =>
  model ?? (earnsPerGarmentCommission(role) ? "commission" : "salary");

export const earnsPerGarment = (model: CompensationModel | undefined, role: UserRole): boolean =>
  resolveCompensationModel(model, role) !== "salary";

/** Whether the person can be given work from every store of the brand. */
export const worksBrandWide = (scope: WorkScope | undefined, role: UserRole): boolean =>
  scope === undefined ? isAssignmentScopedRole(role) : scope === "brand";

export const stationedAt = (person: Pick<User, "role" | "workScope" | "storeIds">, storeId: string): boolean =>
  worksBrandWide(person.workScope, person.role) || person.storeIds.includes(storeId);

/** Orders people by name. Case and accents do not count, and "2" comes before "10". */
export const ARTISAN_COLLATOR = new Intl.Collator(["fa", "ur", "en"], { sensitivity: "base", numeric: true });

/** Whether the person is paid per piece from the branch's rate card. Their own fixed rate is then only a fallback. */
export const usesHandRateCard = (artisan: {
  readonly role: UserRole;
  readonly compensationModel?: CompensationModel;
}): boolean =>
  artisan.role === "hand_designer" && resolveCompensationModel(artisan.compensationModel, artisan.role) === "fixed";

/** In minor units. Lines for which the card had no rate carry no amount. */
export const pieceRateLinesTotal = (breakdown: readonly { readonly amount?: Money }[] = []): number =>
  breakdown.reduce((sum, line) => sum + (line.amount?.amount ?? 0), 0);
