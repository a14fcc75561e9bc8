/*
 * Tests the search for fonts of the machine in a real page, from single face probes up to the
 * filter that decides what is asked of the web. Some tests use the machine's own fonts; others
 * replace `FontFace` with a stub, a plain set and fake timers, so that loading, failing and
 * hanging are under control. The hooks around each test compare the page's font set before and
 * after, so a test that leaves a face registered fails.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { cssString } from "./css-family.ts";
import { loadEmbeddedFace } from "./embedded-face.ts";
import { releaseRegisteredFaces } from "./face-registry.ts";
import { InstalledFamilyFilter } from "./installed-family-filter.ts";
import {
  localFaceRequest,
  probeInstalledFamilies,
  probeInstalledFonts,
} from "./installed-fonts.ts";
import { buildSentinelFont, ROUTE_SENTINELS } from "./route-sentinels.ts";

/** A family of the machine, found without the means under test. */
const knownFamily = ["Liberation Sans", "Arial", "DejaVu Sans", "Helvetica"].find((family) => {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const widthIn = (fonts: string) => {
    context.font = `64px ${fonts}`;
    return context.measureText("Width of a text").width;
  };
  // With the family missing, the text falls through to monospace and both widths agree; a
  // difference proves that the family was found.
  return widthIn(`"${family}", monospace`) !== widthIn("monospace");
});

