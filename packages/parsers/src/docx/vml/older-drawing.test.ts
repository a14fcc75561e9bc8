/*
 * Feeds snippets of vector markup through the whole document reader and checks the runs that come
 * out, with sizes and offsets in points. Markup goes in through one helper, which wraps it in a
 * paragraph, and a second helper builds on that to look at the frames of group members. A drawing
 * with an absolute position gives an anchor host run ahead of its shapes, which is why many tests
 * skip entries when they take the result apart. One table calls the path reader directly, without
 * a document around it.
 */
import type { Run } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import { readVmlPath } from "../../vml/vml-path.ts";
import { paragraph, paragraphsOf, readDocument, run } from "../document.fixture.ts";

/**
 * Markup can show a picture through the relationship id "png". Its four bytes are all zero and no
 * real image, so a test can check the path of the picture but not its pixels.
 */
function runsOf(content: string): readonly Run[] {
  const parts = {
    links: ["png image media/image1.png"],
    files: { "word/media/image1.png": new Uint8Array(4) },
  };
  const text = paragraph(`<w:r><w:pict>${content}</w:pict></w:r>`);
  return paragraphsOf(readDocument(text, parts)).flatMap(({ runs }) => runs);
}

test("shows watermarks as text along a shape behind the page", () => {
  // The type says that text runs along the shape and fits it, while the shape holds the words and
  // the font. The expected textPath needs both v:textpath elements merged.
  const watermark = `<v:shapetype id="_x0000_t136" coordsize="21600,21600" path="m@7,l@8,m@5,21600l@6,21600e">
      <v:path textpathok="t"/><v:textpath on="t" fitshape="t"/></v:shapetype>
    <v:shape type="#_x0000_t136" fillcolor="silver" stroked="f" style="position:absolute;margin-left:0;margin-top:0;width:400pt;height:200pt;rotation:315;z-index:-251658240;mso-position-horizontal:center;mso-position-horizontal-relative:margin;mso-position-vertical:center;mso-position-vertical-relative:margin">
      <v:fill opacity=".5"/><v:textpath string="DRAFT" style="font-family:&quot;Calibri&quot;;font-size:1pt"/></v:shape>`;
  const [host, shape] = runsOf(watermark);
  expect(host?.type).toBe("anchorHost");
  // The minus sign of the z-index puts the shape behind the page's text, and its absolute value
  // becomes the relative height.
  expect(shape).toMatchObject({
    type: "shape",
    widthPt: 400,
    heightPt: 200,
    rotation: 315,
    fill: { color: "C0C0C0" },
    fillOpacity: 0.5,
    textPath: {
      string: "DRAFT",
      textPathOk: true,
      on: true,
      fitShape: true,
      fontFamily: "Calibri",
    },
    __anchorAcquisition: {
      behavior: { behindDoc: true, relativeHeight: 251658240 },
      horizontal: { relativeFrom: "margin", choice: { kind: "align", value: "center" } },
      vml: true,
    },
  });
  // toMatchObject ignores extra properties, so the missing outline needs a check of its own.
  expect(shape).not.toHaveProperty("stroke");
});

test("a rule across the text is grey, unless it says more", () => {
  // A rule is marked by o:hr and gets its grey fill and missing outline from a built-in type.
  // Attributes on the shape itself win over that type, as the second rule shows.
  const rule = (more: string) => `<v:rect o:hr="t" style="width:0;height:1.5pt" ${more}/>`;
  const runs = runsOf(rule("") + rule('fillcolor="red" stroked="t"'));
  expect(runs).toMatchObject([{ fill: { color: "A0A0A0" } }, { fill: { color: "FF0000" } }]);
  expect(runs.map((shape) => "stroke" in shape)).toEqual([false, true]);
});

