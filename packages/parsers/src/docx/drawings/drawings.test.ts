/*
 * Checks how drawings in WordprocessingML become runs, by way of the whole document reader. Small
 * builders put markup together as strings, `runsOf` wraps it in a paragraph and reads it with the
 * shared `parts`, and the tests compare the flattened runs. Sizes follow from 12700 EMU to the
 * point, so the extent that `graphic` writes is 100 by 50 points throughout. Floating drawings and
 * members of groups come after an `anchorHost` run, which is why several tests skip the first run
 * or filter it out.
 */
import type { Run } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import {
  type DocumentParts,
  paragraph,
  paragraphsOf,
  paragraphText,
  part,
  readDocument,
  run,
} from "../document.fixture.ts";

/**
 * `id` names a relationship in `parts`: `png` leads to a stored file, `web` to an address outside
 * of the package. `properties` goes into `pic:spPr`, where outline, effects and frame belong.
 */
const picture = (properties = "", id = "png") =>
  `<pic:pic><pic:blipFill><a:blip r:embed="${id}"/></pic:blipFill>
    <pic:spPr>${properties}</pic:spPr></pic:pic>`;
/**
 * The numbers are in whatever space surrounds the element: EMU at the top, or the units of
 * `a:chExt` within a group. `attributes` takes things like `rot`.
 */
const frame = (x: number, y: number, width: number, height: number, attributes = "") =>
  `<a:xfrm ${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>`;
/**
 * 1270000 / 12700 = 100 and 635000 / 12700 = 50, the points that most expectations name.
 */
const graphic = (content: string) =>
  `<wp:extent cx="1270000" cy="635000"/><a:graphic><a:graphicData>${content}</a:graphicData></a:graphic>`;
/**
 * The top effect extent of 12700 EMU is the 1 in `inlineEffectExtent: [0, 1, 0, 0]`, which runs
 * left, top, right, bottom.
 */
const drawing = (content: string) =>
  `<w:drawing><wp:inline><wp:effectExtent l="0" t="12700" r="0" b="0"/>${graphic(content)}</wp:inline></w:drawing>`;
const inline = (content: string) => `<w:r>${drawing(content)}</w:r>`;
/**
 * Leaves out `wp:effectExtent`, unlike `drawing`. The anchor test relies on that when it expects
 * `leftStatus` to be `missing`.
 */
const anchored = (content: string, position = "", attributes = "") =>
  `<w:r><w:drawing><wp:anchor ${attributes}>${position}${graphic(content)}</wp:anchor></w:drawing></w:r>`;

/**
 * Each link is an id, a kind and a target, divided by spaces. The four bytes are no real picture;
 * the tests look only at path and type.
 */
const parts: DocumentParts = {
  links: ["png image media/image1.png", "web image https://example.org/a.png"],
  files: { "word/media/image1.png": new Uint8Array(4) },
};

/**
 * Flattens the runs of all paragraphs, so an expected list also fixes how many runs there are and
 * in which order.
 */
function runsOf(content: string): readonly Run[] {
  return paragraphsOf(readDocument(paragraph(content), parts)).flatMap(({ runs }) => runs);
}

// An ellipse with an outline needs a shape that is filled with the picture, since the plain image
// run is expected only for the bare one. The outline's 25400 EMU become 2 points, while the glow's
// radius stays in EMU. A picture that is only linked still keeps its size as an unavailable
// drawing.
test("puts pictures into the line, and outlined or glowing ones as filled shapes", () => {
  const outline =
    '<a:prstGeom prst="ellipse"/><a:ln w="25400"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln>';
  const glow = '<a:effectLst><a:glow rad="12700"><a:srgbClr val="FFC000"/></a:glow></a:effectLst>';
  const size = { widthPt: 100, heightPt: 50, inlineEffectExtent: [0, 1, 0, 0] };
  const image = { imagePath: "word/media/image1.png", mimeType: "image/png" };
  expect(
    runsOf([picture(), picture(outline), picture(glow), picture("", "web")].map(inline).join("")),
  ).toMatchObject([
    { type: "image", ...size, ...image, __inlineObjectOrigin: "drawingml" },
    {
      type: "shape",
      inline: true,
      ...size,
      presetGeometry: "ellipse",
      fill: { fillType: "image", ...image },
      stroke: "FF0000",
      strokeWidth: 2,
    },
    { type: "shape", ...size, glow: { color: "FFC000", radius: 12700 } },
    { type: "unavailableDrawing", resourceKind: "image", ...size },
  ]);
});

