/**
 * The phase `psi` at the arc length `s`. A phase counts repeats: repeat j covers the phases j to j + 1, and the
 * fraction is the position across the tile's width. Between knots the phase is linear, and beyond them it runs on.
 */
export interface Knot {
  readonly s: number;
  readonly psi: number;
}

export const frac = (value: number): number => value - Math.floor(value);

export function knotPsi(knots: readonly Knot[], s: number): number {
  let i = 0;
  while (i < knots.length - 2 && s > knots[i + 1]!.s) i++;
  const from = knots[i]!;
  const to = knots[i + 1] ?? from;
  return to.s - from.s <= 1e-12 ? from.psi : from.psi + ((s - from.s) / (to.s - from.s)) * (to.psi - from.psi);
}

export function knotS(knots: readonly Knot[], psi: number): number {
  const rises = knots[knots.length - 1]!.psi >= knots[0]!.psi;
  let i = 0;
  while (i < knots.length - 2 && (rises ? psi > knots[i + 1]!.psi : psi < knots[i + 1]!.psi)) i++;
  const from = knots[i]!;
  const to = knots[i + 1] ?? from;
  const phases = to.psi - from.psi;
  return Math.abs(phases) <= 1e-12 ? from.s : from.s + ((psi - from.psi) / phases) * (to.s - from.s);
}