test("reads watermarks: pictures that are washed out, and text whose shape type is missing", () => {
  // An "f" marks 65536ths: a gain of 19661f is 0.3, and 0.3 - 1 gives the contrast of -0.7. A
  // black level of 22938f is 0.35, and twice that is the brightness of 0.7. The last shape names a
  // type that is defined nowhere, and its text must still fit the shape.
  const runs = runsOf(
    `<v:shape style="width:1in;height:1in"><v:imagedata r:id="png" gain="19661f" blacklevel="22938f"/></v:shape>
     <v:shape style="width:1in;height:1in"><v:imagedata r:id="png" chromakey="white" grayscale="t" bilevel="t"/></v:shape>
     <v:shape type="#_x0000_t136" style="width:1in;height:1in"><v:textpath string="DRAFT"/></v:shape>`,
  );
  const luminance = { type: "luminance", bright: 0.7, contrast: -0.7 };
  // The trip through JSON lets the reviver round each number, however deeply it is nested. Without
  // it, 19661 / 65536 would miss 0.3 by a few millionths.
  const [image, line, text] = runs.map((run) => JSON.parse(JSON.stringify(run), rounded));
  expect(image).toMatchObject({ blipEffects: [luminance] });
  expect(line).toMatchObject({
    blipEffects: [
      { type: "colorChange", from: "FFFFFF", toAlpha: 0 },
      { type: "grayscale" },
      { type: "biLevel", thresh: 0.5 },
    ],
  });
  expect(text).toMatchObject({ textPath: { string: "DRAFT", fitShape: true } });
});

test("a picture with a line around it is a shape that it fills", () => {
  // Without an outline the same markup gives an image run. The line turns it into a rectangle with
  // a picture fill, and the crop of 16384 / 65536 moves into that fill as 0.25.
  const [shape] =
    runsOf(`<v:shape style="width:1in;height:1in" stroked="t" strokecolor="red" strokeweight="3pt">
    <v:imagedata r:id="png" cropleft="16384f"/></v:shape>`);
  expect(shape).toMatchObject({
    type: "shape",
    widthPt: 72,
    presetGeometry: "rect",
    stroke: "FF0000",
    strokeWidth: 3,
    picture: { fillType: "image", imagePath: "word/media/image1.png", srcRect: { l: 0.25 } },
  });
});

test("reads lines along single sides, and the skew of a shape", () => {
  // The top line of the picture takes its colour from an attribute and its kind and width from
  // w10:bordertop, where 12 eighths of a point make 1.5. A side of type "none", or one that is not
  // switched on, yields no edge.
  const [picture, box] =
    runsOf(`<v:shape style="width:1in;height:1in" o:bordertopcolor="red"><v:imagedata r:id="png"/>
      <w10:bordertop type="double" width="12"/><w10:borderleft type="none" width="4"/></v:shape>
    <v:rect style="width:1in;height:1in" stroked="f"><o:skew on="t" matrix="1,32768f" origin="0,.5"/>
      <v:stroke><o:right on="t" color="blue" weight="2pt"/><o:left joinstyle="miter"/></v:stroke></v:rect>`);
  const double = { side: "top", stroke: "FF0000", strokeWidth: 1.5, strokeCompound: "dbl" };
  expect(picture).toMatchObject({ type: "shape", edges: [double] });
  // The second value of the markup's matrix lands in third place, 32768 / 65536 = 0.5, and values
  // left out come from the identity matrix.
  expect(box).toMatchObject({
    edges: [{ side: "right", stroke: "0000FF", strokeWidth: 2 }],
    vmlSkew: { matrix: [1, 0, 0.5, 1, 0, 0], origin: [0, 0.5] },
  });
});

test("reads the second shadow of embossed shapes, whose place may be a share of them", () => {
  // A percentage can't be turned into points here, so -2% is kept as xFraction -0.02 beside an xPt
  // of 0. The other axis states a length and has no fraction. Colours of three digits are doubled
  // to six.
  const [, shape] = runsOf(`<v:rect style="position:absolute;width:1in;height:1in">
    <v:shadow on="t" type="emboss" color="#111" color2="#eee" offset="1pt,1pt" offset2="-2%,-1pt"/></v:rect>`);
  expect(shape).toMatchObject({
    vmlShadow: {
      kind: "emboss",
      color: "111111",
      offset: { xPt: 1, yPt: 1 },
      color2: "EEEEEE",
      offset2: { xPt: 0, xFraction: -0.02, yPt: -1 },
    },
  });
});

