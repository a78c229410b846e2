const PNG_START = 0x89_50_4e_47;
const JPEG_START = 0xff_d8;
/** The markers from 0xc0 to 0xcf begin a frame, except these. */
const NOT_FRAMES = new Set([0xc4, 0xc8, 0xcc]);

/** The pixels that a PNG or JPEG file says it holds, without decoding it. 0 for other files and cut-off headers. */
export function declaredPixels(bytes: ArrayBuffer): number {
  const view = new DataView(bytes);
  if (view.byteLength < 24) return 0;
  if (view.getUint32(0) === PNG_START) return view.getUint32(16) * view.getUint32(20);
  if (view.getUint16(0) !== JPEG_START) return 0;
  for (let at = 2; at + 9 <= view.byteLength && view.getUint8(at) === 0xff;) {
    const marker = view.getUint8(at + 1);
    if (marker >> 4 === 0xc && !NOT_FRAMES.has(marker)) return view.getUint16(at + 5) * view.getUint16(at + 7);
    at += marker === 0xff ? 1 : 2 + view.getUint16(at + 2);
  }
  return 0;
}