let before: FontFace[];
beforeEach(() => {
  before = [...document.fonts];
});
afterEach(() => {
  // Compared by content and order, so faces that the page had beforehand do no harm.
  expect([...document.fonts]).toEqual(before);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("families of the machine are told from invented ones", async () => {
  const names = [knownFamily!, "No Such Family 3141"];
  const { installed, checked } = await probeInstalledFamilies(names);
  // Answers come back as family keys, in lower case, not as the names that were passed in.
  expect([...installed]).toEqual([knownFamily!.toLowerCase()]);
  expect([...checked].sort()).toEqual(names.map((name) => name.toLowerCase()).sort());
});

test("a face is asked for by names that no other face of its family has", () => {
  const names = (weight: number, style: "normal" | "italic") =>
    localFaceRequest({ family: "Calibri", weight, style })?.localNames;
  // The bare name "Calibri" is left out here, since it could load the regular face and pass it off
  // as bold italic. Only weight 400 in normal style may use it.
  expect(names(700, "italic")).toEqual(["Calibri-BoldItalic"]);
  expect(names(400, "normal")).toEqual(["Calibri"]);
  expect(localFaceRequest({ family: "No Such Family 3141" })).toBeUndefined();
});

/** Faces that load when their source names one of `present`, and never when it hangs. */
function stubFontFaces(present: RegExp, hangs = /$^/) {
  const faces: string[] = [];
  vi.stubGlobal(
    "FontFace",
    class {
      status = "unloaded";
      /** Nobody follows these faces. */
      readonly loaded = new Promise<never>(() => {});
      readonly family: string;
      readonly source: string;
      readonly descriptors: FontFaceDescriptors;

      constructor(family: string, source: string, descriptors: FontFaceDescriptors) {
        this.family = family;
        this.source = source;
        this.descriptors = descriptors;
        faces.push(`${source} ${descriptors.weight} ${descriptors.style}`);
      }
      async load() {
        // The default pattern matches nothing but an empty source, so no face hangs unless a test
        // passes its own pattern.
        if (hangs.test(this.source)) await new Promise(() => {});
        if (!present.test(this.source)) throw new Error("no such face");
        this.status = "loaded";
      }
    },
  );
  // A plain `Set` is enough here: the probes walk through it, and its size shows which faces are
  // still held.
  return { faces, fontSet: new Set<FontFace>() as unknown as FontFaceSet };
}

describe("with faces that the test decides on", () => {
  test("a face that loads becomes a route and stays until it is released", async () => {
    const { faces, fontSet } = stubFontFaces(/BoldItalic/);
    // Only the first request can load. The regular Calibri fails, and MS Mincho takes the separate
    // path for presence.
    const probe = await probeInstalledFonts(
      [
        { family: "Calibri", weight: 700, style: "italic" },
        { family: "Calibri" },
        { family: "MS Mincho", presenceOnly: true },
      ],
      fontSet,
    );
    expect(faces[0]).toBe('local("Calibri-BoldItalic") 700 italic');
    expect([...probe.routes.keys()]).toEqual(["calibri:700:italic"]);
    expect(probe.routes.get("calibri:700:italic")).toMatchObject({
      resourceIdentity: 'office-local:local("Calibri-BoldItalic")',
      family: expect.stringMatching(/^__ooxml_local_[0-9a-f]+$/),
    });
    // A face that failed to load is a certain answer as well, so the regular Calibri is checked
    // although it has no route.
    expect([...probe.checked].sort()).toEqual(["calibri", "calibri:700:italic"]);
    expect(probe.presenceChecked).toEqual(["ms mincho"]);
    // The field is left out, not empty, when no family was found.
    expect(probe.installed).toBeUndefined();
    expect(fontSet.size).toBe(1);
    // The caller owns the holds of the returned faces, so the set empties only with this call.
    releaseRegisteredFaces(probe.faces);
    expect(fontSet.size).toBe(0);
  });

  test("a load that never ends leaves its family open when the time is over", async () => {
    vi.useFakeTimers();
    const { fontSet } = stubFontFaces(/Arial/, /./);
    const families = probeInstalledFamilies(["Arial", "Calibri"], fontSet);
    const faces = probeInstalledFonts([{ family: "Arial" }], fontSet);
    const isSettled = vi.fn();
    // The promise is followed, not awaited: under fake timers it can't settle before the clock is
    // moved.
    void families.then(isSettled);
    await vi.advanceTimersByTimeAsync(7_999);
    expect(isSettled).not.toHaveBeenCalled();
    // This millisecond completes the window of 8000. Both probes then answer without the hanging
    // faces, which count neither as installed nor as missing.
    await vi.advanceTimersByTimeAsync(1);
    expect((await families).checked.size).toBe(0);
    expect(await faces).toMatchObject({ faces: [], checked: [] });
    // The faces themselves are given up a little later.
    await vi.advanceTimersByTimeAsync(8_000);
    expect(fontSet.size).toBe(0);
  });
});

test("only missing families reach the web, and an open one is asked for again", async () => {
  const probed: (readonly string[])[] = [];
  let isSlow = true;
  const filter = new InstalledFamilyFilter(async (names) => {
    probed.push(names);
    const checked = new Set(names.map((name) => name.toLowerCase()));
    // A key that is missing from `checked` is what the filter takes as unsettled.
    if (isSlow) checked.delete("slow");
    return { installed: new Set(["here"]), checked };
  });
  const demand = { families: ["Here", "Gone", "Slow"], scalars: "all" };
  // Both demands start before the first probe has answered. The second finds the stored promises,
  // so the names are probed once.
  const [first, second] = await Promise.all([filter.exclude(demand), filter.exclude(demand)]);
  expect([first, second]).toEqual([
    { families: ["Gone"], scalars: "all" },
    { families: ["Gone"], scalars: "all" },
  ]);
  expect(probed).toEqual([["Here", "Gone", "Slow"]]);
  isSlow = false;
  // "Slow" was postponed, so it joins the next demand even though that one names no family. It is
  // now checked and not installed, hence absent.
  expect(await filter.exclude({ families: [] as string[] })).toEqual({ families: ["Slow"] });
  const missing = { families: ["Gone"] };
  // "Gone" is already known to be absent and nothing is postponed any more, so the very same
  // object comes back, not a copy.
  expect(await filter.exclude(missing)).toBe(missing);
});

test("a family name cannot add declarations to the text that holds it", () => {
  const element = document.createElement("span");
  // Unescaped, the line break would end the string and the text after the semicolon would be read
  // as a declaration of its own.
  element.style.cssText = `font-family: ${cssString('a\n;color:rgb(1,2,3);x:"')}`;
  expect(Array.from(element.style)).toEqual(["font-family"]);
});

test("a document's face is on the page while it is held, and a broken one is refused", async () => {
  const { advance, ascent, descent, inkUp, inkDown } = ROUTE_SENTINELS[0];
  const bytes = buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "x");
  const face = { weight: 400, style: "normal" } as const;
  const loaded = await loadEmbeddedFace({ ...face, bytes });
  if (loaded.kind !== "loaded") throw new Error(loaded.reason);
  expect(loaded.metrics?.hheaAscent).toBe(ascent);
  releaseRegisteredFaces([loaded.face]);
  expect([...document.fonts]).not.toContain(loaded.face);
  // Without its first nine bytes the data no longer begins with a font header. That is reported as
  // a result and doesn't reject.
  expect((await loadEmbeddedFace({ ...face, bytes: bytes.slice(9) })).kind).toBe("refused");
});