test("reads shadows in perspective, textured pens, and colours that follow the outline", () => {
  // Hosts stand before both the box and the oval, hence the gaps. Empty places in the shadow's
  // matrix keep their identity values, and the second and third values swap places on the way into
  // the result.
  const [, box, , oval] =
    runsOf(`<v:rect style="position:absolute;width:1in;height:1in" insetpen="t">
      <v:shadow on="t" type="perspective" origin=",.5" offset="0,0" matrix=",-32768f,,.5,,-95367431641e-17"/>
      <v:stroke r:id="png" filltype="tile"/></v:rect>
    <v:oval style="position:absolute;width:1in;height:1in">
      <v:fill type="gradientRadial" focusposition=".25,.5" focussize=".5,0"/></v:oval>`);
  expect(box).toMatchObject({
    vmlShadow: {
      kind: "perspective",
      absolutePerspective: true,
      origin: [0, 0.5],
      matrix: [1, 0, -0.5, 0.5, 0, -9.5367431641e-7],
    },
    strokeAlignment: "in",
    strokeFill: { fillType: "image", imagePath: "word/media/image1.png", tile: {} },
  });
  // The focus starts at .25,.5 and is .5 wide and 0 high. The right inset is what remains, 1 -
  // 0.25 - 0.5 = 0.25, and the bottom one is 1 - 0.5 - 0 = 0.5.
  const fillToRect = { l: 0.25, t: 0.5, r: 0.25, b: 0.5 };
  expect(oval).toMatchObject({ fill: { gradType: "radial", path: "shape", fillToRect } });
});

/**
 * Serves as a JSON reviver and keeps two decimals. It may stand below the test that uses it,
 * because test bodies run after the module has loaded.
 */
const rounded = (_key: string, value: unknown) =>
  typeof value === "number" ? Math.round(value * 100) / 100 : value;

// The last row shows that the alternative flow decides the direction when both properties are
// present.
test.each([
  ["layout-flow:vertical", "vert"],
  ["layout-flow:vertical-ideographic", "eaVert"],
  ["layout-flow:vertical;mso-layout-flow-alt:bottom-to-top", "vert270"],
])("text of a box runs as in %s", (style, textVert) => {
  const box = `<v:rect style="position:absolute;width:72;height:48"><v:textbox style="${style}"><w:txbxContent>${paragraph(run("in"))}</w:txbxContent></v:textbox></v:rect>`;
  expect(runsOf(box)).toMatchObject([{ type: "anchorHost" }, { textVert }]);
});

test("puts pictures and their crop into the line, and text boxes beside the text", () => {
  const picture =
    '<v:shape style="width:1in;height:36pt"><v:imagedata r:id="png" cropleft="16384f"/></v:shape>';
  // Lengths without a unit are pixels, 96 to the inch, so 72 by 48 becomes 54 by 36 points. The
  // margin and the left offset add up to 15 points. The empty second inset falls back to 3.6
  // points, and 1mm is 72 / 25.4 = 2.8346.
  const box = `<v:rect style="position:absolute;margin-left:10pt;left:5pt;width:72;height:48" strokeweight="2pt">
    <v:textbox inset="0,,1mm" style="mso-fit-shape-to-text:t"><w:txbxContent>${paragraph(run("in"))}</w:txbxContent></v:textbox>
    <w10:wrap type="square" side="left" anchory="page"/></v:rect>`;
  const [image, , shape] = runsOf(picture + box);
  expect(image).toMatchObject({
    type: "image",
    widthPt: 72,
    heightPt: 36,
    imagePath: "word/media/image1.png",
    srcRect: { l: 0.25, t: 0, r: 0, b: 0 },
  });
  expect(shape).toMatchObject({
    type: "shape",
    widthPt: 54,
    heightPt: 36,
    stroke: "000000",
    strokeWidth: 2,
    textInsetL: 0,
    textInsetT: 3.6,
    textInsetR: 2.8346,
    textAutofit: "sp",
    textBoxContent: [{ runs: [{ text: "in" }] }],
    __anchorAcquisition: {
      horizontal: { relativeFrom: "column", choice: { kind: "offset", valuePt: 15 } },
      vertical: { relativeFrom: "page" },
      wrap: { kind: "square", side: "left", distances: { leftPt: 9, topPt: 0 } },
    },
  });
});

