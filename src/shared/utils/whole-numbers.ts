/**
 * Exact arithmetic for everything that is counted: money in minor units, quantities and rates in thousandths. A share, a
 * tax or a line's amount is a product of whole numbers divided once, so it is rounded once and no remainder gets lost.
 */

export const isWholeAndPositive = (value: number): boolean => Number.isInteger(value) && value > 0;

export const sumOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);

/**
 * `value × numerator ÷ denominator` as a whole number, halves rounded up. A negative value gives the mirrored result,
 * so that a correction takes back exactly what it corrects.
 */
export function multiplyDivide(value: number, numerator: number, denominator: number): number {
  const product = value * numerator;
  if (Math.abs(product) <= Number.MAX_SAFE_INTEGER) {
    const remainder = product % denominator;
    const whole = (product - remainder) / denominator;
    return 2 * Math.abs(remainder) >= denominator ? whole + Math.sign(product) : whole;
  }
  const wide = BigInt(value) * BigInt(numerator);
  const divisor = 2n * BigInt(denominator);
  const half = wide < 0n ? -BigInt(denominator) : BigInt(denominator);
  return Number((2n * wide + half) / divisor);
}

/**
 * Splits a whole, non-negative total in proportion to the weights, by largest remainder: the shares are whole and add
 * up to the total. Leftover units go to the largest remainders, or to the first on a tie. No share exceeds its weight
 * while the total is at most the sum of the weights. Weights of 0 or less get nothing; if there are no others, all
 * shares are 0.
 */
export function splitByWeight(total: number, weights: readonly number[]): number[] {
  const wideWeights = weights.map((weight) => (weight > 0 ? BigInt(weight) : 0n));
  const sum = wideWeights.reduce((left, right) => left + right, 0n);
  if (sum === 0n) return weights.map(() => 0);

  const wideTotal = BigInt(total);
  const products = wideWeights.map((weight) => wideTotal * weight);
  const shares = products.map((product) => product / sum);
  const leftOver = Number(wideTotal - shares.reduce((left, right) => left + right, 0n));

  const byRemainder = products
    .map((product, index) => ({ index, remainder: product % sum }))
    .sort((a, b) => (a.remainder === b.remainder ? a.index - b.index : a.remainder > b.remainder ? -1 : 1));
  const raised = new Set(byRemainder.slice(0, leftOver).map(({ index }) => index));
  return shares.map((share, index) => Number(share) + (raised.has(index) ? 1 : 0));
}
