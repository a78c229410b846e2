/*
 * Turns a rendered sheet into the bytes of a one-page PDF. The page is laid out first, measured
 * with the same fonts that the page's text uses, and the sheet's layers and the extras are then
 * written against that layout. Repeated shapes become form objects and layers become
 * optional-content groups, which the content stream reaches through names in the page's resources.
 * Title and producer go into both the document information and an XMP packet before the file is
 * saved and its version header adjusted.
 */
import { PDFDocument, PDFHexString, PDFName, type PDFRef, PDFString, StandardFonts } from "pdf-lib";
import { instanceSheet, symbolBox, type TileSymbol } from "#pattern/export/instancing.ts";
import { type ExportMeta, layoutExtras, type Measure } from "#pattern/export/page-extras.ts";
import { artLayer, extraLayers, pageContent, type PdfLayer, PT, symbolContent } from "#pattern/export/pdf-content.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";

const CREATOR = "Tappe Set Zelbric";
const PRODUCER = `${CREATOR} (pdf-lib)`;

export async function writePdf(sheet: RenderedSheet, meta: ExportMeta, now: Date): Promise<Uint8Array> {
  // Otherwise the library would enter its own producer, creator and dates.
  const document = await PDFDocument.create({ updateMetadata: false });
  const { context } = document;
  const regular = document.embedStandardFont(StandardFonts.Helvetica);
  const bold = document.embedStandardFont(StandardFonts.HelveticaBold);
  // Width grows linearly with size, so a size in millimetres gives a width in millimetres.
  const measure: Measure = (text, size, isBold) => (isBold ? bold : regular).widthOfTextAtSize(text, size);

  const extras = layoutExtras(sheet, meta, measure, now);
  const { layers: sheetLayers, symbols } = instanceSheet(sheet);
  const layers = [...sheetLayers.map((layer) => artLayer(layer, extras)), ...extraLayers(extras)];
  // These keys must match the names that the content stream uses: shapes go by their id, layers by
  // their index in the same array that is passed to the page's stream.
  const resources = {
    XObject: Object.fromEntries(symbols.map((symbol) => [`T${symbol.id}`, addForm(document, symbol)])),
    Properties: Object.fromEntries(addLayers(document, layers).map((group, i) => [`MC${i}`, group])),
    Font: { FR: regular.ref, FB: bold.ref },
  };

  const { pageW, pageH, art } = extras;
  const { node: page } = document.addPage([pageW * PT, pageH * PT]);
  // PDF boxes list left, bottom, right and top, counted from the page's bottom. A 300 x 200 sheet
  // at (12, 12) on a page 261.75 high spans 49.75 to 249.75 mm upward.
  const sheetBox = [art.x, pageH - art.y - art.h, art.x + art.w, pageH - art.y].map((mm) => mm * PT);
  page.set(PDFName.of("CropBox"), context.obj([0, 0, pageW * PT, pageH * PT]));
  page.set(PDFName.of("TrimBox"), context.obj(sheetBox));
  page.set(PDFName.of("BleedBox"), context.obj(sheetBox));
  page.set(PDFName.of("Resources"), context.obj(resources));
  page.set(PDFName.of("Contents"), context.register(context.flateStream(pageContent(layers))));

  describe(document, meta.title ?? CREATOR, now);
  return asVersion16(await document.save({ useObjectStreams: false }));
}

function addForm({ context }: PDFDocument, symbol: TileSymbol): PDFRef {
  const { x0, y0, x1, y1 } = symbolBox(symbol);
  // The box clips the shape and is in millimetres like its stream, since the scale to points comes
  // with each placement. One millimetre of room on each side keeps edges from being cut.
  const form = { Type: "XObject", Subtype: "Form", FormType: 1, BBox: [x0 - 1, y0 - 1, x1 + 1, y1 + 1], Resources: {} };
  return context.register(context.flateStream(symbolContent(symbol), form));
}

/** One optional-content group for each layer, all listed and switched on. */
function addLayers({ context, catalog }: PDFDocument, layers: readonly PdfLayer[]): PDFRef[] {
  // Registering yields references, so the catalog and the page's resources share the same group
  // objects. Their order follows the layers, which the caller's numbering needs.
  const groups = layers.map(({ name }) =>
    context.register(context.obj({ Type: "OCG", Name: PDFHexString.fromText(name), Intent: "View" })),
  );
  const defaults = { Order: groups, ON: groups, Name: PDFString.of("Layers") };
  catalog.set(PDFName.of("OCProperties"), context.obj({ OCGs: groups, D: defaults }));
  return groups;
}

function describe(document: PDFDocument, title: string, now: Date): void {
  document.setTitle(title);
  document.setCreator(CREATOR);
  document.setProducer(PRODUCER);
  const packet = new TextEncoder().encode(xmpPacket(title, now.toISOString()));
  // Stored uncompressed, unlike the page's content, so the packet can be read without inflating
  // it.
  const stream = document.context.stream(packet, { Type: "Metadata", Subtype: "XML" });
  document.catalog.set(PDFName.of("Metadata"), document.context.register(stream));
}

/**
 * The title loses "<" and "&", which would break the XML, so it can differ here from the title in
 * the document information.
 */
const xmpPacket = (title: string, instant: string): string =>
  [
    '<?xpacket begin="\uFEFF" id="W5M0MpCehiHzreSzNTczkc9d"?>',
    '<x:xmpmeta xmlns:x="adobe:ns:meta/">',
    '<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">',
    '<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/"',
    ' xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmlns:pdf="http://ns.adobe.com/pdf/1.3/">',
    "<dc:format>application/pdf</dc:format>",
    `<dc:title><rdf:Alt><rdf:li xml:lang="x-default">${title.replace(/[<&]/g, "")}</rdf:li></rdf:Alt></dc:title>`,
    `<xmp:CreatorTool>${CREATOR}</xmp:CreatorTool>`,
    `<xmp:CreateDate>${instant}</xmp:CreateDate><xmp:ModifyDate>${instant}</xmp:ModifyDate>`,
    `<pdf:Producer>${PRODUCER}</pdf:Producer>`,
    '</rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end="w"?>',
  ].join("");

/** The library always declares 1.7, although nothing in the file needs more than 1.6. */
function asVersion16(bytes: Uint8Array): Uint8Array {
  // Changes one digit in place. The length stays the same, so the byte offsets in the
  // cross-reference table still hold. Any other header is left as it is.
  if (String.fromCharCode(...bytes.subarray(0, 8)) === "%PDF-1.7") bytes[7] = "6".charCodeAt(0);
  return bytes;
}
