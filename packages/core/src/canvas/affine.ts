// Plane transforms with the 2D context's meaning: (x, y) goes to
// (a·x + c·y + e, b·x + d·y + f). In a product the right side applies first.

export interface Affine {
  readonly a: number;
  readonly b: number;
  readonly c: number;
  readonly d: number;
  readonly e: number;
  readonly f: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export const identity: Affine = Object.freeze({ a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 });

export function multiply(left: Affine, right: Affine): Affine {
  return {
    a: left.a * right.a + left.c * right.b,
    b: left.b * right.a + left.d * right.b,
    c: left.a * right.c + left.c * right.d,
    d: left.b * right.c + left.d * right.d,
    e: left.a * right.e + left.c * right.f + left.e,
    f: left.b * right.e + left.d * right.f + left.f,
  };
}

export function determinant({ a, b, c, d }: Affine): number {
  return a * d - b * c;
}

/** A transform that flattens the plane, or all but does, has no inverse. */
export function invert(matrix: Affine): Affine | undefined {
  const { a, b, c, d, e, f } = matrix;
  const area = determinant(matrix);
  const largest = Math.max(Math.abs(a), Math.abs(b), Math.abs(c), Math.abs(d));
  if (!Number.isFinite(area) || !(Math.abs(area) > 1e-12 * largest * largest)) return undefined;
  return {
    a: d / area,
    b: -b / area,
    c: -c / area,
    d: a / area,
    e: (c * f - d * e) / area,
    f: (b * e - a * f) / area,
  };
}

export function transformPoint({ a, b, c, d, e, f }: Affine, { x, y }: Point): Point {
  return { x: a * x + c * y + e, y: b * x + d * y + f };
}

export function translation(x: number, y: number): Affine {
  return { a: 1, b: 0, c: 0, d: 1, e: x, f: y };
}

export function scaling(x: number, y: number): Affine {
  return { a: x, b: 0, c: 0, d: y, e: 0, f: 0 };
}

export function rotation(radians: number): Affine {
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)];
  return { a: cos, b: sin, c: -sin, d: cos, e: 0, f: 0 };
}

export function rotationAbout({ x, y }: Point, radians: number): Affine {
  return multiply(multiply(translation(x, y), rotation(radians)), translation(-x, -y));
}

export function isFiniteAffine({ a, b, c, d, e, f }: Affine): boolean {
  return [a, b, c, d, e, f].every(Number.isFinite);
}
