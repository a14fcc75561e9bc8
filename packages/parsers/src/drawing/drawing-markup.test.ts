/*
 * Runs small snippets of drawing markup through the readers of fills, lines, effects, geometry and
 * group frames, and compares what comes out with literal records. A snippet is parsed by markup,
 * which holds the snippet's elements as children, so a test either passes that parent on or picks
 * the child that a reader expects. Colours, pictures and numbered styles are resolved through one
 * shared context, which stands for the package and its theme. The tests of groups work
 * differently: they build a placement from a group's transform, may hand it to a second group as
 * its outer one, and then send a member's frame through it.
 */
import { expect, test } from "vitest";
import { child } from "../xml/xml-element.ts";
import { testContext as context, markup } from "./drawing-markup.fixture.ts";
import { readEffects } from "./effects.ts";
import { readFill, readThemeFill } from "./fills.ts";
import { groupPlacement, placedDirectly, readFrame } from "./frames.ts";
import { readCustomGeometry, readPreset } from "./geometry.ts";
import { readLine, themeLine } from "./lines.ts";
import { readLook } from "./shape-look.ts";

/** What arrives at the other side, where members without a value are gone. */
const sent = (value: unknown): unknown =>
  value === undefined ? undefined : JSON.parse(JSON.stringify(value));

// Rows hold a name, the markup and the expected fill. Stops keep the order of the file, so the one
// at 1 may precede the one at 0. The tile of the corner gradient has edges 0, 0, -1 and -1; none
// is above zero, so it is left out of the result. A gradient without stops yields undefined, as if
// no fill were stated, whereas a picture that cannot be found yields the fill "none".
test.each([
  ["no fill", "<a:noFill/>", { fillType: "none" }],
  [
    "a translucent colour",
    '<a:solidFill><a:schemeClr val="accent1"><a:alpha val="50%"/></a:schemeClr></a:solidFill>',
    { fillType: "solid", color: "4F81BD80" },
  ],
  [
    "a path gradient",
    `<a:gradFill flip="none" rotWithShape="0"><a:gsLst><a:gs pos="100000"><a:srgbClr val="000000"/></a:gs>
      <a:gs pos="0"><a:srgbClr val="FFFFFF"/></a:gs></a:gsLst>
      <a:path path="circle"><a:fillToRect l="50000" t="50000" r="50000" b="50000"/></a:path><a:tileRect/></a:gradFill>`,
    {
      fillType: "gradient",
      stops: [
        { position: 1, color: "000000" },
        { position: 0, color: "FFFFFF" },
      ],
      gradType: "radial",
      angle: 0,
      path: "circle",
      fillToRect: { l: 0.5, t: 0.5, r: 0.5, b: 0.5 },
      rotWithShape: false,
    },
  ],
  [
    "a path gradient from a corner",
    `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="000000"/></a:gs></a:gsLst>
      <a:path path="rect"><a:fillToRect l="100000" t="100000"/></a:path><a:tileRect r="-100000" b="-100000"/></a:gradFill>`,
    {
      fillType: "gradient",
      stops: [{ position: 0, color: "000000" }],
      gradType: "radial",
      angle: 0,
      path: "rect",
      fillToRect: { l: 1, t: 1, r: 0, b: 0 },
    },
  ],
  ["a gradient without colours", "<a:gradFill/>", undefined],
  [
    "a pattern",
    '<a:pattFill prst="dkUpDiag"><a:fgClr><a:srgbClr val="FF0000"/></a:fgClr></a:pattFill>',
    { fillType: "pattern", preset: "dkUpDiag", fg: "FF0000", bg: "FFFFFF" },
  ],
  [
    "a cropped picture with a vector twin",
    `<a:blipFill><a:blip r:embed="png"><a:alphaModFix amt="30000"/><a:extLst><a:ext uri="x"><asvg:svgBlip r:embed="svg"/></a:ext></a:extLst></a:blip>
      <a:srcRect l="10000" b="-5000"/><a:stretch><a:fillRect/></a:stretch></a:blipFill>`,
    {
      fillType: "image",
      imagePath: "media/image1.png",
      mimeType: "image/png",
      svgImagePath: "media/image2.svg",
      alpha: 0.3,
      srcRect: { l: 0.1, t: 0, r: 0, b: -0.05 },
      stretch: true,
    },
  ],
  [
    "tiles in two colours",
    `<a:blipFill dpi="150"><a:blip r:embed="png"><a:duotone><a:prstClr val="black"/><a:srgbClr val="D9C3A5"/></a:duotone></a:blip>
      <a:tile tx="0" ty="12700" sx="50000" sy="50000" flip="x" algn="ctr"/></a:blipFill>`,
    {
      fillType: "image",
      imagePath: "media/image1.png",
      mimeType: "image/png",
      duotone: { clr1: "000000", clr2: "D9C3A5" },
      dpi: 150,
      tile: { sx: 0.5, sy: 0.5, tx: 0, ty: 12700, algn: "ctr", flip: "x" },
    },
  ],
  [
    "a picture with a recipe",
    `<a:blipFill><a:blip r:embed="png"><a:lum bright="20000" contrast="-40000"/><a:toString/>
      <a:alphaMod><a:cont type="tree" name="n"><a:alphaCeiling/><a:effect ref="fill"/></a:cont></a:alphaMod></a:blip></a:blipFill>`,
    {
      fillType: "image",
      imagePath: "media/image1.png",
      mimeType: "image/png",
      stretch: true,
      blipEffects: [
        { type: "luminance", bright: 0.2, contrast: -0.4 },
        {
          type: "alphaMod",
          container: {
            kind: "tree",
            name: "n",
            effects: [{ type: "alphaCeiling" }, { type: "reference", reference: "fill" }],
          },
        },
      ],
    },
  ],
  [
    "effects that change nothing as none",
    '<a:blipFill><a:blip r:embed="png"><a:lum/><a:hsl hue="0" sat="0" lum="0"/><a:blur rad="0"/><a:alphaModFix/></a:blip></a:blipFill>',
    { fillType: "image", imagePath: "media/image1.png", mimeType: "image/png", stretch: true },
  ],
  [
    "more effects than anyone can apply",
    `<a:blipFill><a:blip r:embed="png">${"<a:grayscl/>".repeat(65)}</a:blip></a:blipFill>`,
    {
      fillType: "image",
      imagePath: "media/image1.png",
      mimeType: "image/png",
      stretch: true,
      blipEffects: [{ type: "effectCountLimit", observed: 65 }],
    },
  ],
  [
    "a picture outside the package as nothing",
    '<a:blipFill><a:blip r:link="web"/></a:blipFill>',
    { fillType: "none" },
  ],
])("reads %s", (_name, text, fill) => {
  // The parsed parent goes in whole, because readFill looks for the fill among the children of
  // what it is given.
  expect(sent(readFill(markup(text), context))).toEqual(fill);
});

