import { LEAVE_TYPE_PAY } from "#shared/constants/attendance.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  shortTextProperty,
} from "#shared/schema/properties.ts";

export const leaveTypeSchema = defineSchema({
  title: "leave_types",
  description: "A kind of leave that a brand keeps.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: shortTextProperty(),
    pay: enumProperty(
      LEAVE_TYPE_PAY,
      "What a new mark of this type is given; `ask` leaves it to the manager each time.",
    ),
    active: {
      type: "boolean",
      default: true,
      description: "Whether the type is offered on a new mark. A type is retired, never removed.",
    },
  },
  required: [...BASE_ENTITY_REQUIRED, "brandId", "name", "pay", "active"],
  indexes: [["brandId", "name"]],
});

export type LeaveType = DocumentOf<typeof leaveTypeSchema>;
