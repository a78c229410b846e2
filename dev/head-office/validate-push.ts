import { isDeepStrictEqual } from "node:util";
import type { Archive } from "#dev/head-office/archive.ts";
import { brandOf } from "#dev/head-office/devices.ts";
import { brokenInvariant } from "#dev/head-office/invariants.ts";
import { exceedsEarnings } from "#dev/head-office/payouts.ts";
import { indexUniqueKeys, type UniqueKeys } from "#dev/head-office/unique-keys.ts";
import type { WireDocument } from "#dev/head-office/wire.ts";
import { countryFeatureProblems, GATED_FIELDS } from "#shared/business/access/country-gate.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { COLLECTION_NAMES, type CollectionName, storeScoped } from "#shared/constants/collections.ts";
import { MAX_ID_LENGTH } from "#shared/constants/field-limits.ts";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import { STOCK_REASONS } from "#shared/constants/stock.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import { ALWAYS_IMMUTABLE_FIELDS, ALWAYS_WRITABLE_FIELDS, type Immutability } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { valuesAt } from "#shared/rules/unique-entries.ts";

interface Refusal {
  /** Must be a permanent one: after any other the terminal sends the write again. */
  readonly code: ErrorCode;
  readonly reason: string;
}

/**
 * Validates pushed documents by the same schemas and rules as terminals do. A reference to a missing document is
 * accepted: the collections replicate in parallel, and a garment may arrive before its order.
 */
export function createPushValidator(archive: Archive) {
  const uniqueKeys = new Map<CollectionName, UniqueKeys>();
  archive.onCommit((entries) => {
    for (const { table, document, previous } of entries) {
      if (isCollection(table)) uniqueKeys.get(table)?.replace(previous, document);
    }
  });

  /** Built on the first push of a collection: most are never pushed. */
  function keysOf(collection: CollectionName): UniqueKeys {
    let keys = uniqueKeys.get(collection);
    if (!keys) uniqueKeys.set(collection, (keys = indexUniqueKeys(collection, archive.all(collection))));
    return keys;
  }

  return function validatePush(
    device: Device,
    collection: CollectionName,
    next: WireDocument,
    current: WireDocument | undefined,
  ): Refusal | undefined {
    const invalid = (reason: string): Refusal => ({ code: "VALIDATION_FAILED", reason });

    if (next["_deleted"] === true) return invalid("Documents are never destroyed.");
    if (next.id.length > MAX_ID_LENGTH) return invalid("The id is too long.");
    if (!isWithinReach(device, collection, next) || (current && !isWithinReach(device, collection, current))) {
      return invalid("The document belongs to another brand or branch.");
    }
    const misfit = validateDocument(collection, next);
    if (misfit) return { code: "SCHEMA_REJECTED", reason: misfit.message };

    const frozen = current && frozenFieldChanged(integrityRulesFor(collection)?.immutable, current, next);
    if (frozen !== undefined) {
      return { code: "IMMUTABLE_FIELD", reason: `${collection}.${frozen} can no longer change.` };
    }

    const archived = newReferenceToArchived(archive, collection, next, current);
    if (archived !== undefined) {
      return { code: "REFERENCE_INACTIVE", reason: `${collection}.${archived} names an archived record.` };
    }

    const forbidden = refuseIfNotAllowedFromTill(archive, device, collection, next);
    if (forbidden) return forbidden;
    const brand = brandOf(archive, device);
    const [notOffered] = collection in GATED_FIELDS ? countryFeatureProblems(brand.countryCode, collection, next) : [];
    if (notOffered) return invalid(notOffered.message);
    const invariant = brokenInvariant(collection, next, brand, !current);
    if (invariant) return { code: "INVARIANT_VIOLATED", reason: `${collection} breaks ${invariant}.` };

    if (collection === "designer_payments" && !current) {
      const isTooMuch = exceedsEarnings(archive, brand, next as object as DesignerPayment);
      if (isTooMuch)
        return { code: "INVARIANT_VIOLATED", reason: `${collection} breaks PAYOUT_WITHIN_EARNED_BALANCE.` };
    }

    const taken = keysOf(collection).takenBy(next);
    return taken && { code: "DUPLICATE", reason: taken.key.message };
  };
}