test("gives a style of the theme the colour of its user", () => {
  // The index counts from one, so 2 picks the second fill of the theme. Accent 1 is 4F81BD in this
  // context, as the translucent row above shows; the lighter D0D8E8 proves that the style modifies
  // the colour it is handed and does not merely copy it.
  const reference = markup('<a:fillRef idx="2"><a:schemeClr val="accent1"/></a:fillRef>')
    .children[0]!;
  expect(readThemeFill(reference, context)).toEqual({ fillType: "solid", color: "D0D8E8" });
});

test("puts a line together from the shape and its style", () => {
  // The shape's own line states width, cap, dash and tail end, but neither a colour nor a join.
  const own = markup(
    '<a:ln w="25400" cap="rnd"><a:prstDash val="dash"/><a:tailEnd type="arrow" len="lg"/></a:ln>',
  );
  // The red of the reference reaches the result only through the theme's line, which takes its
  // colour from whoever uses it.
  const reference = markup('<a:lnRef idx="1"><a:srgbClr val="FF0000"/></a:lnRef>').children[0]!;
  // Order is precedence: the shape comes first, and the theme fills in what it leaves open. Here
  // the join and its limit of 8 come from the theme, the width of 25400 from the shape.
  const sources = [{ element: child(own, "a:ln")!, context }, themeLine(reference, context)!];
  expect(sent(readLine(sources))).toEqual({
    width: 25400,
    color: "FF0000",
    dashStyle: "dash",
    lineCap: "round",
    lineJoin: "miter",
    miterLimit: 8,
    tailEnd: { type: "arrow", len: "lg" },
  });
  // An explicit "no fill" counts as a statement, so the search for a colour ends there and the
  // whole line is gone, although the later sources would give it a red one.
  const none = { element: child(markup("<a:ln><a:noFill/></a:ln>"), "a:ln")!, context };
  expect(readLine([none, ...sources])).toBeUndefined();
  // A limit of zero is dropped without falling back to the 8 of the theme, since the first source
  // did state a join.
  const senseless = { element: child(markup('<a:ln><a:miter lim="0"/></a:ln>'), "a:ln")!, context };
  expect(readLine([senseless, ...sources])).not.toHaveProperty("miterLimit");
});

