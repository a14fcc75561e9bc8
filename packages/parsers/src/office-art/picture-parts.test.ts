/*
 * Pins the cap on how many recoloured links one picture can get from the class.
 */
import { expect, test } from "vitest";
import { PictureParts } from "./picture-parts.ts";

test("a picture that shapes show in any number of colours is read in no more than a few", () => {
  const parts = new PictureParts();
  const read = () => new Uint8Array(4);
  const picture = parts.link("1", { mimeType: "image/x-wmf", storedBytes: 4, read });
  const linkIn = (color: number) => parts.linkRecolored(picture, new Map([[0, color]])).link;
  const links = Array.from({ length: 100 }, (_, color) => linkIn(color));
  // Sixteen colours get links of their own, and the other 84 share the picture's plain link, which
  // makes 17.
  expect(new Set(links).size).toBe(17);
  expect(links[99]).toBe(picture.link);
  expect(linkIn(0)).toBe(links[0]);
  expect(links[0]).not.toBe(picture.link);
});
