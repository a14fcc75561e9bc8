// The lights that shapes with bevels are seen in.

import type { Effects3D } from "@orvane/core/models/slide";
import { cosAndSine } from "./camera.ts";

type SceneLight = NonNullable<NonNullable<Effects3D["scene3d"]>["lightRig"]>;
/**
 * Not held to 0 to 1: a light in `flat` goes up to 3.843, and one in `brightRoom` is -0.5, which
 * takes light away.
 */
type Rgb = readonly [red: number, green: number, blue: number];
export type Vector = readonly [x: number, y: number, z: number];

interface PresetLight {
  /** 1 is full. */
  readonly rgb: Rgb;
  /** The direction before the rig is turned. It may have any length. */
  readonly direction: Vector;
  /** What `diffuse` light grows by and starts from, so that it reaches around a shape. */
  readonly scale: number;
  /**
   * With scale and offset both 0.5, a cosine from -1 to 1 becomes 0 to 1, so that even the side
   * turned away gets some light; 1 and 0 leave it as it is.
   */
  readonly offset: number;
  readonly specular: boolean;
  readonly diffuse: boolean;
}

interface LightRig {
  /**
   * One number for all three colours, so this part of a rig has no tint of its own.
   */
  readonly ambient: number;
  readonly lights: readonly PresetLight[];
}

/**
 * Naming one term switches the other off; see the two flags that `light` sets.
 */
type Terms = "both" | "specular" | "diffuse";

/**
 * A single number stands for grey. Scale 1 and offset 0 leave diffuse light unchanged; the rigs
 * that need other values spread the result and override them.
 */
function light(rgb: number | Rgb, direction: Vector, terms: Terms = "both"): PresetLight {
  return {
    rgb: typeof rgb === "number" ? [rgb, rgb, rgb] : rgb,
    direction,
    scale: 1,
    offset: 0,
    specular: terms !== "diffuse",
    diffuse: terms !== "specular",
  };
}

function rig(ambient: number, lights: readonly PresetLight[]): LightRig {
  return { ambient, lights };
}

/**
 * Looked up by exact name. In a Map, a name such as "constructor" finds nothing, which a plain
 * object would not ensure.
 */
const LIGHT_RIG_PRESETS: ReadonlyMap<string, LightRig> = new Map(
  Object.entries({
    threePt: rig(0, [
      light(1.141, [-0.6515, -0.2693, -0.7093]),
      light(0.5, [0.8482, 0.2469, -0.4686]),
      light(1, [0.5634, -0.2812, 0.7769]),
    ]),
    balanced: rig(0.13, [
      light(1.05, [0.5263, -0.4092, -0.7453]),
      light(1, [-0.9386, 0.3426, -0.041]),
      light(0.5, [0.0934, 0.763, 0.6396]),
    ]),
    soft: rig(0.3, [{ ...light(0.8, [-0.6897, 0.2484, -0.6802]), scale: 0.5, offset: 0.5 }]),
    harsh: rig(0.28, [
      light(0.88, [0.6689, -0.6755, -0.3104]),
      light(0.88, [-0.592, -0.7371, -0.326]),
    ]),
    flood: rig(0.13, [
      light(1.1, [0.5685, -0.7651, -0.3022]),
      light(1.1, [-0.2366, -0.9595, -0.1531]),
      light(0.55, [-0.8982, 0.1386, -0.4171]),
    ]),
    contrasting: rig(1, [light(1, [0, -1, 0], "specular"), light(1, [0, 1, 0], "specular")]),
    morning: rig(0, [
      light([0.669, 0.648, 0.596], [0.6574, -0.7316, -0.1806]),
      light([0.459, 0.454, 0.385], [-0.2781, -0.4509, -0.8482], "diffuse"),
      light([0.9, 0.86, 0.83], [0.672, -0.6185, -0.4073], "diffuse"),
      light([0.911, 0.846, 0.728], [-0.1825, 0.968, 0.1722]),
    ]),
    sunrise: rig(0, [
      light([0.667, 0.63, 0.527], [0.6574, -0.7316, -0.1806]),
      light([0.459, 0.459, 0.371], [-0.2781, -0.4509, -0.8482], "diffuse"),
      light([0.826, 0.712, 0.638], [0.672, -0.6185, -0.4073], "diffuse"),
      light([1.511, 1.319, 0.994], [-0.1825, 0.968, 0.1722], "diffuse"),
    ]),
    sunset: rig(0, [
      light([0.672, 0.169, 0.169], [0.6574, -0.7316, -0.1806]),
      light([0.459, 0.448, 0.327], [0.0922, -0.3551, -0.9303], "diffuse"),
      light([0.775, 0.612, 0.502], [0.672, -0.6185, -0.4073], "diffuse"),
      light([0.761, 0.69, 0.397], [-0.424, 0.8891, 0.1722], "diffuse"),
    ]),
    chilly: rig(0.11, [
      light([0.31, 0.32, 0.32], [0.6574, -0.7316, -0.1806]),
      light(0.45, [-0.3539, -0.1505, -0.9231], "diffuse"),
      light([1.03, 1.02, 1.15], [0.672, -0.6185, -0.4073], "diffuse"),
      light([0.41, 0.45, 0.48], [-0.5781, 0.7976, 0.1722]),
    ]),
    freezing: rig(0, [
      light([0.53, 0.567, 0.661], [0.6574, -0.7316, -0.1806]),
      light([0.37, 0.461, 0.461], [-0.2781, -0.4509, -0.8482], "diffuse"),
      light([0.649, 0.638, 0.904], [0.672, -0.6185, -0.4073], "diffuse"),
      light([0.971, 1.19, 1.363], [-0.1825, 0.968, 0.1722]),
    ]),
    flat: rig(1, [
      light(0.821, [-0.9546, -0.1619, -0.2502], "specular"),
      light([2.072, 2.54, 2.91], [0.0009, 0.8605, 0.5095], "specular"),
      light(3.843, [0.6574, -0.7316, -0.1806], "specular"),
    ]),
    twoPt: rig(0.25, [
      light(0.84, [0.5266, -0.4089, -0.7454]),
      light(0.3, [-0.8983, 0.2365, -0.3704]),
    ]),
    glow: rig(1, [light(1, [0, -1, 0]), light(0.7, [0, 1, 0])]),
    brightRoom: rig(1.5, [
      light(1, [0, -1, 0], "diffuse"),
      light(1, [0.8227, -0.1882, -0.5364], "specular"),
      light(-0.5, [0, 0, -1], "diffuse"),
      light(0.5, [0, 1, 0], "diffuse"),
    ]),
  }),
);

