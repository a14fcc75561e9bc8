/*
 * Checks how fonts installed on the machine get into the font text of a slide. Two tests load a
 * deck with one bold Calibri run through the whole presentation, while a stub decides whether the
 * local face loads or stays pending. The third needs no deck: it passes the requests built from
 * text bodies straight to the cached resolver. The stub has to stand before the deck loads, and it
 * is removed after each test.
 */
import { buildSentinelFont } from "@orvane/core/fonts/route-sentinels";
import { deck, frame, shape, sheet } from "@orvane/parsers/pptx/deck.fixture";
import { PptxPresentation } from "@orvane/pptx/deck/pptx-presentation";
import { afterEach, expect, test, vi } from "vitest";
import { textBody, paragraph as textParagraph } from "../text/text-canvas.fixture.ts";
import { officeFontRequests, resolveOfficeFontRoutes } from "./office-fonts.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

/** Answers for the machine; a face that hangs never says whether it is there. */
function stubLocalFaces(answer: "present" | "hangs") {
  const bytes = buildSentinelFont(512, 900, 300, 700, 0, "Stub");
  // Kept before the global is replaced; the stub extends the real class, so its instances can
  // still be added to document.fonts.
  const Face = FontFace;
  vi.stubGlobal(
    "FontFace",
    class extends Face {
      constructor(
        family: string,
        source: string | BufferSource,
        descriptors?: FontFaceDescriptors,
      ) {
        // The quote is left open on purpose of matching longer names too, such as a local "Calibri
        // Bold". Other sources pass through unchanged.
        const isAsked = typeof source === "string" && source.includes('local("Calibri');
        super(family, isAsked ? bytes : source, descriptors);
        // A promise that never settles, unlike a rejection, would hold up for good whatever awaits
        // it without a time limit.
        if (isAsked && answer === "hangs") this.load = () => new Promise(() => {});
      }
    },
  );
}

async function paintedRun(): Promise<{ font: string; destroy: () => void }> {
  const text = `<a:bodyPr/><a:p><a:r><a:rPr b="1" i="0"><a:latin typeface="Calibri"/></a:rPr><a:t>Bold</a:t></a:r></a:p>`;
  const file = deck([sheet("p:sld", shape(7, frame(10, 20, 300, 40), { text }))]);
  const presentation = await PptxPresentation.load(file.slice().buffer, { mode: "main" });
  const [run] = await presentation.collectSlideRuns(0, 500);
  // The caller destroys the presentation, so a test can look at document.fonts afterwards.
  return { font: run!.font, destroy: () => presentation.destroy() };
}

test("text is drawn with the machine's very face, which leaves with the deck", async () => {
  stubLocalFaces("present");
  const { font, destroy } = await paintedRun();
  expect(font).toMatch(/^bold \S+px "?__ooxml_local_/);
  destroy();
  expect([...document.fonts].filter(({ family }) => family.includes("_local_"))).toEqual([]);
});

test("a machine that never answers for its fonts still shows the slide", async () => {
  stubLocalFaces("hangs");
  const { font, destroy } = await paintedRun();
  expect(font).toMatch(/^bold \S+px "?Calibri/);
  destroy();
});

test("each face of a deck is asked for once, and only where its heights are known", async () => {
  const theme = { themeMinorFont: "Calibri" };
  const body = textBody([
    textParagraph("a", { defBold: true }),
    textParagraph("b", { defFontFamily: "Unheard Of" }),
    textParagraph("c", { defFontFamily: "+mn-lt" }),
  ]);
  const requests = officeFontRequests([body], theme);
  // "a" and "c" both resolve to Calibri, one bold and one regular, and share a single presence
  // request because its key holds no weight. "Unheard Of" has no metrics, so it is skipped.
  expect(requests).toEqual([
    { family: "Calibri", presenceOnly: true },
    { family: "Calibri", weight: 700, style: "normal" },
    { family: "Calibri", weight: 400, style: "normal" },
  ]);
  // "arial" was never requested, so it must not turn up among the installed families.
  const resolve = vi.fn(async () => ({ routes: new Map(), installed: ["calibri", "arial"] }));
  const cache = new Map();
  // The second call starts while the first is still waiting. It finds its faces because the cache
  // takes the promise itself, before anything is awaited.
  const [first] = await Promise.all([
    resolveOfficeFontRoutes(cache, requests, resolve),
    resolveOfficeFontRoutes(cache, requests.slice(1), resolve),
  ]);
  expect([...first.officeInstalledFamilies]).toEqual(["calibri"]);
  expect(resolve).toHaveBeenCalledExactlyOnceWith(requests);
});