// Angles come in 60000ths of a degree, so 5400000 becomes 90, and shares in 100000ths, so 35000
// becomes 0.35. Lengths stay in EMU. The negative sy of -1 has to survive as it is, because it is
// what mirrors the reflection downwards, while members that the markup omits, such as endA and sx,
// show their defaults.
test("reads effects in EMU, degrees and fractions", () => {
  const list = child(
    markup(`<a:effectLst><a:glow rad="63500"><a:srgbClr val="00FF00"><a:alpha val="40000"/></a:srgbClr></a:glow>
      <a:reflection blurRad="6350" stA="50000" endPos="35000" dir="5400000" sy="-100000" algn="bl" rotWithShape="0"/></a:effectLst>`),
    "a:effectLst",
  );
  expect(sent(readEffects(list, context))).toEqual({
    glow: { color: "00FF00", alpha: 0.4, radius: 63500 },
    reflection: {
      blur: 6350,
      dist: 0,
      dir: 90,
      stA: 0.5,
      stPos: 0,
      endA: 0,
      endPos: 0.35,
      sx: 1,
      sy: -1,
      algn: "bl",
      rotWithShape: false,
    },
  });
});

test("reads what blurs a shape and what is laid over it", () => {
  // Blur and overlay stand in the effect list, yet readEffects returns neither of them; they are
  // expected on the look as a whole. The looser match lets that look carry further members.
  const properties = markup(`<a:effectLst><a:blur rad="63500" grow="0"/>
    <a:fillOverlay blend="mult"><a:solidFill><a:srgbClr val="FFC000"/></a:solidFill></a:fillOverlay></a:effectLst>`);
  expect(readLook([{ properties, context }])).toMatchObject({
    blur: { radius: 63500, grow: false },
    fillOverlay: { fill: { fillType: "solid", color: "FFC000" }, blend: "mult" },
  });
});

test("a translucent picture covers what is behind it once a colour is laid over it", () => {
  const picture =
    '<a:blipFill><a:blip r:embed="png"><a:alphaModFix amt="50000"/></a:blip></a:blipFill>';
  // Left unclosed on purpose: the closing tag is added where the overlay is used below.
  const overlay =
    '<a:fillOverlay blend="mult"><a:solidFill><a:srgbClr val="FFC000"/></a:solidFill>';
  const alphaWith = (effects: string) => {
    const properties = markup(`${picture}<a:effectLst>${effects}</a:effectLst>`);
    const { fill } = readLook([{ properties, context }]);
    // A missing alpha counts as opaque, but only for a picture. Any other kind of fill gives
    // undefined, so that it cannot pass for an alpha of 1.
    return fill?.fillType === "image" ? (fill.alpha ?? 1) : undefined;
  };
  // The same picture is read twice: alone it keeps its alpha of 0.5, and with the overlay it ends
  // up opaque.
  expect([alphaWith(""), alphaWith(`${overlay}</a:fillOverlay>`)]).toEqual([0.5, 1]);
});

test("orders a preset's values as the preset does", () => {
  // Only the second value is set. The first has to be filled in with the preset's default of
  // 50000, or 30000 would land in the wrong place.
  const geometry = markup(
    '<a:prstGeom prst="rightArrow"><a:avLst><a:gd name="adj2" fmla="val 30000"/></a:avLst></a:prstGeom>',
  ).children[0]!;
  expect(readPreset(geometry)).toEqual({ name: "rightArrow", adjustments: [50000, 30000] });
});

test("turns the guides and arcs of a shape of its own into curves", () => {
  // At 800 by 400 the guide "half" is 800 * 50 / 100 = 400, which is 0.5 of the width. The guide
  // "bad" has an operator that does not exist and must come out as 0 instead of spoiling the path.
  // The first path has no size of its own and so uses the shape's units; the second runs over 200
  // by 100 and is scaled by 4 both ways.
  const geometry = markup(`<a:custGeom><a:avLst><a:gd name="a" fmla="val 50"/></a:avLst>
    <a:gdLst><a:gd name="half" fmla="*/ w a 100"/><a:gd name="bad" fmla="boom 1"/></a:gdLst>
    <a:rect l="half" t="0" r="r" b="b"/>
    <a:pathLst>
      <a:path fill="none"><a:moveTo><a:pt x="half" y="0"/></a:moveTo><a:lnTo><a:pt x="bad" y="b"/></a:lnTo></a:path>
      <a:path w="200" h="100" stroke="0"><a:moveTo><a:pt x="200" y="50"/></a:moveTo>
        <a:arcTo wR="100" hR="50" stAng="0" swAng="10800000"/><a:close/></a:path>
    </a:pathLst></a:custGeom>`).children[0]!;
  const { custGeom, custGeomPaint, textRect } = readCustomGeometry(geometry, 800, 400);
  const fillRule = "evenodd";
  // Only departures from the defaults are listed: the first path says nothing of its stroke, the
  // second nothing of its fill.
  expect(custGeomPaint).toEqual([
    { fill: "none", fillRule },
    { stroke: false, fillRule },
  ]);
  expect(textRect).toEqual({ l: 0.5, t: 0, r: 1, b: 1 });
  expect(custGeom[0]).toEqual([
    { cmd: "moveTo", x: 0.5, y: 0 },
    { cmd: "lineTo", x: 0, y: 1 },
  ]);
  // The arc starts at the right end of an ellipse around the centre and sweeps half a turn, so it
  // becomes two quarter curves: one to the bottom at (0.5, 1), one to the left end at (0, 0.5).
  expect(custGeom[1]?.map(({ cmd }) => cmd)).toEqual(["moveTo", "cubicTo", "cubicTo", "close"]);
  expect(custGeom[1]?.[1]).toMatchObject({ x: expect.closeTo(0.5), y: expect.closeTo(1) });
  expect(custGeom[1]?.[2]).toMatchObject({ x: expect.closeTo(0), y: expect.closeTo(0.5) });
});

