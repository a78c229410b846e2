import { TAPPE_DESIGN_IMAGE_LIMIT } from "#bridge/print-job.ts";

/** Base64 adds a third. The rest leaves room for the data URL's prefix. */
const MAX_SVG_BYTES = 0.74 * TAPPE_DESIGN_IMAGE_LIMIT;
/** About 250 dots to the inch on A4. */
const LONGER_SIDE_PX = 2000;

/** Returns the SVG as it is or, where it is too large for a print job, an SVG that holds a bitmap of it. */
export async function printablePicture(svg: string): Promise<string> {
  const file = new Blob([svg], { type: "image/svg+xml" });
  if (file.size <= MAX_SVG_BYTES) return svg;
  const canvas = await painted(file);
  const size = `width="${canvas.width}" height="${canvas.height}"`;
  const bitmap = `<image ${size} href="${canvas.toDataURL("image/png")}"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="0 0 ${canvas.width} ${canvas.height}">${bitmap}</svg>`;
}

async function painted(file: Blob): Promise<HTMLCanvasElement> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  await image.decode().finally(() => URL.revokeObjectURL(image.src));
  const scale = LONGER_SIDE_PX / Math.max(image.width, image.height);
  const canvas = document.createElement("canvas");
  canvas.width = Math.round(image.width * scale);
  canvas.height = Math.round(image.height * scale);
  const surface = canvas.getContext("2d");
  if (!surface) throw new Error("The design could not be drawn for printing.");
  // Over a transparent picture, some drivers turn the whole page into a bitmap.
  surface.fillStyle = "#fff";
  surface.fillRect(0, 0, canvas.width, canvas.height);
  surface.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}
