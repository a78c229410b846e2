import { Fragment, type ReactNode } from "react";
import type { PrintDirection } from "#shared/printing/print-strings.ts";
import { hasStrongDirectionalCharacter } from "#shared/utils/bidi.ts";

/** One value as an isolate, ordered by its first letter. Without letters it follows the paper's direction. */
export function BidiValue({ value, direction }: { readonly value: string; readonly direction: PrintDirection }) {
  return <bdi dir={direction === "rtl" && !hasStrongDirectionalCharacter(value) ? "rtl" : "auto"}>{value}</bdi>;
}

interface BidiRowProps {
  readonly values: readonly string[];
  readonly direction: PrintDirection;
  readonly separator?: string;
}

/** The separators stay outside the isolates, so they take the direction of the line. */
export function BidiRow({ values, direction, separator = " + " }: BidiRowProps) {
  return values.map((value, place) => (
    <Fragment key={place}>
      {place > 0 && separator}
      <BidiValue value={value} direction={direction} />
    </Fragment>
  ));
}

/** Separates facts that are not added up. */
export const DOT = " · ";

/** A number: left to right on every paper. */
export const Ltr = ({ children }: { readonly children: ReactNode }) => <bdi dir="ltr">{children}</bdi>;

/** An amount or quantity that may name its currency or unit. On a Persian paper, a Persian word is read after the digits. */
export const Amount = ({ children }: { readonly children: ReactNode }) => (
  <bdi dir="ltr" className="amount">
    {children}
  </bdi>
);

/**
 * A phone, a date or a registration number. It breaks only at its own spaces, and its groups of digits read left to
 * right on every paper: right to left, "0912 345 6789" would be another number.
 */
export function CodeValue({ value }: { readonly value: string }) {
  return (
    <bdi className="code">
      {value.split(" ").map((word, place) => (
        <Fragment key={place}>
          {place > 0 && " "}
          <span className="unbroken">{word}</span>
        </Fragment>
      ))}
    </bdi>
  );
}