/**
 * In order: name, key light, fill light, ambient, then the scale and offset of the fill light
 * alone. The key light keeps 1 and 0.
 */
const legacyRows = [
  ["Flat", 0.58, 0.58, 0.305, 0.5, 0.5],
  ["Normal", 0.671, 0.366, 0.153, 0.5, 0.5],
  ["Harsh", 0.793, 0.214, 0.061, 1, 0],
] as const;

/** The twelve of decks from before there were rigs. The first of each kind shines from the front. */
const legacyRigs: ReadonlyMap<string, LightRig> = new Map(
  legacyRows.flatMap(([name, key, fill, ambient, scale, offset]) =>
    [1, 2, 3, 4].map((place): [string, LightRig] => {
      // At place 1 both lights come from the front and add up. At 2, 3 and 4 the key's first
      // number is -1, 0 and 1, which moves it along one side while the fill stays opposite.
      const isFront = place === 1;
      const lights = [
        light(key, isFront ? [0, 0, -0.2] : [place - 3, -1, -0.2]),
        { ...light(fill, isFront ? [0, 0, -0.2] : [0, 1, -0.2], "diffuse"), scale, offset },
      ];
      // Three rows by four places make the names, from legacyFlat1 to legacyHarsh4.
      return [`legacy${name}${place}`, { ambient, lights }];
    }),
  ),
);

/**
 * Degrees clockwise from the top, used as the turn of the rig when `rot` gives no `rev`.
 */
const directions = { t: 0, tr: 45, r: 90, br: 135, b: 180, bl: 225, l: 270, tl: 315 };

interface Light extends Omit<PresetLight, "direction"> {
  /** The direction to the light, of length 1: to the right, down, and towards the reader. */
  readonly towards: Vector;
  /** Halfway between the light and the reader. */
  readonly half: Vector;
}

/**
 * The lights keep the order of the preset. Their `rgb` arrays are those of the shared presets, so
 * they must not be written to.
 */
export interface ResolvedLightRig {
  readonly ambient: number;
  readonly lights: readonly Light[];
}

/**
 * Without an argument this is `threePt` from the top. The turns are applied in a fixed order,
 * `rev`, then `lat`, then `lon`; another order would give other directions.
 */
export function resolveLightRig({
  rig = "threePt",
  dir = "t",
  rot,
}: Partial<SceneLight> = {}): ResolvedLightRig {
  // An unknown name falls back to `threePt`, so there is always a rig.
  const { ambient, lights } =
    LIGHT_RIG_PRESETS.get(rig) ?? legacyRigs.get(rig) ?? LIGHT_RIG_PRESETS.get("threePt")!;
  const [cosLat, sinLat] = cosAndSine(rot?.lat ?? 0);
  const [cosLon, sinLon] = cosAndSine(rot?.lon ?? 0);
  // A `rev` of 0 still wins over `dir`, since only a missing one is replaced.
  const [cosRev, sinRev] = cosAndSine(rot?.rev ?? directions[dir]);
  return {
    ambient,
    lights: lights.map(({ direction, ...own }) => {
      // Made length 1 here once; the turns below keep the length, so `towards` needs no second
      // pass.
      const [bx, by, bz] = unit(direction);
      // In a preset the first number runs down and the second to the right, so they change places.
      // Without any turn, the first light of `threePt` ends up at about [-0.27, -0.65, 0.71]:
      // above, slightly left and in front.
      const across = cosRev * by - sinRev * bx;
      const down = sinRev * by + cosRev * bx;
      const y = cosLat * down + sinLat * bz;
      // A preset's third number is negative towards the reader, so its sign flips here; larger
      // values are nearer to the reader.
      const away = sinLat * down - cosLat * bz;
      const x = cosLon * across + sinLon * away;
      const z = cosLon * away - sinLon * across;
      // The reader is at [0, 0, 1], so adding 1 to z and scaling to length 1 gives the halfway
      // direction.
      return { ...own, towards: [x, y, z], half: unit([x, y, z + 1]) };
    }),
  };
}

function unit([x, y, z]: Vector): Vector {
  // A zero vector stays zero instead of becoming NaN, as happens to `half` when a light is exactly
  // behind the shape.
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}