test("finds the room for text in an outline, of its type too", () => {
  const type = `<v:shapetype id="_x0000_t5" coordsize="200,100" adj="50" path="m@0,l,100r200,xe"><v:formulas><v:f eqn="val #0"/></v:formulas>
    <v:path textboxrect="@0,50,150,75;0,0,0,0"/></v:shapetype>`;
  // The shape has a v:path of its own without a text rectangle, which must not hide the one of its
  // type.
  const [, shape] = runsOf(
    `${type}<v:shape type="#_x0000_t5" style="position:absolute;width:1in;height:1in"><v:path arrowok="t"/></v:shape>`,
  );
  expect(shape).toMatchObject({ vmlTextRects: [{ l: 0.25, t: 0.5, r: 0.75, b: 0.75 }] });
});

/** The members of a group, without the place where they are attached. */
function framesOf(group: string) {
  // The first run is the anchor host and has no frame in the group.
  const [, ...members] = runsOf(group);
  return members.map((member) =>
    "__anchorAcquisition" in member
      ? member.__anchorAcquisition?.group?.resolvedChildFrame
      : undefined,
  );
}

test("spreads the members of a group over its frame", () => {
  // The group maps 200 by 100 units to 100 by 50 points, so a unit is half a point: the oval's
  // left of 100 becomes 50. The line has no style at all, and its frame comes from its two points.
  const group = `<v:group coordsize="200,100" coordorigin="0,0" style="position:absolute;width:100pt;height:50pt">
    <v:oval style="left:100;top:0;width:100;height:100"/><v:line from="0,100" to="100,0"/></v:group>`;
  const plain = { rotationDeg: 0, flipH: false, flipV: false, widthPt: 50, heightPt: 50 };
  expect(framesOf(group)).toEqual([
    { ...plain, offsetXPt: 50, offsetYPt: 0 },
    { ...plain, offsetXPt: 0, offsetYPt: 0 },
  ]);
});

test("members that stand nowhere stand at the start of their group", () => {
  // The number 1e999 overflows to Infinity. Such a left or rotation counts as 0, while the valid
  // top of 50 beside it is kept.
  const [frame] =
    framesOf(`<v:group coordsize="100,100" style="position:absolute;width:100pt;height:100pt">
    <v:rect style="left:1e999;top:50;width:50;height:50;rotation:1e999"/></v:group>`);
  expect(frame).toMatchObject({ offsetXPt: 0, offsetYPt: 50, rotationDeg: 0 });
});

test("turns a group with its members, and then mirrors it", () => {
  // The suffix "fd" means 65536ths of a degree, so the member is turned by -30. Its centre 25,25
  // lies -75,-25 from the group's centre 100,50. A quarter turn moves it to 125,-25 and the mirror
  // to 75,-25, which puts the corner at 50,-50. The angle is 90 - 30 = 60, mirrored to 300.
  // Mirroring first would end elsewhere.
  const [frame] =
    framesOf(`<v:group coordsize="200,100" style="position:absolute;width:200pt;height:100pt;rotation:90;flip:x">
    <v:rect style="left:0;top:0;width:50;height:50;rotation:-1966080fd"/></v:group>`);
  expect(frame).toEqual({
    offsetXPt: 50,
    offsetYPt: -50,
    widthPt: 50,
    heightPt: 50,
    rotationDeg: 300,
    flipH: true,
    flipV: false,
  });
});

