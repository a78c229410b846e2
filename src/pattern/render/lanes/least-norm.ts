/** The sum of each coefficient times its variable must be `total`. */
interface Equation {
  /**
   * One for each weight, in the same order.
   */
  readonly coefficients: readonly number[];
  readonly total: number;
}

/** The values that meet all equations with the least weighted sum of squares, by Lagrange multipliers. */
export function leastNorm(equations: readonly Equation[], weights: readonly number[]): number[] | undefined {
  const isEmpty = ({ coefficients }: Equation) => coefficients.every((coefficient) => coefficient === 0);
  // Without coefficients the sum is 0, so another total cannot be met. A total of about 0 holds
  // anyway, and its row is dropped because it would make the matrix singular.
  if (equations.some((equation) => isEmpty(equation) && Math.abs(equation.total) > 1e-6)) return undefined;

  const rows = equations.filter((equation) => !isEmpty(equation));
  // Weights must not be 0. For x + y = 6 with weights 1 and 2 the entry is 1.5 and the multiplier
  // 4, which gives x = 4 and y = 2.
  const matrix = rows.map((a) =>
    rows.map((b) => weights.reduce((sum, weight, i) => sum + (a.coefficients[i]! * b.coefficients[i]!) / weight, 0)),
  );
  const totals = rows.map(({ total }) => total);
  const multipliers = solveSmall(matrix, totals);
  // Repeated equations also end here, even when they agree.
  if (!multipliers) return undefined;
  return weights.map(
    (weight, i) => rows.reduce((sum, row, r) => sum + row.coefficients[i]! * multipliers[r]!, 0) / weight,
  );
}

/** Gaussian elimination with partial pivoting. Undefined for a singular matrix. */
function solveSmall(matrix: readonly (readonly number[])[], totals: readonly number[]): number[] | undefined {
  const size = totals.length;
  const rows = matrix.map((row, r) => [...row, totals[r]!]);
  for (let column = 0; column < size; column++) {
    let largest = column;
    for (let r = column + 1; r < size; r++) {
      if (Math.abs(rows[r]![column]!) > Math.abs(rows[largest]![column]!)) largest = r;
    }
    const pivot = rows[largest]!;
    if (Math.abs(pivot[column]!) < 1e-12) return undefined;
    rows[largest] = rows[column]!;
    rows[column] = pivot;
    for (const row of rows.slice(column + 1)) {
      const factor = row[column]! / pivot[column]!;
      // The column at `size` holds the totals, so it is reduced too.
      for (let c = column; c <= size; c++) row[c]! -= factor * pivot[c]!;
    }
  }
  const solution = totals.map(() => 0);
  for (let r = size - 1; r >= 0; r--) {
    const row = rows[r]!;
    // Values not yet solved are still 0 and add nothing to the sum.
    solution[r] = solution.reduce((rest, value, c) => rest - row[c]! * value, row[size]!) / row[r]!;
  }
  return solution;
}
