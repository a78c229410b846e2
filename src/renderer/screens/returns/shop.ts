import type { InventorySettings } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { GoodsCatalogue } from "#ui/db/catalogue/goods-catalogue.ts";
import type { OnHandByVariant } from "#ui/db/stock/on-hand.ts";

/** What every step of the screen knows. */
export interface ReturnsShop {
  readonly brand: Brand;
  readonly branch: Branch;
  readonly zone: TradingZone;
  readonly settings: InventorySettings;
  readonly online: boolean;
  /** `undefined` while it loads. */
  readonly catalogue: GoodsCatalogue | undefined;
  /** `undefined` while it loads. */
  readonly onHand: OnHandByVariant | undefined;
}

export type StockedShop = ReturnsShop & { readonly catalogue: GoodsCatalogue; readonly onHand: OnHandByVariant };

export const isStocked = (shop: ReturnsShop): shop is StockedShop => Boolean(shop.catalogue && shop.onHand);