test("draws from point to point, in the frame of the points", () => {
  const [, line, , polyline] =
    runsOf(`<v:line style="position:absolute;flip:y" from="10pt,40pt" to="30pt,20pt"/>
    <v:polyline style="position:absolute" points="10pt,0,10pt,40pt 50pt,20pt"/>`);
  // The flip is reported on its own and not worked into the points, so applying it to them as well
  // would cancel it. The vertical offset of 20 is the top of the box around both ends, not the y
  // of the first point.
  expect(line).toMatchObject({
    widthPt: 20,
    heightPt: 20,
    flipV: true,
    subpaths: [
      [
        { x: 0, y: 1 },
        { x: 1, y: 0 },
      ],
    ],
    __anchorAcquisition: { vertical: { choice: { valuePt: 20 } } },
  });
  expect(polyline).toMatchObject({
    widthPt: 40,
    heightPt: 40,
    subpaths: [
      [
        { x: 0, y: 0 },
        { x: 0, y: 1 },
        { x: 1, y: 0.5 },
      ],
    ],
  });
});

// Without a focus the stops run backwards, so lime moves from 0.25 to 0.75, and a focus of 100%
// keeps them as written. At 50% they are squeezed into the first half, lime at 0.125, and mirrored
// into the second. A negative focus swaps the two directions, and so do the angles of -90 and -270
// here.
test.each([
  ["", "0 blue, 0.75 lime, 1 red"],
  ['focus="100%"', "0 red, 0.25 lime, 1 blue"],
  ['focus="50%"', "0 red, 0.125 lime, 0.5 blue, 0.5 blue, 0.875 lime, 1 red"],
  ['focus="-50%"', "0 blue, 0.375 lime, 0.5 red, 0.5 red, 0.625 lime, 1 blue"],
  ['focus="50%" angle="-90"', "0 blue, 0.375 lime, 0.5 red, 0.5 red, 0.625 lime, 1 blue"],
  ['focus="-50%" angle="-270"', "0 red, 0.125 lime, 0.5 blue, 0.5 blue, 0.875 lime, 1 red"],
])("lays the colours of a gradient with %j out as %s", (focus, expected) => {
  const colors = "0 red;16384f lime;1 blue";
  const [shape] = runsOf(`<v:rect style="width:1in;height:1in">
    <v:fill type="gradient" colors="${colors}" ${focus}/></v:rect>`);
  const names: Record<string, string> = { FF0000: "red", "00FF00": "lime", "0000FF": "blue" };
  // A shape without a gradient leaves no stops, so the comparison fails with an empty string
  // rather than an exception.
  const fill = shape?.type === "shape" && shape.fill?.fillType === "gradient" && shape.fill;
  const stops = fill ? fill.stops.map(({ position, color }) => `${position} ${names[color]}`) : [];
  expect(stops.join(", ")).toBe(expected);
});

test("a box without its picture, or with no colour, hides nothing", () => {
  const runs = runsOf(`<v:rect style="width:1in;height:1in"><v:fill type="frame"/></v:rect>
    <v:rect style="width:1in;height:1in" fillcolor="none"/>
    <v:rect style="width:1in;height:1in" fillcolor="red"><v:fill type="frame"/></v:rect>`);
  // An entry is false for a run that is not a shape, so the undefined entries also prove that
  // shapes without a fill came out.
  const fills = runs.map((run) => run.type === "shape" && run.fill);
  expect(fills).toEqual([undefined, undefined, { fillType: "solid", color: "FF0000" }]);
});

