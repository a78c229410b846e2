import { createHash } from "node:crypto";
import { crc32, deflateSync } from "node:zlib";
import type { Write } from "#dev/head-office/archive.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { ASSET_ATTACHMENT_ID } from "#shared/constants/assets.ts";

const SIDE = 240;

/** Returns the writes that give the brand a logo: the asset with its attached image, and the updated brand. */
export function logoRecords(brand: Brand): Write[] {
  const picture = starPicture();
  const checksum = createHash("sha256").update(picture).digest("hex");
  const file = { fileName: "logo.png", contentType: "image/png" };
  const attachment = { digest: `sha256-${checksum}`, length: picture.length, type: file.contentType };
  const asset = {
    id: `${brand.id}-logo`,
    createdAt: brand.createdAt,
    updatedAt: brand.createdAt,
    version: 1,
    deletedAt: "",
    brandId: brand.id,
    kind: "brand_logo",
    ...file,
    byteSize: picture.length,
    checksum,
    _attachments: { [ASSET_ATTACHMENT_ID]: { ...attachment, data: picture.toString("base64") } },
  } as const;
  return [
    ["assets", asset],
    ["brands", { ...brand, logo: { assetId: asset.id, ...file } }],
  ];
}

/** A button with four holes in an eight-pointed star, as a grey PNG. */
function starPicture(): Buffer {
  // Each row begins with a byte for its filter; 0 is none.
  const rows = Array.from({ length: SIDE }, (_, y) => [
    0,
    ...Array.from({ length: SIDE }, (_, x) => (isInk((2 * x + 1) / SIDE - 1, (2 * y + 1) / SIDE - 1) ? 0 : 255)),
  ]);
  const header = Buffer.concat([uint32(SIDE), uint32(SIDE), Buffer.from([8, 0, 0, 0, 0])]);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(Buffer.from(rows.flat()))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function isInk(x: number, y: number): boolean {
  const [across, down] = [Math.abs(x), Math.abs(y)];
  const isStar = Math.max(across, down) < Math.SQRT1_2 || across + down < 1;
  const isHole = Math.hypot(across - 0.17, down - 0.17) < 0.09;
  return isStar && (Math.hypot(x, y) > 0.52 || isHole);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))]);
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}
