/*
 * Defines one shape for several kinds of dated fact: choices of where wages are settled, and
 * placements of a person at a branch. `kind` tells a reader which of the optional fields to look
 * at.
 */
import { withdrawalProperties } from "#shared/collections/cancellation.blocks.ts";
import { WAGE_PLACE_CHOICES, WAGE_PLACE_KINDS } from "#shared/constants/staff-pay.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  enumProperty,
  idProperty,
  registryEnumProperty,
} from "#shared/schema/properties.ts";

/**
 * The fields that belong to some kinds only cannot be required here. On a placement, a missing
 * `placementStoreId` is an answer, head office, and not a gap to be filled in. The index gives a
 * brand's rows in order of their first day.
 */
export const wagePlaceSchema = defineSchema({
  title: "wage_places",
  description:
    "One dated fact that decides whether a salaried person's wage is settled at a branch's till or at head office.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    kind: frozen(registryEnumProperty(WAGE_PLACE_KINDS, "Says which of the fields below the row has.")),
    userId: idProperty("The person; absent on the brand's own choice."),
    from: frozen(businessDateProperty("The first day for which the row holds.")),
    choice: enumProperty(WAGE_PLACE_CHOICES, "On the two kinds that are a choice."),
    placementStoreId: idProperty(
      "On the two kinds that are a placement: the person's one branch. Absent: no single branch, so head office.",
    ),
    ...withdrawalProperties(),
  },
  required: [...BASE_ENTITY_REQUIRED, "brandId", "kind", "from"],
  indexes: [["brandId", "from"]],
});

export type WagePlace = DocumentOf<typeof wagePlaceSchema>;
