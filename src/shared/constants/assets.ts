export const RASTER_IMAGE_TYPES = ["image/png", "image/jpeg", "image/webp"] as const;
export const DESIGN_FILE_TYPES = ["application/pdf", "application/postscript", "application/illustrator"] as const;

/** A brand may set its own window; 0 keeps the files for good. */
export const DEFAULT_DELIVERABLE_RETENTION_DAYS = 365;

/** The name under which an asset's file is attached to its document. */
export const ASSET_ATTACHMENT_ID = "file";

interface AssetKindDefinition {
  readonly code: string;
  readonly name: string;
  /** `always`: the file travels to every terminal with its document. `on_demand`: it is fetched when somebody opens it. */
  readonly replication: "always" | "on_demand";
  /** Days after which the file may be purged; absent means never. */
  readonly retentionDays?: number;
  readonly contentTypes: readonly string[];
}

export const ASSET_KINDS = {
  brand_logo: {
    code: "brand_logo",
    name: "Brand Logo",
    replication: "always",
    contentTypes: RASTER_IMAGE_TYPES,
  },
  /** On documents that head office renders. Belongs to no brand, so no terminal ever holds it. */
  platform_watermark: {
    code: "platform_watermark",
    name: "Platform Watermark",
    replication: "on_demand",
    contentTypes: RASTER_IMAGE_TYPES,
  },
  /** What a digital designer returns for one garment: artwork, a machine's file or a preview. */
  deliverable: {
    code: "deliverable",
    name: "Designer Deliverable",
    replication: "on_demand",
    retentionDays: DEFAULT_DELIVERABLE_RETENTION_DAYS,
    contentTypes: [...DESIGN_FILE_TYPES, ...RASTER_IMAGE_TYPES],
  },
  product_image: {
    code: "product_image",
    name: "Product Image",
    replication: "on_demand",
    contentTypes: RASTER_IMAGE_TYPES,
  },
} as const satisfies Record<string, AssetKindDefinition>;
