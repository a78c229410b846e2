/*
 * Tells a terminal how much of one product the other stores of its brand hold. The route first has
 * `personWith` check the user named in the query, which throws on refusal, and only then reads the
 * archive. On-hand figures are computed from the stock movements at each request.
 */
import type { Archive } from "#dev/head-office/archive.ts";
import type { DeviceRoutes } from "#dev/head-office/devices.ts";
import { canInStore } from "#shared/business/access/capability-checks.ts";
import { computeOnHand } from "#shared/business/stock/ledger.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { appError } from "#shared/errors.ts";

/** Returns the user on whose behalf a terminal asks. The user must have the capability in the terminal's store. */
export function personWith(
  archive: Archive,
  capability: Capability,
  store: { readonly storeId: string; readonly brandId: string },
  userId: string | null | undefined,
): User {
  // A missing id, an unknown user and a user without the capability all end in the same error.
  const user = archive.get("users", userId ?? "");
  const place = { id: store.storeId, brandId: store.brandId };
  if (user && canInStore(user, capability, place, archive.all("role_configs"))) return user;
  throw appError("CAPABILITY_REQUIRED", `This needs ${capability}.`, { capability });
}

export const stockRoutes = (archive: Archive): DeviceRoutes => ({
  "GET /v1/sync/stock-elsewhere"({ device, query }) {
    personWith(archive, "inventory.stock_elsewhere", device, query.get("userId"));
    const productId = query.get("productId");
    // Not filtered by brand: movements of other brands match none of the stores selected below.
    const movements = archive
      .all("stock_movements")
      .filter((movement) => movement.productId === productId && movement.storeId !== device.storeId);
    const variants = archive.all("product_variants").filter((variant) => variant.productId === productId);
    const stores = archive
      .all("stores")
      .filter(({ id, brandId }) => id !== device.storeId && brandId === device.brandId);
    // Each store is paired with each variant, even without movements: two stores and three
    // variants give six items.
    return {
      readAt: new Date().toISOString(),
      items: stores.flatMap(({ id: storeId, name: storeName }) =>
        variants.map(({ id: variantId }) => ({
          storeId,
          storeName,
          variantId,
          onHand: computeOnHand(movements.filter((one) => one.storeId === storeId && one.variantId === variantId)),
        })),
      ),
    };
  },
});
