import type { ReactNode } from "react";
import type { PrintedFooter } from "#bridge/print-job.ts";
import { PageField } from "#print/layouts/PagePieces.tsx";
import type { PrintDirection, PrintStrings } from "#shared/printing/print-strings.ts";

interface PageFootProps {
  readonly footer: PrintedFooter;
  readonly t: PrintStrings;
  readonly direction: PrintDirection;
}

export function PageFoot({ footer: { address, phone, instagramHandle }, t, direction }: PageFootProps) {
  if (address === undefined && phone === undefined && instagramHandle === undefined) return null;
  return (
    <footer className="foot">
      <PageField className="foot-address" label={t.footerAddress} value={address} direction={direction} />
      <PageField label={t.footerPhone} value={phone} direction={direction} code />
      <InstagramHandle handle={instagramHandle} />
    </footer>
  );
}

interface FootReserveProps {
  readonly columns: number;
  readonly children?: ReactNode;
}

/** Repeats at the end of every page of its table, and so keeps the rows out of the docked foot. */
export function FootReserve({ columns, children }: FootReserveProps) {
  return (
    <tfoot>
      <tr>
        <td className="foot-reserve" colSpan={columns}>
          {children}
        </td>
      </tr>
    </tfoot>
  );
}

export function InstagramHandle({ handle }: { readonly handle: string | undefined }) {
  if (handle === undefined) return null;
  return (
    <div className="handle">
      <bdi dir="ltr">
        <InstagramGlyph />
        {handle}
      </bdi>
    </div>
  );
}

function InstagramGlyph() {
  return (
    <svg className="glyph" viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeWidth="2" aria-hidden>
      <rect x="2.5" y="2.5" width="19" height="19" rx="5.5" />
      <circle cx="12" cy="12" r="4.5" />
      <circle cx="17.6" cy="6.4" r="1.1" fill="currentColor" stroke="none" />
    </svg>
  );
}