test("places members of turned, mirrored and stretched groups", () => {
  // The group always fills 200 by 100 at (100, 100); only the extent of its inner space changes,
  // and with it the scale.
  const group = (attributes: string, size: string) =>
    child(
      markup(`<a:xfrm ${attributes}><a:off x="100" y="100"/><a:ext cx="200" cy="100"/>
        <a:chOff x="0" y="0"/><a:chExt ${size}/></a:xfrm>`),
      "a:xfrm",
    );
  const member = readFrame(
    child(
      markup('<a:xfrm rot="600000"><a:off x="0" y="0"/><a:ext cx="50" cy="50"/></a:xfrm>'),
      "a:xfrm",
    ),
  )!;
  const place = (attributes: string, size: string) =>
    groupPlacement(group(attributes, size), placedDirectly)(member);
  // An inner space of 100 by 100 doubles widths and keeps heights: the square of 50 becomes 100 by
  // 50. Its turn of 10 degrees is too slight to swap the two factors.
  expect(place("", 'cx="100" cy="100"')).toEqual({
    ...member,
    x: 100,
    y: 100,
    width: 100,
    height: 50,
  });
  // Mirrored about the group's centre at x = 200, the member's centre moves from 125 to 275, so
  // its left edge is 250. Mirroring also reverses its turn: -10 degrees, written as 350.
  expect(place('flipH="1"', 'cx="200" cy="100"')).toEqual({
    x: 250,
    y: 100,
    width: 50,
    height: 50,
    rotation: 350,
    flipH: true,
    flipV: false,
  });
  // A quarter turn about the centre (200, 150) carries the member's centre from (125, 125) to
  // (225, 75). Taking off half its size leaves (200, 50), and the turns add up to 100. Positions
  // are compared loosely because the cosine of a right angle is not exactly zero in floating
  // point.
  const turned = place('rot="5400000"', 'cx="200" cy="100"');
  expect(turned.rotation).toBe(100);
  expect([turned.x, turned.y]).toEqual([expect.closeTo(200), expect.closeTo(50)]);
});

test("a turned group within a stretched one keeps the shape that its members make", () => {
  const placed = (transform: string, outer = placedDirectly) =>
    groupPlacement(child(markup(transform), "a:xfrm"), outer);
  // Doubles widths and leaves heights alone.
  const stretched = placed(`<a:xfrm><a:off x="0" y="0"/><a:ext cx="200" cy="100"/>
    <a:chOff x="0" y="0"/><a:chExt cx="100" cy="100"/></a:xfrm>`);
  // Without an inner space of its own, the group takes its own frame of 50 by 50 for it. The outer
  // placement first turns that frame into 50 by 100 at (25, -25), since 45 degrees already counts
  // as lying on its side.
  const turned = placed(
    '<a:xfrm rot="2700000"><a:off x="0" y="0"/><a:ext cx="50" cy="50"/></a:xfrm>',
    stretched,
  );
  const member = { x: 0, y: 0, width: 10, height: 10, rotation: 0, flipH: false, flipV: false };
  // The group lies on its side: what makes it wider there makes its members higher.
  const { x, y, ...size } = turned(member);
  // Within the turned group the scales are therefore 1 and 2, which makes the square of 10 into 10
  // by 20.
  expect(size).toMatchObject({ width: 10, height: 20 });
  // The member's centre lies (-20, -40) from the group's centre at (50, 25). Turned by 45 degrees
  // that is about (14.14, -42.43), and half the size of 10 by 20 comes off the sum.
  expect([x, y]).toEqual([expect.closeTo(59.14, 1), expect.closeTo(-27.43, 1)]);
});