// `l="25000"` is in thousandths of a per cent, so a quarter of the width stays free on the left
// and `fillRect.l` is 0.25.
test("a picture that leaves a part of its frame free fills a shape", () => {
  const stretched = '<a:stretch><a:fillRect l="25000"/></a:stretch></pic:blipFill>';
  const [run] = runsOf(inline(picture().replace("</pic:blipFill>", stretched)));
  expect(run).toMatchObject({ type: "shape", fill: { fillType: "image", fillRect: { l: 0.25 } } });
});

// Three pictures: one outside of any link, one inside a link, and one inside it with a link of its
// own. The last must not keep the `top` anchor of the link around it, or it would lead to two
// places.
test("a picture leads where it says, or else where the text around it does", () => {
  const own = '<wp:docPr id="1" name="logo"><a:hlinkClick r:id="home"/></wp:docPr>';
  const plain = inline(picture());
  const withOwn = plain.replace("<wp:inline>", `<wp:inline>${own}`);
  const content = `${plain}<w:hyperlink w:anchor="top">${plain}${withOwn}</w:hyperlink>`;
  const links = [...(parts.links ?? []), "home hyperlink https://example.org/"];
  const runs = paragraphsOf(readDocument(paragraph(content), { ...parts, links }))[0]!.runs;
  // A run that is no image turns into `false` here, so the comparison also proves that all three
  // are images.
  expect(runs.map((run) => run.type === "image" && [run.hyperlink, run.hyperlinkAnchor])).toEqual([
    [undefined, undefined],
    [undefined, "top"],
    ["https://example.org/", undefined],
  ]);
});

// `bars` has an empty chart and still comes out as clustered columns; `steps` uses the newer chart
// markup. `lost` has no relationship, so the choice cannot be read and the picture of the fallback
// takes its place.
test("shows charts, and one that cannot be read by its picture", () => {
  const chart = (id: string) => drawing(`<c:chart r:id="${id}"/>`);
  const waterfall = `<cx:chartSpace xmlns:cx="http://schemas.microsoft.com/office/drawing/2014/chartex">
    <cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="waterfall"/></cx:plotAreaRegion></cx:plotArea></cx:chart></cx:chartSpace>`;
  const content = `<w:r>${chart("bars")}${chart("steps")}<mc:AlternateContent><mc:Choice Requires="c">${chart("lost")}
    </mc:Choice><mc:Fallback>${drawing(picture())}</mc:Fallback></mc:AlternateContent></w:r>`;
  const document = readDocument(paragraph(content), {
    links: [...(parts.links ?? []), "bars chart charts/bars.xml", "steps chartEx charts/steps.xml"],
    files: {
      ...parts.files,
      "word/charts/bars.xml": part("c:chartSpace", "<c:chart/>"),
      "word/charts/steps.xml": waterfall,
    },
  });
  expect(paragraphsOf(document).flatMap(({ runs }) => runs)).toMatchObject([
    { type: "chart", widthPt: 100, chart: { chartType: "clusteredColumn" } },
    { type: "chart", chart: { chartType: "waterfall" } },
    { type: "image", widthPt: 100 },
  ]);
});

