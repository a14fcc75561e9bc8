// How the named cameras look at a shape: turned by three angles in degrees, in perspective or
// not. Oblique ones leave the face as it is and show what lies behind it shifted aside.

export interface CameraPreset {
  readonly kind: "orthographic" | "perspective";
  /**
   * The three angles count only if the camera brings no rot. Taken from the front, a positive one
   * here brings the upper edge nearer, a positive baseLon the right edge, and a positive baseRev
   * turns the face anticlockwise on the page.
   */
  readonly baseLat: number;
  readonly baseLon: number;
  readonly baseRev: number;
  /** Degrees; 0 for cameras without perspective. */
  readonly fovDeg: number;
  /** How wide the scene is that the field of view takes in; else it is as wide as the shape. */
  readonly sceneInches?: number;
  /** How far a point moves for each unit that it lies nearer. */
  readonly shearX: number;
  /**
   * What lies behind has a negative z and y grows downwards, so a positive value shifts the back
   * up: 0.3 at a depth of 10 moves it 3 up.
   */
  readonly shearY: number;
}

type Angles = readonly [lat: number, lon: number, rev: number];

/**
 * For this kind faceProjection sets the nearness to 0, so depth shifts a point but does not change
 * its size.
 */
function orthographic([baseLat, baseLon, baseRev]: Angles, shearX = 0, shearY = 0): CameraPreset {
  return { kind: "orthographic", baseLat, baseLon, baseRev, fovDeg: 0, shearX, shearY };
}

/**
 * The fixed scene width sets the distance whatever the size of the shape: at 96 units per inch and
 * 45 degrees it is 602.88 / tan(22.5°), about 1455 pixels. perspectiveDistance moves further away
 * where the solid would reach too near.
 */
function perspective([baseLat, baseLon, baseRev]: Angles, fovDeg = 45): CameraPreset {
  const angles = { baseLat, baseLon, baseRev };
  return { kind: "perspective", ...angles, fovDeg, sceneInches: 6.28, shearX: 0, shearY: 0 };
}

const front: Angles = [0, 0, 0];
const OBLIQUE = 0.3;
/**
 * About 0.2121 along each axis, which makes 0.3 in all, so a diagonal view shifts the back as far
 * as a straight one.
 */
const diagonal = OBLIQUE / Math.SQRT2;

/**
 * Angles are given from 0 up to 360, so 325 turns the face as -35 would. Shears act on a negative
 * z, which is why obliqueRight has a negative shearX: it moves the back to the right.
 */
export const CAMERA_PRESETS: ReadonlyMap<string, CameraPreset> = new Map([
  ["isometricBottomDown", orthographic([35.4, 314.7, 299.8])],
  ["isometricBottomUp", orthographic([35.4, 45.3, 60.2])],
  ["isometricLeftDown", orthographic([35, 45, 0])],
  ["isometricLeftUp", orthographic([325, 45, 0])],
  ["isometricOffAxis1Left", orthographic([18, 64, 0])],
  ["isometricOffAxis1Right", orthographic([18, 334, 0])],
  ["isometricOffAxis1Top", orthographic([301.3, 306.5, 57.6])],
  ["isometricOffAxis2Left", orthographic([18, 26, 0])],
  ["isometricOffAxis2Right", orthographic([18, 296, 0])],
  ["isometricOffAxis2Top", orthographic([301.3, 53.5, 302.4])],
  ["isometricOffAxis3Bottom", orthographic([58.7, 306.5, 302.4])],
  ["isometricOffAxis3Left", orthographic([342, 64, 0])],
  ["isometricOffAxis3Right", orthographic([342, 334, 0])],
  ["isometricOffAxis4Bottom", orthographic([58.7, 53.5, 57.6])],
  ["isometricOffAxis4Left", orthographic([342, 26, 0])],
  ["isometricOffAxis4Right", orthographic([342, 296, 0])],
  ["isometricRightDown", orthographic([325, 315, 0])],
  ["isometricRightUp", orthographic([35, 315, 0])],
  ["isometricTopDown", orthographic([324.6, 45.3, 299.8])],
  ["isometricTopUp", orthographic([324.6, 314.7, 60.2])],
  ["obliqueBottom", orthographic(front, 0, -OBLIQUE)],
  ["obliqueBottomLeft", orthographic(front, diagonal, -diagonal)],
  ["obliqueBottomRight", orthographic(front, -diagonal, -diagonal)],
  ["obliqueLeft", orthographic(front, OBLIQUE, 0)],
  ["obliqueRight", orthographic(front, -OBLIQUE, 0)],
  ["obliqueTop", orthographic(front, 0, OBLIQUE)],
  ["obliqueTopLeft", orthographic(front, diagonal, diagonal)],
  ["obliqueTopRight", orthographic(front, -diagonal, diagonal)],
  ["orthographicFront", orthographic(front)],
  ["perspectiveAbove", perspective([340, 0, 0])],
  ["perspectiveAboveLeftFacing", perspective([39.3, 14.3, 341.1])],
  ["perspectiveAboveRightFacing", perspective([39.3, 345.7, 18.9])],
  ["perspectiveBelow", perspective([20, 0, 0])],
  ["perspectiveContrastingLeftFacing", perspective([10.4, 43.9, 356.4])],
  ["perspectiveContrastingRightFacing", perspective([10.4, 316.1, 3.6])],
  ["perspectiveFront", perspective(front)],
  ["perspectiveHeroicExtremeLeftFacing", perspective([8.1, 34.5, 357.1], 80)],
  ["perspectiveHeroicExtremeRightFacing", perspective([8.1, 325.5, 2.9], 80)],
  ["perspectiveHeroicLeftFacing", perspective([349, 14.3, 2.6])],
  ["perspectiveHeroicRightFacing", perspective([349, 345.7, 357.4])],
  ["perspectiveLeft", perspective([0, 20, 0])],
  ["perspectiveRelaxed", perspective([309.6, 0, 0])],
  ["perspectiveRelaxedModerately", perspective([324.8, 0, 0])],
  ["perspectiveRight", perspective([0, 340, 0])],
]);

const plain = orthographic(front);
/**
 * Without sceneInches the distance follows the shape: a flat square of 100 is seen from 50 /
 * tan(13°), about 217 pixels.
 */
const unnamedPerspective: CameraPreset = { ...plain, kind: "perspective", fovDeg: 26 };

export function cameraPreset(name = ""): CameraPreset {
  // There is a preset for whatever name comes in, so callers need not check. perspectiveNew gets
  // the unnamed perspective and toString the plain front view; the prefix must match in case.
  return CAMERA_PRESETS.get(name) ?? (name.startsWith("perspective") ? unnamedPerspective : plain);
}
