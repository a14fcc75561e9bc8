// Fits a curve through points by least squares. Exponential, logarithmic and power curves
// are straight lines once their axes are bent, so one fit serves all.

export type CurveKind = "linear" | "exp" | "log" | "poly" | "power";

export interface Curve {
  readonly valueAt: (x: number) => number;
  /** The factors of x to the power of 0, 1, 2 and so on, with the axes of the kind bent. */
  readonly coefficients: readonly number[];
  /** 1 for a perfect fit. */
  readonly rSquared: number;
}

type Sample = readonly [x: number, y: number];

const bendsX: ReadonlySet<CurveKind> = new Set(["log", "power"]);
const bendsY: ReadonlySet<CurveKind> = new Set(["exp", "power"]);

/** Nothing when there are too few points for the curve. */
export function fitCurve(
  samples: readonly Sample[],
  kind: CurveKind,
  order = kind === "poly" ? 2 : 1,
  intercept?: number,
): Curve | undefined {
  const [bentX, bentY] = [bendsX.has(kind), bendsY.has(kind)];
  const bent = samples
    .map(([x, y]): Sample => [bentX ? Math.log(x) : x, bentY ? Math.log(y) : y])
    .filter((sample) => sample.every(Number.isFinite));
  const fixed = intercept !== undefined && bentY ? Math.log(intercept) : intercept;
  const coefficients = fitPolynomial(bent, order, fixed);
  if (!coefficients) return undefined;
  const evaluate = (x: number) => coefficients.reduceRight((sum, factor) => sum * x + factor, 0);
  const mean = bent.reduce((sum, [, y]) => sum + y, 0) / bent.length;
  const missed = bent.reduce((sum, [x, y]) => sum + (y - evaluate(x)) ** 2, 0);
  const spread = bent.reduce((sum, [, y]) => sum + (y - mean) ** 2, 0);
  return {
    coefficients,
    rSquared: spread > 0 ? 1 - missed / spread : 1,
    valueAt: (x) => {
      const y = evaluate(bentX ? Math.log(x) : x);
      return bentY ? Math.exp(y) : y;
    },
  };
}

/** Works around the middle of the points, where high powers keep their precision. */
function fitPolynomial(
  samples: readonly Sample[],
  order: number,
  intercept: number | undefined,
): number[] | undefined {
  const isFree = intercept === undefined;
  const terms = order + (isFree ? 1 : 0);
  if (new Set(samples.map(([x]) => x)).size < terms) return undefined;
  const centre = isFree ? samples.reduce((sum, [x]) => sum + x, 0) / samples.length : 0;
  const reach = Math.max(...samples.map(([x]) => Math.abs(x - centre))) || 1;
  const lowest = isFree ? 0 : 1;
  const matrix = Array.from({ length: terms }, () => new Array<number>(terms + 1).fill(0));
  for (const [x, y] of samples) {
    const at = (x - centre) / reach;
    const powers = Array.from({ length: terms }, (_, term) => at ** (term + lowest));
    for (const [row, left] of powers.entries()) {
      for (const [column, right] of powers.entries()) matrix[row]![column]! += left * right;
      matrix[row]![terms]! += left * (y - (intercept ?? 0));
    }
  }
  const solved = solve(matrix);
  if (!solved) return undefined;
  const scaled = isFree ? solved : [intercept, ...solved];
  return expandAround(
    scaled.map((factor, power) => factor / reach ** power),
    centre,
  );
}

/** Gauss with pivots; the last column is the right side. */
function solve(matrix: readonly number[][]): number[] | undefined {
  const rows = matrix.map((row) => [...row]);
  for (let column = 0; column < rows.length; column++) {
    const rest = rows.slice(column);
    const pivot = rest.reduce((best, row) =>
      Math.abs(row[column]!) > Math.abs(best[column]!) ? row : best,
    );
    if (Math.abs(pivot[column]!) < 1e-12) return undefined;
    const place = rows.indexOf(pivot);
    [rows[column], rows[place]] = [rows[place]!, rows[column]!];
    for (const row of rows) {
      if (row === pivot) continue;
      const factor = row[column]! / pivot[column]!;
      for (let at = column; at < row.length; at++) row[at]! -= factor * pivot[at]!;
    }
  }
  return rows.map((row, index) => row.at(-1)! / row[index]!);
}

/** Turns a polynomial in (x − centre) into one in x. */
function expandAround(factors: readonly number[], centre: number): number[] {
  let sum: number[] = [];
  for (const factor of factors.toReversed()) {
    const next = [factor, ...sum];
    for (const [power, own] of sum.entries()) next[power]! -= centre * own;
    sum = next;
  }
  return sum;
}
