import { type CSSProperties, useCallback, useState } from "react";
import { createPortal } from "react-dom";
import { ProductTag } from "#print/layouts/ProductTag.tsx";
import { PREVIEW_PAPERS } from "#print/primitives/preview-papers.ts";
import { printDirectionOf, type PrintLanguage } from "#shared/printing/print-strings.ts";
import type { ProductTagDocument } from "#ui/papers/product-tags.ts";
import paperRules from "#print/styles/print.css?inline";

const PAPER = PREVIEW_PAPERS.tag50x25;
const FRAMED_WIDTH_PX = (PAPER.width * 96) / 25.4 + 2;
const MAX_ZOOM = 1.6;
const MIN_ZOOM = 0.5;

const FRAME = {
  "--paper-width": `${PAPER.width}mm`,
  "--paper-height": `${PAPER.height}mm`,
  width: `${PAPER.width}mm`,
  boxSizing: "content-box",
  marginInline: "auto",
  padding: 0,
  border: "1px solid #999",
  borderRadius: "1.5mm",
  overflow: "hidden",
} as CSSProperties;

/** One sticker, drawn by the layout that prints it. A shadow root keeps the screen's styles and the paper's apart. */
export function TagPreview({
  document,
  language,
}: {
  readonly document: ProductTagDocument;
  readonly language: PrintLanguage;
}) {
  const [root, setRoot] = useState<ShadowRoot>();
  const [zoom, setZoom] = useState(MAX_ZOOM);
  const attach = useCallback((host: HTMLDivElement) => {
    setRoot(host.shadowRoot ?? paperRootIn(host));
    const observer = new ResizeObserver(() => {
      setZoom(Math.max(MIN_ZOOM, Math.min(MAX_ZOOM, host.clientWidth / FRAMED_WIDTH_PX)));
    });
    observer.observe(host);
    return () => observer.disconnect();
  }, []);
  const direction = printDirectionOf(language);
  const sticker = (
    <div data-preview-paper="tag50x25" lang={language} dir={direction} style={{ ...FRAME, zoom }}>
      <div className="print-paper">
        <ProductTag document={document} language={language} direction={direction} />
      </div>
    </div>
  );
  return (
    <div ref={attach} className="overflow-hidden">
      {root && createPortal(sticker, root)}
    </div>
  );
}

function paperRootIn(host: HTMLElement): ShadowRoot {
  const root = host.attachShadow({ mode: "open" });
  try {
    const rules = new CSSStyleSheet();
    rules.replaceSync(paperRules);
    root.adoptedStyleSheets = [rules];
  } catch {
    // The sticker's text still shows.
  }
  return root;
}