// 127000 EMU give the offset of 10 points and 63500 the left distance of 5. An unknown
// `relativeFrom` is marked invalid without losing the alignment beside it. `allowOverlap` and
// `layoutInCell` are not written in the markup, so their expected `true` is the default.
test("anchors a drawing behind a mark in the text", () => {
  const position = `<wp:positionH relativeFrom="page"><wp:posOffset>127000</wp:posOffset></wp:positionH>
    <wp:positionV relativeFrom="nowhere"><wp:align>bottom</wp:align></wp:positionV>
    <wp:wrapTight wrapText="left"><wp:wrapPolygon><wp:start x="0" y="0"/><wp:lineTo x="0" y="21600"/><wp:lineTo x="21600" y="0"/></wp:wrapPolygon></wp:wrapTight>`;
  const [host, image] = runsOf(
    anchored(picture(), position, 'behindDoc="1" distL="63500" relativeHeight="7"'),
  );
  // The mark and the drawing are tied by this id, so the image has to carry the very one that its
  // host was given.
  const occurrenceId = host?.type === "anchorHost" ? host.__anchorOccurrenceId : "";
  expect(image).toMatchObject({
    type: "image",
    anchor: true,
    __anchorAcquisition: {
      occurrenceId,
      group: null,
      behavior: { behindDoc: true, relativeHeight: 7, allowOverlap: true, layoutInCell: true },
      horizontal: { relativeFrom: "page", choice: { kind: "offset", valuePt: 10 } },
      vertical: { relativeFromStatus: "invalid", choice: { kind: "align", value: "bottom" } },
      wrap: {
        kind: "tight",
        side: "left",
        distances: { leftPt: 5 },
        polygon: { points: [{}, {}, {}] },
      },
      extent: { widthPt: 100 },
      parentEffectExtent: { leftStatus: "missing" },
    },
  });
});

// Both spellings mean the same share: 66000 / 100000 and 66 / 100 are 0.66. The share is used for
// a vertical place and for a relative width, so both readers are covered.
test.each([
  ["thousandths of a per cent", "66000"],
  ["per cent, as strict files do", "66%"],
])("a place and a size that follow the page may be given in %s", (_name, share) => {
  const position = `<wp:positionV relativeFrom="page"><wp14:pctPosVOffset>${share}</wp14:pctPosVOffset></wp:positionV>
    <wp14:sizeRelH relativeFrom="page"><wp14:pctWidth>${share}</wp14:pctWidth></wp14:sizeRelH>`;
  // The host of the anchor comes first, so the picture is the last run.
  expect(runsOf(anchored(picture(), position)).at(-1)).toMatchObject({
    __anchorAcquisition: {
      vertical: { relativeFrom: "page", choice: { kind: "percent", fraction: 0.66 } },
      relativeSize: { width: { relativeFrom: "page", fraction: 0.66 } },
    },
  });
});

// The adjustment is passed on as the plain number of its `val` formula, without turning it into
// degrees.
test("reads into which shape a box bends its text", () => {
  const warp = `<a:prstTxWarp prst="textArchUp"><a:avLst><a:gd name="adj" fmla="val 10800000"/></a:avLst></a:prstTxWarp>`;
  const box = `<wps:wsp><wps:txbx><w:txbxContent>${paragraph(run("a"))}</w:txbxContent></wps:txbx><wps:bodyPr>${warp}</wps:bodyPr></wps:wsp>`;
  expect(runsOf(inline(box))).toMatchObject([
    { type: "shape", textWarp: { preset: "textArchUp", adjust: [10_800_000] } },
  ]);
});

// The box holds a paragraph and a table, so its content is read as blocks and not just as text.
// `lIns="0"` has to survive as 0, while the insets that are not given get 7.2 and 3.6. `accent1`
// is resolved to a colour through the theme.
test("reads the text of a box as a story of its own", () => {
  const box = `<wps:wsp><wps:spPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></wps:spPr>
    <wps:txbx><w:txbxContent>${paragraph(run("in"))}<w:tbl/></w:txbxContent></wps:txbx>
    <wps:bodyPr vert="vert270" lIns="0" anchor="ctr"><a:spAutoFit/></wps:bodyPr></wps:wsp>`;
  const [, shape] = runsOf(anchored(box));
  expect(shape).toMatchObject({
    type: "shape",
    presetGeometry: "rect",
    fill: { color: "4F81BD" },
    textInsetL: 0,
    textInsetR: 7.2,
    textInsetT: 3.6,
    textVert: "vert270",
    textAnchor: "ctr",
    textAutofit: "sp",
    textBoxContent: [{ type: "paragraph", runs: [{ text: "in" }] }, { type: "table" }],
  });
});

