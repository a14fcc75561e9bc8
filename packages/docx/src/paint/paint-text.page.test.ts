/*
 * Loads small documents into the viewer and judges the painted page by its pixels, with no stored
 * pictures to compare with. Each test builds markup, gets the pixels from pixelsOf and then counts
 * rows, dark pixels or differing channels. This leans on an opaque white page, on which whatever
 * is below 255 is ink.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { documentFile, paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { onPage } from "../document/on-page.fixture.ts";
import { DocxViewer } from "../viewer/docx-viewer.ts";

async function pixelsOf(lines: readonly string[]): Promise<ImageData> {
  const canvas = document.createElement("canvas");
  const viewer = new DocxViewer(canvas, { ...onPage, math: mathRenderer, width: 600, dpr: 1 });
  // The slice is a copy with a buffer of its own, which holds the bytes of the file and nothing
  // else.
  await viewer.load(documentFile(lines.join("")).slice().buffer);
  const pixels = copyCanvas(canvas).getImageData(0, 0, canvas.width, canvas.height);
  viewer.destroy();
  return pixels;
}

test("white letters are seen by their outline or shadow, or by light and shade", async () => {
  const outline = `<w14:textOutline w14:w="9525"><w14:solidFill><w14:schemeClr w14:val="accent1"/>
    </w14:solidFill></w14:textOutline>`;
  const hollow = `${outline}<w14:textFill><w14:noFill/></w14:textFill>`;
  const shadow = `<w14:shadow w14:dist="25400" w14:dir="2700000"><w14:srgbClr w14:val="000000">
    <w14:alpha w14:val="60000"/></w14:srgbClr></w14:shadow>`;
  const seen = [outline, hollow, shadow, "<w:emboss/>", "<w:imprint/>", "<w:shadow/>"];
  // The plain white line comes first and must leave no ink: seven lines are written and six are
  // counted.
  const looks = ["", ...seen];
  const white = '<w:color w:val="FFFFFF"/><w:sz w:val="72"/>';
  const lines = looks.map((look) => paragraph(run("Title", white + look)));
  const { width, height, data } = await pixelsOf(lines);
  const rows = Array.from({ length: height }, (_, y) =>
    data.subarray(4 * y * width, 4 * (y + 1) * width).some((channel) => channel < 255),
  );
  // A line starts at an inked row below a blank one. Above row 0 there is undefined, which counts
  // as blank. The ink of a line has to be one unbroken band, or it would be counted twice.
  const seenLines = rows.filter((hasInk, y) => hasInk && !rows[y - 1]);
  expect(seenLines).toHaveLength(seen.length);
});

// Without a colour of its own the face is filled with the ground, so the darkest channel is that
// of the shaded edge, #808080 or 128. An explicit black is painted over both edges and brings it
// down to 0.
test.each([
  ["as pale as the page", "", 128],
  ["dark where it is told to be", '<w:color w:val="000000"/>', 0],
])("raised text is %s", async (_name, color, darkest) => {
  const line = paragraph(run("Title", `<w:emboss/>${color}<w:sz w:val="72"/>`));
  const { data } = await pixelsOf([line]);
  expect(data.reduce((least, channel) => Math.min(least, channel), 255)).toBe(darkest);
});

test("letters reach over what lies behind the next line", async () => {
  const large = '<w:sz w:val="72"/>';
  const dark = async (marking: string) => {
    const blanks = run("\u00a0".repeat(9), large + marking);
    // 480 twentieths of a point are 24 points, less than the 36 of the letters, so the tails of
    // the first line hang into the second, where the marking lies.
    const spacing = '<w:spacing w:line="480" w:lineRule="exact"/>';
    const line = paragraph(`${run("gggg", large)}<w:r><w:br/></w:r>${blanks}`, spacing);
    const { data } = await pixelsOf([line]);
    let pixels = 0;
    // Yellow has as much green as white, so the marking itself adds no dark pixels. The count
    // differs only if it covers parts of the letters.
    for (let green = 1; green < data.length; green += 4) if (data[green]! < 60) pixels += 1;
    return pixels;
  };
  expect(await dark('<w:highlight w:val="yellow"/>')).toBe(await dark(""));
});

test("the marking of a line goes on behind its formulas, as high as elsewhere", async () => {
  const marking = '<w:highlight w:val="yellow"/>';
  const letter = `<m:r><w:rPr>${marking}</w:rPr><m:t>x</m:t></m:r>`;
  const formula = `<m:oMath><m:f><m:num>${letter}</m:num><m:den>${letter}</m:den></m:f></m:oMath>`;
  const line = run("a ", marking) + formula + run(" b", marking);
  const { width, height, data } = await pixelsOf([paragraph(line)]);
  const marked = Array.from({ length: height }, (_, y) => {
    // Blue is low in yellow and in black alike, so letters that stand on the marking do not change
    // the count of their row.
    const row = data.subarray(4 * y * width, 4 * (y + 1) * width);
    return row.filter((blue, at) => at % 4 === 2 && blue < 200).length;
  }).filter((pixels) => pixels > 0);
  expect(marked.length).toBeGreaterThan(10);
  // A single count means a plain rectangle: a step in its height, or ink that sticks out of it,
  // would give some rows another width.
  expect(new Set(marked).size).toBe(1);
});

test("however a line is written, the next one looks the same", async () => {
  const outline = `<w14:textOutline w14:w="50800"><w14:solidFill><w14:schemeClr w14:val="accent1"/>
    </w14:solidFill></w14:textOutline>`;
  const dotted = '<w:u w:val="dotted"/>';
  const looks = ["", outline + dotted, '<w:i/><w:spacing w:val="90"/><w:w w:val="50"/>'];
  // An exact height keeps the second line in its place, however large the look makes the first.
  const exact = '<w:spacing w:line="480" w:lineRule="exact"/>';
  const next = paragraph(run("Next ") + run("line", dotted), `${exact}<w:ind w:left="5000"/>`);
  const nextLines = looks.map(async (look) => {
    const { width, data } = await pixelsOf([paragraph(run("One", look), exact), next]);
    // Only the right half is compared. The indent puts the second line there, away from the first,
    // which is meant to differ.
    return data.filter((_, at) => (at / 4) % width > width / 2);
  });
  const [plain, ...others] = await Promise.all(nextLines);
  // Two blank halves would be equal too, so there has to be ink to compare.
  expect(plain?.some((channel) => channel < 128)).toBe(true);
  const differing = others.map((other) =>
    other.findIndex((channel, at) => channel !== plain?.[at]),
  );
  expect(differing).toEqual(others.map(() => -1));
});
