import {
  earnsPerGarmentCommission,
  isAssignmentScopedRole,
  isDesignerRole,
  type UserRole,
} from "#shared/constants/roles.ts";
import { type MigrationStep, without } from "#shared/migrations/steps.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";

/** `brands`: the fee per sale is no setting any more, and `taxSettings` admits no member that it does not declare. */
export const withoutPosFee: MigrationStep = (brand) => {
  const { taxSettings } = brand;
  if (typeof taxSettings !== "object" || taxSettings === null || !("posFee" in taxSettings)) return brand;
  return { ...brand, taxSettings: without({ ...taxSettings }, "posFee") };
};

/** `attribute_fields`: the order of the preview's layers lives in `design_layers`. */
export const withoutImageLayer: MigrationStep = (field) => without(field, "imageLayer");

/** `customers`: derived here, or the server's search by name misses everybody whom nobody has edited since. */
export const withNameTokens: MigrationStep = (customer) => ({
  ...customer,
  nameTokens: nameTokensFor(textOf(customer.name)),
});

/**
 * `customer_profiles`: one flat list of values became a list of measuring sessions. The one session takes the profile's
 * own id: copies are merged by session id, so an id minted here would show the session once per till.
 */
export const withMeasurements: MigrationStep = (profile) => {
  const { values, id, createdAt, updatedAt, createdById, createdByName } = profile;
  const session = {
    id,
    values,
    recordedAt: textOf(createdAt ?? updatedAt),
    recordedById: textOf(createdById),
    recordedByName: textOf(createdByName),
  };
  const wasMeasured = Array.isArray(values) && values.length > 0;
  return { ...without(profile, "values"), measurements: wasMeasured ? [session] : [] };
};

// The role used to decide how people are paid and how far their work reaches. These steps write down what it decided.

export const userWithCompensationModel: MigrationStep = (user) => {
  const role = user.role as UserRole;
  return isDesignerRole(role) ? { ...user, compensationModel: compensationModelOf(role) } : user;
};

export const userWithWorkScope: MigrationStep = (user) => {
  const role = user.role as UserRole;
  return isDesignerRole(role) ? { ...user, workScope: isAssignmentScopedRole(role) ? "brand" : "stores" } : user;
};

export const assignmentWithCompensationModel: MigrationStep = (assignment) => ({
  ...assignment,
  compensationModel: compensationModelOf(assignment.designerRole as UserRole),
});

const compensationModelOf = (role: UserRole) => (earnsPerGarmentCommission(role) ? "commission" : "salary");

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
