/*
 * Paints whole slides and compares the colours at chosen points, to pin how bevels, cameras, depth
 * and contours look. Each case gives `paintSlide` a slide and gets back `at`, which reads a point
 * as three digits for red, green and blue. A full channel reads 9, so the red fill is 900 and the
 * empty slide 999. The last two tests guard against absurd sizes and against too much work.
 */
import type { Effects3D, PictureElement, ShapeElement } from "@orvane/core/models/slide";
import { expect, test, vi } from "vitest";
import { paintSlide, pictureAt, shapeAt, slideOf, twoColourPicture } from "./slide.fixture.ts";

const point = 12_700;
const red = { fillType: "solid", color: "FF0000" } as const;
const bevelT = { w: 10 * point, h: 10 * point, prst: "circle" };

/**
 * The body is blue and the face red, so that a colour tells which of the two is seen at a point.
 */
function scene(prst: string): Effects3D {
  return {
    scene3d: { camera: { prst } },
    sp3d: { extrusionH: 40 * point, extrusionClr: "0000FF" },
  };
}

/** A square between 20 and 80. */
async function paintSquare(look: Partial<ShapeElement>) {
  // `look` comes last, so a case can replace the red fill.
  return paintSlide(slideOf([shapeAt([20, 20, 60, 60], { fill: red, ...look })]));
}

test.each<[string, Partial<ShapeElement>]>([
  ["a bevel is lit from above", {}],
  ["also on a shape that stands on its head", { flipV: true }],
  ["also on one that is slanted", { scene3d: { camera: { prst: "isometricOffAxis1Right" } } }],
])("%s", async (_name, look) => {
  const at = await paintSquare({ sp3d: { bevelT }, ...look });
  // The bevels are 10 wide, so 24 and 76 lie on the upper and lower one, and 50 on the flat face
  // between them. Only the red digit is compared. If the light were mirrored along with the shape,
  // `flipV` would darken the top instead.
  const [top, face, bottom] = [24, 50, 76].map((y) => Number(at(50, y)[0]));
  expect([top, face]).toEqual([9, 9]);
  expect(bottom).toBeLessThan(6);
});

// The flat square ends at x = 80, so blue at 88 can only be the side of the solid. Half-clear red
// over white gives 944; with the blue body behind it, the red digit would drop to about half.
test.each<[string, Partial<ShapeElement>, (readonly [x: number, y: number, colour: string])[]]>([
  [
    "an oblique camera shows the side of a solid",
    scene("obliqueRight"),
    [
      [50, 50, "900"],
      [78, 50, "900"],
      [88, 50, "009"],
      [95, 50, "999"],
    ],
  ],
  [
    "but not through a face that lets light through",
    { ...scene("obliqueRight"), fill: { ...red, color: "FF000080" } },
    [
      [50, 50, "944"],
      [88, 50, "009"],
    ],
  ],
  [
    "a mirrored shape shows the same side",
    { ...scene("obliqueRight"), flipH: true },
    [[88, 50, "009"]],
  ],
  [
    "what lies down is as broad, not as high",
    { scene3d: { camera: { prst: "perspectiveRelaxed" } } },
    [
      [50, 50, "900"],
      [50, 24, "999"],
      [50, 76, "999"],
      [22, 66, "900"],
    ],
  ],
])("%s", async (_name, look, points) => {
  const at = await paintSquare(look);
  expect(points.map(([x, y]) => [x, y, at(x, y)])).toEqual(points);
});

// Unturned, the picture is red on its left, so blue at 30 shows that it was turned round. The
// contour lies outside the square, from 80 to 86 and from 14 to 20. Its green must be the same
// above and below, though a bevel would differ there.
test.each<[string, Partial<PictureElement>, (readonly [x: number, y: number, colour: string])[]]>([
  [
    "a picture is turned round when it is seen from behind",
    {
      scene3d: { camera: { prst: "orthographicFront", rot: { lat: 0, lon: 180, rev: 0 } } },
    },
    [
      [30, 50, "009"],
      [70, 50, "900"],
    ],
  ],
  [
    "no light falls on the contour of a picture with bevels",
    { sp3d: { bevelT, contourW: 6 * point, contourClr: "00FF00" } },
    [
      [50, 83, "090"],
      [50, 17, "090"],
      [30, 50, "900"],
    ],
  ],
])("%s", async (_name, look, points) => {
  const picture = pictureAt([20, 20, 60, 60], look);
  const at = await paintSlide(slideOf([picture]), { fetchImage: twoColourPicture });
  expect(points.map(([x, y]) => [x, y, at(x, y)])).toEqual(points);
});

test("shapes beyond all measure are painted somehow, and leave the others alone", async () => {
  const far = 1e15;
  const bevel = { w: far, h: far, prst: "none" };
  const solid = { bevelT: bevel, bevelB: bevel, extrusionH: far };
  const cameras = [
    { prst: "perspectiveLeft", fov: 1000 },
    { prst: "perspectiveLeft", zoom: 0 },
    { prst: "obliqueLeft", zoom: far },
    { prst: "isometricTopUp", rot: { lat: 90, lon: far, rev: -far } },
  ];
  // These stay within 0 to 10 when flat and come before the plain square, so a transform or clip
  // that they left behind would spoil it.
  const hostile = cameras.map((camera) =>
    shapeAt([0, 0, 10, 10], { fill: red, scene3d: { camera }, sp3d: solid }),
  );
  const plain = shapeAt([20, 20, 60, 60], { fill: red });
  const at = await paintSlide(slideOf([...hostile, plain]));
  expect(at(50, 50)).toBe("900");
});

test("however many solids a slide has, only so much of it is worked out in depth", async () => {
  // The spy still calls the real method, so painting goes on as usual while the sizes asked for
  // are recorded.
  const read = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, "getImageData");
  const shape = shapeAt([0, 0, 100, 100], { fill: red, sp3d: { bevelT } });
  const at = await paintSlide(slideOf(Array(40).fill(shape)), { width: 1000 });
  const pixels = read.mock.calls.reduce((sum, [, , width, height]) => sum + width * height, 0);
  // Restored before the expectations, since a failing one would leave the shared prototype spied
  // on.
  read.mockRestore();
  // The lower bound shows that depth is still worked out for some shapes, the upper one that the
  // work stops growing: 20 million over 40 shapes is half a million each.
  expect(pixels).toBeGreaterThan(10e6);
  expect(pixels).toBeLessThan(20e6);
  expect(at(500, 500)).toBe("900");
});
