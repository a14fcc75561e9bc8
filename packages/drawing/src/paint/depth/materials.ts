// What shapes with bevels are made of: how much of the light that falls on them comes back
// in their own colour and in white.

export interface Material {
  /** Shares of the shape's colour and of white in what shines, and in what is lit. */
  readonly specularShape: number;
  readonly specularWhite: number;
  readonly diffuseShape: number;
  readonly diffuseWhite: number;
  /** How narrow what shines is; 0 when nothing does. */
  readonly power: number;
  /** It shines between the light and the reader, not where the light is thrown back. */
  readonly blinn?: boolean;
  /** What steep parts gain in light, and in density. */
  readonly diffuseFresnel?: number;
  readonly alphaFresnel?: number;
  /** How dense it is where a light falls on it, and in the light that is everywhere. */
  readonly diffuseAlpha?: number;
  readonly ambientAlpha?: number;
  /** How much of its colour it shows without any light. */
  readonly emissive?: number;
}

/** What shines comes first, then what is lit, each in the shape's colour and in white. */
function material(
  [specularShape, specularWhite]: readonly [shape: number, white: number],
  [diffuseShape, diffuseWhite]: readonly [shape: number, white: number],
  power: number,
  more?: Partial<Material>,
): Material {
  return { specularShape, specularWhite, diffuseShape, diffuseWhite, power, ...more };
}

export const MATERIAL_PRESETS: ReadonlyMap<string, Material> = new Map(
  Object.entries({
    legacyMatte: material([0, 0], [1, 0], 0, { blinn: true }),
    legacyPlastic: material([0, 1], [1, 0], 32, { blinn: true }),
    legacyMetal: material([1, 0], [2 / 3, 0], 32, { blinn: true }),
    legacyWireframe: material([0, 0], [0, 0], 0),
    matte: material([0, 0], [1, 0], 0),
    plastic: material([0, 0.6], [1, 0], 12),
    metal: material([-0.32, 1.32], [1, 0], 12, { diffuseFresnel: 4 }),
    warmMatte: material([0, 0.3], [1, 0], 8),
    translucentPowder: material([0, 0.3], [1, 0], 10, {
      blinn: true,
      diffuseFresnel: 2,
      alphaFresnel: -1,
      diffuseAlpha: 0.7,
    }),
    powder: material([0, 0.3], [0.5, 0.5], 10, { blinn: true, diffuseFresnel: 2 }),
    dkEdge: material([0, 1], [1, 0], 35, { diffuseFresnel: -2 }),
    softEdge: material([0, 1], [1, 0], 35, { diffuseFresnel: 4, alphaFresnel: -10 }),
    clear: material([0, 0.6], [1, 0], 20, {
      diffuseFresnel: -8,
      alphaFresnel: 1,
      diffuseAlpha: 0.1,
      ambientAlpha: 1,
    }),
    flat: material([0, 0.8], [0, 0], 50, { diffuseFresnel: -4, emissive: 1 }),
    softmetal: material([0.5, 0.5], [1, 0], 8),
  }),
);
