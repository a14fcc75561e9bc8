import carlito from "@fontsource/carlito/files/carlito-latin-400-normal.woff2?url";
import { expect, test } from "vitest";
import { createLineHeightProbe } from "./face-line-probes.ts";
import { makeFontRoute } from "./font-routes.ts";

test("lines of an East Asian font that the machine has stand further apart", async () => {
  const face = new FontFace("Own Mincho", `url(${carlito})`);
  document.fonts.add(await face.load());
  const probe = createLineHeightProbe(document);
  const ratio = (text: string, familyList: string) =>
    probe({ text, weight: 400, style: "normal", fontRoute: makeFontRoute(familyList, "native") })!;
  const standIn = '"Not here", "Own Mincho", sans-serif';
  const own = '"Own Mincho", sans-serif';
  expect(ratio("国", own)).toBeCloseTo(1.27 * ratio("国", standIn), 3);
  expect(ratio("x", own)).toBe(ratio("x", standIn));
  document.fonts.delete(face);
});
