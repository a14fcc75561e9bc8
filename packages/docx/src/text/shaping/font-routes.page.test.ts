/*
 * Checks which weight ends up in the canvas font string, both for a registered face and for
 * families known by name alone. Each case resolves a family, then formats its route as resolved
 * and again pinned to Japanese.
 */
import { expect, test } from "vitest";
import {
  createFontRouteResolver,
  pinRouteLanguage,
  type RegisteredFace,
  routeCanvasFont,
} from "./font-routes.ts";

const brought: RegisteredFace = {
  requestedFamily: "Brought Black",
  resolvedFamily: "face-1",
  source: "embedded",
  weight: 400,
  style: "normal",
};

test.each([
  ["missing letters that are heavy by name keep their weight", "Unheard Black", 400, 900],
  ["bold ones are no lighter", "Unheard Semibold", 700, 700],
  ["a face that the document brought is heavy by itself", "Brought Black", 400, 400],
  ["letters without such a name are as heavy as their text", "Unheard Light", 400, 400],
])("%s", (_name, requestedFamily, weight, expected) => {
  const fonts = createFontRouteResolver({ faces: [brought], familyList: (family) => family });
  const face = fonts.resolve({ requestedFamily, genericFamily: "sans-serif", weight });
  // Pinning builds a new route, so the least weight would be lost there if it were not carried
  // over.
  for (const route of [face.route, pinRouteLanguage(face.route, "ja")])
    expect(routeCanvasFont(route, 10, face.weight, "normal")).toContain(`normal ${expected} 10px`);
});