// The group's space of 200 by 100 units is stretched over 100 by 50 points, so one unit is half a
// point. A member of 100 by 50 units is therefore 50 by 25 points, and the one at x = 100 starts
// at 50.
test("takes the members of a group out of it, also where it stands in the line", () => {
  const shape = (x: number) => `<wps:wsp><wps:spPr>${frame(x, 0, 100, 50)}</wps:spPr></wps:wsp>`;
  const transform =
    '<a:xfrm><a:off x="0" y="0"/><a:ext cx="1270000" cy="635000"/><a:chOff x="0" y="0"/><a:chExt cx="200" cy="100"/></a:xfrm>';
  const group = `<wpg:wgp><wpg:grpSpPr>${transform}</wpg:grpSpPr>${shape(0)}${shape(100)}</wpg:wgp>`;
  // Shows the frame of a member that has an anchor, and only the type of any other run, such as
  // the host.
  const frames = (runs: readonly Run[]) =>
    runs.map((member) =>
      "__anchorAcquisition" in member
        ? member.__anchorAcquisition?.group?.resolvedChildFrame
        : member.type,
    );
  const left = {
    offsetXPt: 0,
    offsetYPt: 0,
    widthPt: 50,
    heightPt: 25,
    rotationDeg: 0,
    flipH: false,
    flipV: false,
  };
  const right = { ...left, offsetXPt: 50 };
  // A canvas around the group must change nothing, since its members are already placed in the
  // units of the drawing.
  for (const drawing of [group, `<wpc:wpc>${group}</wpc:wpc>`]) {
    expect(frames(runsOf(anchored(drawing)))).toEqual(["anchorHost", left, right]);
  }
  // In the line there is one more run: after the floating members comes an inline shape with the
  // size of the whole group, which takes up its room in the text.
  const inLine = runsOf(inline(group));
  expect(frames(inLine)).toEqual(["anchorHost", left, right, "shape"]);
  expect(inLine.at(-1)).toMatchObject({ inline: true, widthPt: 100, heightPt: 50 });
});

// Both paragraphs state two bullet signs and must show one. The first has no `a:buClr` and takes
// 112233 from its text; the second keeps its own 445566.
test("bullets of a diagram are one sign in the colour of their text, unless they say another", () => {
  const run =
    '<a:r><a:rPr><a:solidFill><a:srgbClr val="112233"/></a:solidFill></a:rPr><a:t>x</a:t></a:r>';
  const listed = (own: string) => `<a:p><a:pPr>${own}<a:buChar char="••"/></a:pPr>${run}</a:p>`;
  const text = listed("") + listed('<a:buClr><a:srgbClr val="445566"/></a:buClr>');
  const shape = `<dsp:sp><dsp:spPr>${frame(0, 0, 9, 9)}</dsp:spPr><dsp:txBody>${text}</dsp:txBody></dsp:sp>`;
  // A drawn diagram is found in two steps: `r:dm` leads to the data part, and `relId` in there
  // names the relationship of the part with the shapes.
  const data = '<dgm:extLst><a:ext><dsp:dataModelExt relId="shapes"/></a:ext></dgm:extLst>';
  const { body } = readDocument(paragraph(inline('<dgm:relIds r:dm="data"/>')), {
    links: ["data diagramData data.xml", "shapes diagramDrawing shapes.xml"],
    files: {
      "word/data.xml": part("dgm:dataModel", data),
      "word/shapes.xml": part("dsp:drawing", `<dsp:spTree>${shape}</dsp:spTree>`),
    },
  });
  const texts = paragraphsOf({ body })[0]!.runs.flatMap((member) =>
    member.type === "shape" ? (member.textBoxContent ?? []) : [],
  );
  expect(texts).toMatchObject([
    { numbering: { text: "•", color: "112233" } },
    { numbering: { text: "•", color: "445566" } },
  ]);
});