const isCollection = (table: string): table is CollectionName => COLLECTION_NAMES.some((name) => name === table);

/**
 * Whether the document replicates to this terminal: it must be of its brand and, if it belongs to a store, of its
 * store.
 */
export function isWithinReach(device: Device, collection: CollectionName, document: WireDocument): boolean {
  if (collection === "brands") return document.id === device.brandId;
  if (collection === "platform_settings") return true;
  // Documents without a brand do not replicate, except national holidays.
  const isOfBrand = document["brandId"] === device.brandId || (collection === "holidays" && !document["brandId"]);
  return isOfBrand && (!storeScoped(collection) || document["storeId"] === device.storeId);
}

/** Returns the first immutable field that the change modifies. */
function frozenFieldChanged(rules: Immutability = { fields: [] }, current: WireDocument, next: WireDocument) {
  const changed = [...new Set([...Object.keys(current), ...Object.keys(next)])].filter(
    (field) => !isDeepStrictEqual(current[field], next[field]),
  );
  const { fields, frozenOnceSet, editableWhenFrozen = [], revertible, serverAssigned = [] } = rules;
  if (frozenOnceSet !== undefined && current[frozenOnceSet] !== undefined) {
    const open = new Set<string>([...ALWAYS_WRITABLE_FIELDS, ...editableWhenFrozen]);
    if (revertible) {
      const { field, from, to, clears, mayClear } = revertible;
      const isReverted =
        from.some((value) => value === current[field]) &&
        next[field] === to &&
        clears.every((cleared) => next[cleared] === undefined);
      if (isReverted) {
        for (const one of [field, ...clears]) open.add(one);
        for (const one of mayClear) if (next[one] === undefined) open.add(one);
      }
    }
    return changed.find((field) => !open.has(field));
  }
  const fixed = new Set<string>([...ALWAYS_IMMUTABLE_FIELDS, ...fields, ...serverAssigned]);
  return changed.find((field) => fixed.has(field));
}

/**
 * Returns the path of the first reference that this write sets to an archived document. Cancelled orders and revoked
 * terminals still count as valid targets: work from before that may arrive later.
 */
function newReferenceToArchived(
  archive: Archive,
  collection: CollectionName,
  next: WireDocument,
  current: WireDocument | undefined,
): string | undefined {
  for (const [path, reference] of Object.entries(integrityRulesFor(collection)?.references ?? {})) {
    if (!reference || reference.allowInactiveTarget) continue;
    const earlier = valuesAt(current, path);
    const isArchived = valuesAt(next, path).some((id) => {
      const target = typeof id === "string" && !earlier.includes(id) && archive.get(reference.target, id);
      return target && isArchivedRecord(target);
    });
    if (isArchived) return path;
  }
  return undefined;
}

function isArchivedRecord(document: object): boolean {
  const { deletedAt = "", active = true } = document as { readonly deletedAt?: string; readonly active?: boolean };
  return deletedAt !== "" || !active;
}

/** Refuses documents that are valid, but that a terminal is not allowed to write. */
function refuseIfNotAllowedFromTill(
  archive: Archive,
  device: Device,
  collection: CollectionName,
  next: WireDocument,
): Refusal | undefined {
  if (collection === "attribute_options" && (next["price"] || next["handPieceRate"] || !next["createdInline"])) {
    return { code: "VALIDATION_FAILED", reason: "An option added at the counter carries no price." };
  }
  if (collection === "stock_movements") {
    const reason = Object.values(STOCK_REASONS).find(({ code }) => code === next["reason"]);
    if (reason?.writer !== "device") {
      return { code: "VALIDATION_FAILED", reason: "Only head office records this kind of stock movement." };
    }
  }
  if (collection !== "user_credentials") return undefined;
  // Only head office writes users, so a missing user cannot just be waiting to replicate.
  const user = archive.get("users", String(next["userId"]));
  if (user?.brandId !== device.brandId) return { code: "REFERENCE_NOT_FOUND", reason: "This brand has no such user." };
  if (!hasBrandWideStoreAccess(user.role)) return undefined;
  return { code: "CAPABILITY_REQUIRED", reason: "A terminal does not change the password of a brand-wide account." };
}
