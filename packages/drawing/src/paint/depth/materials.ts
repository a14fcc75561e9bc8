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

export const MATERIAL_PRESETS: ReadonlyMap<string, Material> = new Map<string, Material>([
  [
    "legacyMatte",
    { specularShape: 0, specularWhite: 0, diffuseShape: 1, diffuseWhite: 0, power: 0, blinn: true },
  ],
  [
    "legacyPlastic",
    {
      specularShape: 0,
      specularWhite: 1,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 32,
      blinn: true,
    },
  ],
  [
    "legacyMetal",
    {
      specularShape: 1,
      specularWhite: 0,
      diffuseShape: 2 / 3,
      diffuseWhite: 0,
      power: 32,
      blinn: true,
    },
  ],
  [
    "legacyWireframe",
    { specularShape: 0, specularWhite: 0, diffuseShape: 0, diffuseWhite: 0, power: 0 },
  ],
  ["matte", { specularShape: 0, specularWhite: 0, diffuseShape: 1, diffuseWhite: 0, power: 0 }],
  [
    "plastic",
    { specularShape: 0, specularWhite: 0.6, diffuseShape: 1, diffuseWhite: 0, power: 12 },
  ],
  [
    "metal",
    {
      specularShape: -0.32,
      specularWhite: 1.32,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 12,
      diffuseFresnel: 4,
    },
  ],
  [
    "warmMatte",
    { specularShape: 0, specularWhite: 0.3, diffuseShape: 1, diffuseWhite: 0, power: 8 },
  ],
  [
    "translucentPowder",
    {
      specularShape: 0,
      specularWhite: 0.3,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 10,
      blinn: true,
      diffuseFresnel: 2,
      alphaFresnel: -1,
      diffuseAlpha: 0.7,
    },
  ],
  [
    "powder",
    {
      specularShape: 0,
      specularWhite: 0.3,
      diffuseShape: 0.5,
      diffuseWhite: 0.5,
      power: 10,
      blinn: true,
      diffuseFresnel: 2,
    },
  ],
  [
    "dkEdge",
    {
      specularShape: 0,
      specularWhite: 1,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 35,
      diffuseFresnel: -2,
    },
  ],
  [
    "softEdge",
    {
      specularShape: 0,
      specularWhite: 1,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 35,
      diffuseFresnel: 4,
      alphaFresnel: -10,
    },
  ],
  [
    "clear",
    {
      specularShape: 0,
      specularWhite: 0.6,
      diffuseShape: 1,
      diffuseWhite: 0,
      power: 20,
      diffuseFresnel: -8,
      alphaFresnel: 1,
      diffuseAlpha: 0.1,
      ambientAlpha: 1,
    },
  ],
  [
    "flat",
    {
      specularShape: 0,
      specularWhite: 0.8,
      diffuseShape: 0,
      diffuseWhite: 0,
      power: 50,
      diffuseFresnel: -4,
      emissive: 1,
    },
  ],
  [
    "softmetal",
    { specularShape: 0.5, specularWhite: 0.5, diffuseShape: 1, diffuseWhite: 0, power: 8 },
  ],
]);