// The drawing part exists but its tree has no shapes, so the text has to come from the points of
// the data model. The other runs are left open, as the test is only about the words being there.
test("a diagram that was never drawn shows what it says", () => {
  const point = '<dgm:pt modelId="1"><dgm:t><a:p><a:r><a:t>Step</a:t></a:r></a:p></dgm:t></dgm:pt>';
  // Some programs leave an empty drawing beside it.
  const drawn = '<dgm:extLst><a:ext><dsp:dataModelExt relId="shapes"/></a:ext></dgm:extLst>';
  const { body } = readDocument(paragraph(inline('<dgm:relIds r:dm="data"/>')), {
    links: ["data diagramData data.xml", "shapes diagramDrawing shapes.xml"],
    files: {
      "word/data.xml": part("dgm:dataModel", `<dgm:ptLst>${point}</dgm:ptLst>${drawn}`),
      "word/shapes.xml": part("dsp:drawing", "<dsp:spTree><dsp:grpSpPr/></dsp:spTree>"),
    },
  });
  expect(paragraphsOf({ body })[0]!.runs).toContainEqual(
    expect.objectContaining({
      type: "shape",
      textBoxContent: [
        expect.objectContaining({ runs: [expect.objectContaining({ text: "Step" })] }),
      ],
    }),
  );
});

// The canvas uses the `a:` names for its shapes, connectors and pictures, so this covers their
// translation into the names that groups have. Its space begins at (100, 50) and each unit is
// 12700 EMU, or one point, so the shape of 50 by 25 units is 50 by 25 points. Size and colour of
// the words come from the list style: `sz="900"` is 9 points.
test("a drawing that was pasted from a slide is a group with its words", () => {
  const canvas = "http://schemas.openxmlformats.org/drawingml/2006/lockedCanvas";
  const color = '<a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>';
  const words = `<a:txSp><a:txBody><a:bodyPr anchor="ctr"/><a:lstStyle><a:lvl1pPr><a:defRPr sz="900">${color}</a:defRPr>
    </a:lvl1pPr></a:lstStyle><a:p><a:r><a:t>Inside</a:t></a:r></a:p></a:txBody><a:useSpRect/></a:txSp>`;
  const space = `<a:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="1270000" cy="635000"/>
    <a:chOff x="100" y="50"/><a:chExt cx="100" cy="50"/></a:xfrm></a:grpSpPr>`;
  // The connector lies in an inner group that has no transform, and must be placed all the same.
  // Its height of 0 is valid for a flat line.
  const members = `<a:sp><a:spPr>${frame(100, 50, 50, 25)}</a:spPr>${words}</a:sp>
    <a:grpSp><a:grpSpPr/><a:cxnSp><a:spPr>${frame(150, 50, 50, 0)}<a:prstGeom prst="line"/></a:spPr></a:cxnSp></a:grpSp>
    ${picture(frame(150, 75, 50, 25)).replaceAll("pic:", "a:")}`;
  const runs = runsOf(
    inline(`<lc:lockedCanvas xmlns:lc="${canvas}">${space}${members}</lc:lockedCanvas>`),
  );
  // The hosts are filtered out. The last run is the inline one that keeps the group's room in the
  // line.
  expect(runs.filter(({ type }) => type !== "anchorHost")).toMatchObject([
    {
      widthPt: 50,
      heightPt: 25,
      textAnchor: "ctr",
      textBoxContent: [{ runs: [{ text: "Inside", fontSize: 9, color: "FFFFFF" }] }],
    },
    { presetGeometry: "line", widthPt: 50 },
    { type: "image", imagePath: "word/media/image1.png" },
    { holdsRoom: true },
  ]);
});

// The prefixes `s` and `n` are not the usual ones, so elements must be known by their namespace.
// The paragraph in the box asks for a frame set against the page; inside a box that has to be
// dropped, or it would leave the box.
test("the shapes of a strict document are read, and nothing floats out of a box", () => {
  const places = "http://purl.oclc.org/ooxml/drawingml/wordprocessingDrawing";
  const words = "http://schemas.microsoft.com/office/word/2006/wordml";
  const framed = paragraph(run("Inside"), '<w:framePr w:w="100" w:hAnchor="page"/>');
  const [shape] = runsOf(
    inline(`<s:wsp xmlns:s="${places}"><s:spPr>${frame(0, 0, 100, 40)}</s:spPr>
      <s:txbx><n:txbxContent xmlns:n="${words}">${framed}</n:txbxContent></s:txbx></s:wsp>`),
  );
  expect(shape).toMatchObject({ type: "shape", textBoxContent: [{ type: "paragraph" }] });
  expect(shape).not.toHaveProperty("textBoxContent.0.framePr");
});

