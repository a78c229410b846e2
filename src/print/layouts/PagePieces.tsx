import { Fragment, type ReactNode } from "react";
import type { DescriptionRow, PrintedIdentity } from "#bridge/print-job.ts";
import { BidiRow, BidiValue, CodeValue, DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { Barcode } from "#print/primitives/Symbols.tsx";
import type { PrintDirection } from "#shared/printing/print-strings.ts";

export function BrandMark({ src }: { readonly src: string | undefined }) {
  return src ? <img className="brand-mark" src={src} alt="" /> : null;
}

interface PageFieldProps {
  readonly label: string;
  /** Without a value nothing is printed. */
  readonly value: string | undefined;
  readonly direction: PrintDirection;
  /** True for a phone, a number or a date, as opposed to prose. */
  readonly code?: boolean;
  readonly className?: string;
}

export function PageField({ label, value, direction, code = false, className = "" }: PageFieldProps) {
  if (value === undefined) return null;
  return (
    <div className={`field ${className}`}>
      <span className="label">{label}:</span>{" "}
      {code ? <CodeValue value={value} /> : <BidiValue value={value} direction={direction} />}
    </div>
  );
}

interface ListFieldProps {
  readonly label: string;
  readonly values: readonly string[];
  readonly direction: PrintDirection;
  readonly className?: string;
}

/** A label before several facts. */
export function ListField({ label, values, direction, className = "" }: ListFieldProps) {
  return (
    <div className={`field ${className}`}>
      <span className="label">{label}:</span> <BidiRow values={values} direction={direction} separator={DOT} />
    </div>
  );
}

export function StoreName({ name }: { readonly name: string }) {
  return (
    <div className="store-name">
      <bdi>{name}</bdi>
    </div>
  );
}

export function PrintedNumber({ number }: { readonly number: string }) {
  return (
    <div className="printed-number">
      <Ltr>{number}</Ltr>
    </div>
  );
}

/** The number above its barcode, or the notice printed instead until the order is taken. */
export function NumberBlock({ identity }: { readonly identity: PrintedIdentity }) {
  if (!identity.registered) return <div className="reversed">{identity.notice}</div>;
  return (
    <>
      <PrintedNumber number={identity.printedNumber} />
      <Barcode code={identity.barcode} />
    </>
  );
}

/** The rows that say what was ordered, each on a line of its own. */
export function Description(props: { readonly rows: readonly DescriptionRow[]; readonly direction: PrintDirection }) {
  return props.rows.map(({ label, values }, place) => (
    <div key={place} className={place === 0 ? "line-name" : "sub-line"}>
      {label && (
        <>
          <span className="label">
            <bdi>{label}</bdi>:
          </span>{" "}
        </>
      )}
      <BidiRow values={values} direction={props.direction} />
    </div>
  ));
}

/** A typed line is printed on a line of its own: garments are sewn from it. */
export function Notes({ label, value, direction }: Pick<PageFieldProps, "label" | "value" | "direction">) {
  if (value === undefined) return null;
  return (
    <div className="notes">
      <b>{label}: </b>
      {value.split(/\r?\n/).map((line, place) => (
        <Fragment key={place}>
          {place > 0 && <br />}
          <BidiValue value={line} direction={direction} />
        </Fragment>
      ))}
    </div>
  );
}

/** Carries a block inside a table, where it stays ahead of the foot reserve. The cell paints nothing itself. */
export function RunOnRow({ columns, children }: { readonly columns: number; readonly children: ReactNode }) {
  return (
    <tr>
      <td className="run-on" colSpan={columns}>
        {children}
      </td>
    </tr>
  );
}