test("a share of the margin is one of the strip that the box stands in", () => {
  // The 500 counts thousandths, hence the fraction of 0.5. Both boxes ask for a share of the
  // margin, and only the place they stand in decides which width that is.
  const box = (place: string) => `<v:rect style="position:absolute;width:1in;height:1in;
    mso-width-percent:500;mso-width-relative:margin;mso-position-horizontal-relative:${place}"/>`;
  const shapes = runsOf(box("left-margin-area") + box("page")).filter(
    ({ type }) => type === "shape",
  );
  const width = (relativeFrom: string) => ({
    __anchorAcquisition: { relativeSize: { width: { relativeFrom, fraction: 0.5 } } },
  });
  expect(shapes).toMatchObject([width("leftMargin"), width("margin")]);
});

test("a gradient with an angle that nobody could draw runs as if it had none", () => {
  // The angle overflows to Infinity, and the result must carry the usual 90 instead.
  const [shape] = runsOf(`<v:rect style="width:1in;height:1in">
    <v:fill type="gradient" angle="1e999"/></v:rect>`);
  expect(shape).toMatchObject({ fill: { angle: 90 } });
});

/**
 * With a side of 100, path coordinates are hundredths of the shape.
 */
const space = { x: 0, y: 0, width: 100, height: 100 };

test.each([
  [
    "missing values",
    "m,l,100,100,xe",
    [],
    [["moveTo", 0, 0], ["lineTo", 0, 1], ["lineTo", 1, 0], ["close"]],
  ],
  [
    "formulas",
    "m@0,#0l@1@0e",
    ["val #0", "sum 100 0 @0", "prod 1 2 0"],
    [
      ["moveTo", 0.25, 0.25],
      ["lineTo", 0.75, 0.25],
    ],
  ],
  [
    "steps",
    "m10,10r20,0,0,20e",
    [],
    [
      ["moveTo", 0.1, 0.1],
      ["lineTo", 0.3, 0.1],
      ["lineTo", 0.3, 0.3],
    ],
  ],
  [
    "quarters",
    "m0,50qy50,0e",
    [],
    [
      ["moveTo", 0, 0.5],
      ["cubicTo", 0.5, 0],
    ],
  ],
  [
    "half an ellipse",
    "wr0,0,100,100,0,50,100,50e",
    [],
    [
      ["moveTo", 0, 0.5],
      ["cubicTo", 0.5, 0],
      ["cubicTo", 1, 0.5],
    ],
  ],
])("draws %s", (_name, path, formulas, expected) => {
  const { subpaths } = readVmlPath({ path, formulas, adjustments: [25], space });
  // Only end points are compared, so the control points of curves go unchecked. Adding 0 turns -0
  // into 0, which toEqual would tell apart.
  const points = subpaths
    .flat()
    .map((command) =>
      command.cmd === "close"
        ? [command.cmd]
        : [
            command.cmd,
            ...[command.x, command.y].map((value) => Math.round(value * 1e6) / 1e6 + 0),
          ],
    );
  expect(points).toEqual(expected);
});

test("words that no reader knows, and every object answers to, leave a shape as usual", () => {
  // A plain object inherits "constructor", so a bare lookup in a table of known words would find a
  // function where it should find nothing. Lookups must stick to a table's own entries.
  const word = "constructor";
  const shape = (
    name: string,
  ) => `<v:${name} o:borderleftcolor="red" style="position:absolute;width:1in;height:1in;mso-width-percent:500;mso-width-relative:${word};mso-position-horizontal-relative:${word}">
    <v:stroke dashstyle="${word}" startarrow="${word}" endarrow="block" endarrowwidth="${word}"/>
    <w10:borderleft type="${word}"/><w10:wrap type="${word}" anchorx="${word}"/></v:${name}>`;
  const shapes = runsOf(shape("rect") + shape("line")).filter(({ type }) => type === "shape");
  expect(shapes).toHaveLength(2);
  for (const one of shapes) {
    expect(one).not.toHaveProperty("strokeDash");
    expect(one).not.toHaveProperty("headEnd");
    // The valid end arrow stands among the unknown words and must survive them.
    expect(one).toMatchObject({
      tailEnd: { type: "triangle" },
      __anchorAcquisition: { horizontal: { relativeFrom: "column" } },
    });
  }
});