// `rot` counts 60000ths of a degree. The text area runs from 40 to 80 of 100 and from 10 to 30 of
// 40, hence 0.4, 0.25, 0.8 and 0.75. In the second shape the turns of 90 and -90 cancel out, so
// its text is upright.
test("text of a diagram stands where it says, and turns back where its shape is turned", () => {
  const shape = (turn: number, textTurn: number) =>
    `<dsp:sp><dsp:spPr>${frame(0, 0, 100, 40, `rot="${turn * 60_000}"`)}</dsp:spPr>
      <dsp:txBody><a:p><a:r><a:t>x</a:t></a:r></a:p></dsp:txBody>
      <dsp:txXfrm rot="${textTurn * 60_000}"><a:off x="40" y="10"/><a:ext cx="40" cy="20"/></dsp:txXfrm></dsp:sp>`;
  const shapes = [shape(0, 0), shape(90, -90), shape(180, 90)].join("");
  const data = '<dgm:extLst><a:ext><dsp:dataModelExt relId="shapes"/></a:ext></dgm:extLst>';
  const diagram = paragraph(inline('<dgm:relIds r:dm="data"/>'));
  const { body } = readDocument(diagram, {
    links: ["data diagramData data.xml", "shapes diagramDrawing shapes.xml"],
    files: {
      "word/data.xml": part("dgm:dataModel", data),
      "word/shapes.xml": part("dsp:drawing", `<dsp:spTree>${shapes}</dsp:spTree>`),
    },
  });
  const places = paragraphsOf({ body })[0]!.runs.flatMap((member) =>
    member.type === "shape" && member.textBoxContent
      ? [[member.textRect, member.textUpright, member.textVert]]
      : [],
  );
  // In the third, the area of 40 by 20 turned a quarter about its centre (60, 20) covers 50 to 70
  // across and 0 to 40 down. The half turn of the shape mirrors that to 30 to 50, hence 0.3, 0,
  // 0.5 and 1. `closeTo` allows for rounding in the turn.
  expect(places).toEqual([
    [{ l: 0.4, t: 0.25, r: 0.8, b: 0.75 }, undefined, undefined],
    [{ l: 0.4, t: 0.25, r: 0.8, b: 0.75 }, true, undefined],
    [
      {
        l: expect.closeTo(0.3),
        t: expect.closeTo(0),
        r: expect.closeTo(0.5),
        b: expect.closeTo(1),
      },
      undefined,
      "vert",
    ],
  ]);
});

// A hidden drawing leaves no run at all, not even an unavailable one, so only the run with "y"
// remains.
test("leaves out hidden drawings and boxes that hold one another without end", () => {
  const hidden = `<w:r><w:drawing><wp:anchor><wp:docPr hidden="1"/>${graphic(picture())}</wp:anchor></w:drawing></w:r>`;
  const box = (content: string) =>
    anchored(
      `<wps:wsp><wps:spPr/><wps:txbx><w:txbxContent>${paragraph(content)}</w:txbxContent></wps:txbx></wps:wsp>`,
    );
  let nested = run("x");
  // Twenty boxes go in and sixteen come out with content. The limit keeps deeply nested input from
  // exhausting the stack, and changing it means changing the count below.
  for (let depth = 0; depth < 20; depth++) nested = box(nested);
  const [first] = paragraphsOf(readDocument(paragraph(hidden + run("y")), parts));
  expect(first && paragraphText(first)).toBe("y");
  expect(first?.runs).toHaveLength(1);
  const text = JSON.stringify(readDocument(paragraph(nested)));
  expect(text.match(/textBoxContent/g)).toHaveLength(16);
});
