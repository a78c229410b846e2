import {
  earnsPerGarmentCommission,
  isAssignmentScopedRole,
  isDesignerRole,
  type UserRole,
} from "#shared/constants/roles.ts";
import { type MigrationStep, without } from "#shared/migrations/steps.ts";
import { nameTokensFor } from "#shared/utils/text-folding.ts";

/** `brands`: removes the fee per sale, which is no longer a setting. `taxSettings` allows no undeclared member. */
export const withoutPosFee: MigrationStep = (brand) => {
  const { taxSettings } = brand;
  if (typeof taxSettings !== "object" || taxSettings === null || !("posFee" in taxSettings)) return brand;
  return { ...brand, taxSettings: without({ ...taxSettings }, "posFee") };
};

/** `attribute_fields`: the order of the preview's layers lives in `design_layers`. */
export const withoutImageLayer: MigrationStep = (field) => without(field, "imageLayer");

/** `customers`: derives the name tokens now, or the server's name search would miss every customer not edited since. */
export const withNameTokens: MigrationStep = (customer) => ({
  ...customer,
  nameTokens: nameTokensFor(textOf(customer.name)),
});

/**
 * `customer_profiles`: a flat list of values became a list of measurements. The one measurement reuses the profile's
 * id, because copies are merged by that id and a new id on each till would duplicate it.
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

// The role used to decide a person's pay model and work scope. These steps store those values explicitly.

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
