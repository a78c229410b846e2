import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { LEAVE_PORTIONS } from "#shared/constants/attendance.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  enumProperty,
  finalIdProperty,
  longTextProperty,
  shortTextProperty,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

export const leaveMarkSchema = defineSchema({
  title: "leave_marks",
  description: "A manager's record that somebody was away on a day or a run of days.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    clientLeaveMarkId: finalIdProperty(
      "Minted where the mark was made; two rows with one key are the same mark twice.",
    ),
    userId: finalIdProperty("The person who was away."),
    userName: frozen(shortTextProperty("[SNAPSHOT] The person's name when the mark was made.")),
    from: frozen(businessDateProperty("The first day away.")),
    to: frozen(businessDateProperty("The last day away, inclusive.")),
    portion: frozen(enumProperty(LEAVE_PORTIONS, "Half a day only on a mark of a single day.")),
    leaveTypeId: finalIdProperty(),
    leaveTypeName: frozen(shortTextProperty("[SNAPSHOT] The type's name when the mark was made.")),
    paid: frozen({
      type: "boolean",
      description: "What the mark was given when it was made, whatever the type's default became since.",
    }),
    note: longTextProperty("The manager's own words; stays editable after a cancellation."),
    ...cancellationProperties(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    "brandId",
    "storeId",
    "clientLeaveMarkId",
    "userId",
    "userName",
    "from",
    "to",
    "portion",
    "leaveTypeId",
    "leaveTypeName",
    "paid",
  ],
  indexes: [["clientLeaveMarkId"], ["brandId", "storeId", "from"], ["brandId", "userId", "from"]],
});

export type LeaveMark = DocumentOf<typeof leaveMarkSchema>;
