/*
 * Checks what the source factories refuse and how they word it, then the address helpers beneath
 * them. The refusals form one table of a name, a function that makes the source, and the message;
 * the function is called only inside the expectation, so its error is caught there. The remaining
 * tests cover the escaping of family names, the size of data addresses and the lenient mode for
 * faces that a function of the page returns.
 */
import { expect, test } from "vitest";
import {
  checkFontFaceDeclaration,
  fontCss,
  fontCssApi,
  fontFiles,
  fontResolver,
  googleFonts,
  normalizeFontSources,
} from "./font-sources.ts";
import { dataUrlPayloadSize, expandFontUrlTemplate } from "./font-urls.ts";

const template = "https://fonts.example/css?family={family}";
/**
 * Complete by itself, so a row that adds or repeats it fails for the one reason that its name
 * gives.
 */
const face = { family: "Own", url: "https://fonts.example/own.woff2" };

test.each<[string, () => unknown, string]>([
  [
    "an unknown placeholder",
    () => fontCssApi({ urlTemplate: `${template}{x}` }),
    "fontCssApi().urlTemplate has unknown placeholder {x}",
  ],
  [
    "a brace too many",
    () => fontCssApi({ urlTemplate: `${template}}` }),
    "fontCssApi().urlTemplate has an unbalanced brace",
  ],
  [
    "a template without the family",
    () => fontCssApi({ urlTemplate: "https://fonts.example/" }),
    "fontCssApi().urlTemplate must contain {family}",
  ],
  [
    "a query that nobody gives",
    () => fontCssApi({ urlTemplate: `${template}:{query}` }),
    "fontCssApi().query is required when urlTemplate contains {query}",
  ],
  [
    "one family twice",
    () => fontCssApi({ urlTemplate: template, families: { Roboto: true, roboto: true } }),
    'fontCssApi().families["roboto"] duplicates another family',
  ],
  [
    "a name in place of a table of families",
    () =>
      fontCssApi({ urlTemplate: template, families: "Roboto" as unknown as Record<string, true> }),
    "fontCssApi().families must be an object",
  ],
  [
    "a stylesheet on this machine",
    () => fontCss({ url: "file:///etc/fonts.css" }),
    "fontCss().url must use https: / http:",
  ],
  ["no face", () => fontFiles({ faces: [] }), "fontFiles().faces must be a non-empty array"],
  [
    "a face with neither address nor bytes",
    () => fontFiles({ faces: [{ family: "Own" }] }),
    "fontFiles().faces[0] must have exactly one of url or data",
  ],
  [
    "too many faces",
    () => fontFiles({ faces: Array(2049).fill(face) }),
    "Font source limit exceeded (declarations): entry-count 2049 > 2048",
  ],
  [
    "an option that there isn't",
    () => fontFiles({ faces: [face], ...{ format: "woff" } }),
    'fontFiles() options has unknown property "format"',
  ],
  [
    "no function",
    () => fontResolver("Arial" as unknown as () => []),
    "fontResolver() requires a function",
  ],
  [
    "a record that no factory made",
    () => normalizeFontSources([{ kind: "font-css", url: face.url }]),
    "fonts[0] is not a font source factory result",
  ],
])("%s is refused", (_name, make, message) => {
  // A string given to toThrow has to occur in the message, not equal it.
  expect(make).toThrow(message);
});

test("families stand in addresses as services read them", () => {
  expect(expandFontUrlTemplate(template, "Noto Sans JP")).toBe(
    "https://fonts.example/css?family=Noto+Sans+JP",
  );
  // A bare ampersand would end the family parameter and start another.
  expect(expandFontUrlTemplate(template, "A&B")).toContain("A%26B");
  // Only the public address gets the higher number of downloads; a mirror keeps the usual one.
  expect(googleFonts({ baseUrl: "https://mirror.example" })).not.toHaveProperty(
    "parallelFaceDownloads",
  );
});

// Four base64 characters hold 3 bytes, and each = takes one away. In plain text %20 counts as one
// byte, and without a comma there is no payload.
test.each([
  ["data:font/woff2;base64,AAAA", 3],
  ["data:font/woff2;base64,AA==", 1],
  ["data:,abc%20", 4],
  ["data:font/woff2", undefined],
])("%s holds %s bytes", (url, size) => {
  expect(dataUrlPayloadSize(url)).toBe(size);
});

test("functions of the page may give weights as numbers", () => {
  // The last argument turns on the lenient mode; without it a number is refused, because
  // descriptors have to be text.
  expect(checkFontFaceDeclaration({ ...face, weight: 700 }, "x", undefined, true).weight).toBe(
    "700",
  );
  // Zero lies just below the permitted range of 1 to 1000.
  expect(() => checkFontFaceDeclaration({ ...face, weight: 0 }, "x", undefined, true)).toThrow();
});
