/*
 * Builds small decks as XML strings, reads one slide out of each and compares the result with
 * plain objects. The deck helper gets the slides, the relationships by slide number and a map of
 * package parts by path, where a part given by a test stands in for the usual one. Most checks use
 * toMatchObject, which ignores extra properties but holds arrays to their exact length and order,
 * so anything that must be absent needs a check of its own. Expected numbers that a slide's own
 * markup doesn't hold come from its layout, master or theme, or from arithmetic on nested frames.
 */
import type { SlideElement } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { relationships } from "../package/zip-parts.fixture.ts";
import {
  deck,
  element,
  frame,
  layout,
  master,
  ownElements,
  paragraph,
  presentation,
  readOnly,
  shape,
  sheet,
} from "./deck.fixture.ts";

/**
 * The links belong to slide 1 and read "id type target", so `image image ../media/a.png` is what
 * `r:embed="image"` leads to. Entries in parts add to the package or replace what is there, by
 * path.
 */
const read = (drawings: string, links: readonly string[] = [], parts = {}) =>
  ownElements(readOnly(deck([sheet("p:sld", drawings)], { 1: links }, parts)));

/**
 * Gives undefined for a missing drawing or one that isn't a shape, so that a wrong result fails in
 * the comparison and not with a thrown error.
 */
const textOf = (drawing: SlideElement | undefined) =>
  drawing?.type === "shape" ? drawing.textBody : undefined;

// Neither shape states a frame. The body finds its place through `idx="1"` alone, the title
// through its type, so the positions and looks below must have been inherited.
test("takes what a placeholder leaves open from layout, master and theme", () => {
  const [title, body] = read(
    shape(2, "", { placeholder: 'type="title"', text: paragraph("Title") }) +
      shape(3, "", {
        placeholder: 'idx="1"',
        text: '<a:bodyPr/><a:p><a:pPr lvl="1"/><a:r><a:rPr sz="1000"/><a:t>Second</a:t></a:r></a:p>',
      }),
  );
  expect(title).toMatchObject({ x: 50, y: 60, width: 200, height: 30, id: "2" });
  expect(textOf(title)).toMatchObject({
    lIns: 0,
    rIns: 91440,
    verticalAnchor: "ctr",
    paragraphs: [
      {
        alignment: "ctr",
        bullet: { type: "none" },
        defFontSize: 44,
        defFontFamily: "Heading",
        defBold: true,
        defColor: "000000",
        runs: [{ type: "text", text: "Title" }],
      },
    ],
  });
  expect(body).toMatchObject({ x: 10, y: 80, width: 300, height: 200 });
  // Levels count from zero, so `lvl="1"` is the second one. The run's own size of 1000 hundredths
  // of a point gives 10, while defFontSize keeps the 28 of the level: a run's size must not
  // overwrite the paragraph's default.
  expect(textOf(body)).toMatchObject({
    autoFit: "norm",
    fontScale: 0.9,
    paragraphs: [{ lvl: 1, marL: 100, defFontSize: 28, defItalic: true, runs: [{ fontSize: 10 }] }],
  });
});

// The master's markup breaks off, so deck.sheetBelow throws inside readOrNote. The slide then goes
// on without a master, with the theme found from the deck itself.
test("keeps its own words where its master can't be read", () => {
  const words = shape(2, frame(0, 0, 10, 10), { text: paragraph("Own words") });
  const parts = { "ppt/slideMasters/master1.xml": "<p:sldMaster><p:cSld>" };
  const slide = readOnly(deck([sheet("p:sld", words)], {}, parts));
  // Looks at the last element, because drawings from the sheets below may come before the slide's
  // own.
  expect(textOf(slide.elements.at(-1))?.paragraphs[0]?.runs).toMatchObject([{ text: "Own words" }]);
  expect(slide).toMatchObject({ partFailures: [{ message: expect.any(String) }] });
  // A failure below the slide is listed in partFailures; parseError is for a slide that can't be
  // read itself.
  expect(slide.parseError).toBeUndefined();
});

test("gives shapes the fill, line, effect and text colour of their style", () => {
  const accent = '<a:schemeClr val="accent1"/>';
  // The idx of a line, fill or effect reference picks an entry from the theme's lists, and the
  // colour inside the reference takes the place of the entry's placeholder colour. The font
  // reference picks the minor font instead, and its colour becomes that of the text.
  const style = `<p:style><a:lnRef idx="1">${accent}</a:lnRef><a:fillRef idx="1">${accent}</a:fillRef>
    <a:effectRef idx="1">${accent}</a:effectRef><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></p:style>`;
  // The second shape has the same style but states no fill, no line and an empty effect list. Each
  // of these counts as a statement and must win over the style.
  const [plain, own] = read(
    shape(2, frame(0, 0, 10, 10), { style, text: paragraph("a") }) +
      shape(3, `${frame(0, 0, 10, 10)}<a:noFill/><a:ln><a:noFill/></a:ln><a:effectLst/>`, {
        style,
      }),
  );
  expect(plain).toMatchObject({
    fill: { fillType: "solid", color: "4F81BD" },
    stroke: { width: 6350, color: "4F81BD" },
    shadow: { alpha: 0.4, dir: 90 },
  });
  expect(textOf(plain)?.paragraphs[0]).toMatchObject({ defColor: "FFFFFF", defFontFamily: "Body" });
  expect(own).toMatchObject({ fill: { fillType: "none" }, stroke: null });
  // The empty effect list means "no effects", not "nothing said". Only a check for the missing
  // property shows that, since toMatchObject would let a leftover shadow pass.
  expect(own).not.toHaveProperty("shadow");
});

test("keeps titles and lists upright in a deck whose text boxes are italic", () => {
  const text = paragraph("x");
  // The first shape has no placeholder and so starts from the "free" levels, which keep the deck's
  // italics. The title and the body start from levels that went through withoutEmphasis.
  const drawings = [undefined, 'type="title"', 'idx="1"'].map((placeholder, index) =>
    shape(index + 2, frame(0, 0, 9, 9), { text, ...(placeholder && { placeholder }) }),
  );
  const slide = readOnly(deck([sheet("p:sld", drawings.join(""))]));
  const italics = ownElements(slide).map(
    (drawn) => drawn.type === "shape" && drawn.textBody?.paragraphs[0]?.defItalic,
  );
  // It is undefined and not false, because withoutEmphasis leaves the property out instead of
  // switching it off.
  expect(italics).toEqual([true, undefined, undefined]);
});

test("puts no bullet before titles in a deck whose text boxes are lists", () => {
  const text = paragraph("x");
  const title = shape(3, frame(0, 0, 9, 9), { text, placeholder: 'type="title"' });
  // The master's own buNone has to go: with it, titles would lose the bullet anyway and the test
  // would pass without withoutBullets. The "char" expected of the text box proves that the deck's
  // default bullet did arrive.
  const drawn = read(shape(2, frame(0, 0, 9, 9), { text }) + title, [], {
    "ppt/presentation.xml": presentation(1, '<a:buChar char="•"/>'),
    "ppt/slideMasters/master1.xml": master.replace("<a:buNone/>", ""),
  });
  const bullets = drawn.map((one) => textOf(one)?.paragraphs[0]?.bullet.type);
  expect(bullets).toEqual(["char", "none"]);
});

// openSlide picks one colour map, the slide's override before the layout's and the master's, and
// hands it to all views. That is why a shape of the master changes colour with the slide.
test("turns what lies below dark on a dark slide", () => {
  const dark = `<p:clrMapOvr><a:overrideClrMapping bg1="dk1" tx1="lt1"/></p:clrMapOvr>`;
  const slide = readOnly(deck([sheet("p:sld", "", dark)]));
  // The role bg1 now leads to dk1, which is 000000, and tx1 leads to lt1, which is FFFFFF.
  // Background and default text therefore swap their usual colours.
  expect(slide.background).toEqual({ fillType: "solid", color: "000000" });
  expect(slide.theme?.defaultTextColor).toBe("FFFFFF");
  expect(slide.elements).toMatchObject([{ fill: { color: "FFFFFF" } }]);
  // The entries run parallel to elements, so a list of one element has one source.
  expect(slide.elementSources).toEqual([{ origin: "master" }]);
});

// The number is how many drawings are expected. Either the slide or the layout can turn the
// master's one shape off with `showMasterSp="0"`; the plain slide shows that it is drawn
// otherwise.
test.each([
  ["a slide without what lies below", element("p:sld", "", 'showMasterSp="0"'), layout, 0],
  [
    "a layout without its master",
    sheet("p:sld", ""),
    layout.replace("<p:sldLayout", '<p:sldLayout showMasterSp="0"'),
    0,
  ],
  ["a plain slide", sheet("p:sld", ""), layout, 1],
])("draws the master's shapes on %s only when wanted", (_name, slide, below, count) => {
  const parts = { "ppt/slideLayouts/layout1.xml": below };
  expect(readOnly(deck([slide], {}, parts)).elements).toHaveLength(count);
});

test("dissolves groups and passes their fill on", () => {
  const group = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="9" name=""/></p:nvGrpSpPr><p:grpSpPr>
    <a:xfrm><a:off x="100" y="0"/><a:ext cx="20" cy="20"/><a:chOff x="0" y="0"/><a:chExt cx="10" cy="10"/></a:xfrm>
    <a:solidFill><a:srgbClr val="ABCDEF"/></a:solidFill></p:grpSpPr>
    ${shape(2, `${frame(5, 5, 5, 5)}<a:grpFill/>`)}</p:grpSp>`;
  // The group maps an inner space of 10 by 10 onto 20 by 20 at (100, 0), a scale of 2. The member
  // at (5, 5) lands at 100 + 5 × 2 = 110 and 0 + 5 × 2 = 10, and its size of 5 becomes 10. The
  // group itself leaves no element, so its fill has to be resolved into the member.
  expect(read(group)).toMatchObject([
    { x: 110, y: 10, width: 10, height: 10, fill: { color: "ABCDEF" } },
  ]);
});

// Scaling by the group's size over its inner size would be 0 / 0 here and turn each number into
// NaN, so such a group must leave its members as they are.
test("members of a group without a size keep theirs", () => {
  const group = `<p:grpSp><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/>
    <a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>${shape(2, frame(3, 4, 5, 6))}</p:grpSp>`;
  expect(read(group)).toMatchObject([{ x: 3, y: 4, width: 5, height: 6 }]);
});

test("a shape that shows the background shows the part behind it", () => {
  const gradient = `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FF0000"/></a:gs></a:gsLst><a:lin/></a:gradFill>`;
  const mask = shape(2, frame(500, 0, 250, 500)).replace("<p:sp>", '<p:sp useBgFill="1">');
  const slide = sheet("p:sld", mask, "", `<p:bg><p:bgPr>${gradient}</p:bgPr></p:bg>`);
  const [shown] = ownElements(readOnly(deck([slide])));
  // The insets are fractions of the shape's own size, negative where the fill reaches beyond it.
  // The shape starts 500 from the left edge and is 250 wide, so l is -500 / 250 = -2. Its right
  // edge is at 750 on a slide 1000 wide, which makes r -250 / 250 = -1. It is as high as the
  // slide, so t and b are 0.
  expect(shown).toMatchObject({ fill: { tileRect: { l: -2, t: 0, r: -1, b: 0 } } });
});

test("members show their part of a gradient that runs over their group", () => {
  const gradient = `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FF0000"/></a:gs></a:gsLst><a:lin/></a:gradFill>`;
  const group = (attributes: string, fill: string, members: string) =>
    `<p:grpSp><p:grpSpPr><a:xfrm ${attributes}><a:off x="0" y="0"/><a:ext cx="40" cy="20"/></a:xfrm>${fill}</p:grpSpPr>${members}</p:grpSp>`;
  const member = shape(2, `${frame(30, 0, 10, 10)}<a:grpFill/>`);
  // The member is 10 by 10 at (30, 0) in a group of 40 by 20. The gradient starts three member
  // widths to its left, ends level with it on the right, and goes on for one member height below.
  const whole = { l: -3, t: 0, r: 0, b: -1 };
  // The first group is turned by 90 degrees, and its member turns along, so the insets stay the
  // same. In the second, the inner group only passes on the fill of the outer one, whose frame
  // must still be the one that counts.
  const [turned, within] = read(
    group('rot="5400000"', gradient, member) +
      group("", gradient, group("", "<a:grpFill/>", member)),
  );
  for (const [side, inset] of Object.entries(whole)) {
    // closeTo leaves room for rounding, which an exact comparison of the turned member would not.
    expect(turned).toHaveProperty(["fill", "tileRect", side], expect.closeTo(inset));
    expect(within).toHaveProperty(["fill", "tileRect", side], expect.closeTo(inset));
  }
});

test("members of a group know the effects of the innermost one that has some", () => {
  const glow = (rad: number) => `<a:effectLst><a:glow rad="${rad}"/></a:effectLst>`;
  const group = (effects: string, members: string) =>
    `<p:grpSp><p:grpSpPr><a:xfrm><a:off x="1" y="2"/><a:ext cx="8" cy="9"/></a:xfrm>${effects}</p:grpSpPr>${members}</p:grpSp>`;
  const one = shape(2, frame(0, 0, 1, 1));
  // All groups have the same frame, so only the glow's radius tells which one a member belongs to.
  // The group with an empty effect list counts as having none, and its member gets the outer 5,
  // unlike a shape, whose own empty list ends inheritance. The last shape lies outside and knows
  // no group.
  const tree = group(glow(5), one + group(glow(7), one) + group("<a:effectLst/>", one)) + one;
  const inside = (radius: number) => ({
    frame: { x: 1, y: 2, width: 8, height: 9 },
    effects: { glow: { radius } },
  });
  expect(read(tree).map((element) => element.group)).toMatchObject([
    inside(5),
    inside(7),
    inside(5),
    undefined,
  ]);
});

test("leaves hidden drawings out", () => {
  // The flag takes the place of the empty name in the drawing's properties. Nothing at all may
  // remain, not even an outline.
  expect(read(shape(2, frame(0, 0, 1, 1)).replace('name=""', 'hidden="1"'))).toEqual([]);
});

/**
 * Crop and stretch are in thousandths of a percent: 50000 is 0.5, 25000 is 0.25 and -5000 is
 * -0.05. The first argument is a whole attribute, so a picture can be embedded or linked.
 */
const picture = (blip: string, media = "") => `<p:pic><p:nvPicPr><p:cNvPr id="7" name=""/>
  <p:nvPr>${media}</p:nvPr></p:nvPicPr><p:blipFill><a:blip ${blip}/><a:srcRect t="50000"/>
  <a:stretch><a:fillRect l="25000" r="-5000"/></a:stretch></p:blipFill>
  <p:spPr>${frame(1, 2, 3, 4)}<a:prstGeom prst="ellipse"/></p:spPr></p:pic>`;

test("reads pictures and media, and says which picture is missing", () => {
  const links = [
    "image image ../media/a.png",
    "film video ../media/b.mp4",
    "web video https://x.org/c",
  ];
  const parts = { "ppt/media/a.png": "", "ppt/media/b.mp4": "" };
  const film = (id: string) => picture('r:embed="image"', `<a:videoFile r:link="${id}"/>`);
  // The four differ in what they lead to: a stored picture, a stored film, a film on the web, and
  // a picture that is only linked to something outside the package.
  const drawings =
    picture('r:embed="image"') + film("film") + film("web") + picture('r:link="web"');
  const slide = readOnly(deck([sheet("p:sld", drawings)], { 1: links }, parts));
  const media = { type: "media", mediaKind: "video", posterPath: "ppt/media/a.png" };
  expect(ownElements(slide)).toMatchObject([
    {
      type: "picture",
      x: 1,
      y: 2,
      width: 3,
      height: 4,
      prstGeom: "ellipse",
      imagePath: "ppt/media/a.png",
      mimeType: "image/png",
      srcRect: { t: 0.5 },
      fillRect: { l: 0.25, r: -0.05 },
    },
    { ...media, mediaPath: "ppt/media/b.mp4" },
    media,
    { type: "shape", x: 1, width: 3, isUnavailable: true },
  ]);
  // A film on the web keeps its poster but gets no path, as mediaPath names parts of the package.
  // It isn't counted as a failure either: the one noted below belongs to the linked picture.
  expect(ownElements(slide)[2]).not.toHaveProperty("mediaPath");
  expect(slide.partFailures).toEqual([
    { partPath: "ppt/slides/slide1.xml", message: expect.stringContaining("picture") },
  ]);
});

test("shows ink and embedded objects by their stored pictures", () => {
  const ink = `<mc:AlternateContent><mc:Choice Requires="p14"><p:contentPart r:id="ink"/></mc:Choice>
    <mc:Fallback>${picture('r:embed="image"')}</mc:Fallback></mc:AlternateContent>`;
  const object = (
    content: string,
  ) => `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="8" name=""/></p:nvGraphicFramePr>
    <p:xfrm><a:off x="5" y="6"/><a:ext cx="7" cy="8"/></p:xfrm><a:graphic><a:graphicData>
    <p:oleObj spid="_x0000_s1026">${content}</p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`;
  // An object without a picture of its own is found here through its spid, which equals the id of
  // a shape in the older drawing. The picture's relationship id, r1, belongs to that drawing's own
  // relationships and not to the slide's.
  const older = `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office">
    <v:shape id="_x0000_s1026"><v:imagedata o:relid="r1"/></v:shape></xml>`;
  const drawings = ink + object(picture('r:embed="image"')) + object("<p:embed/>");
  const links = ["image image ../media/a.png", "v vmlDrawing ../drawings/old.vml"];
  const parts = {
    "ppt/media/a.png": "",
    "ppt/media/b.wmf": "",
    "ppt/drawings/old.vml": older,
    "ppt/drawings/_rels/old.vml.rels": relationships("r1 image ../media/b.wmf"),
  };
  // Place and id are those of the graphic frame. The picture inside an object says (1, 2) and id
  // 7, and both must give way; the ink's picture has no such frame and keeps its own.
  const frame = { x: 5, y: 6, width: 7, height: 8, id: "8" };
  expect(read(drawings, links, parts)).toMatchObject([
    { type: "picture", id: "7", imagePath: "ppt/media/a.png" },
    { type: "picture", ...frame, imagePath: "ppt/media/a.png" },
    { type: "picture", ...frame, imagePath: "ppt/media/b.wmf", mimeType: "image/x-wmf" },
  ]);
  // Without links the older drawing can't be reached, so only the outline at the frame's place is
  // left.
  expect(read(object("<p:embed/>"))).toMatchObject([{ ...frame, isUnavailable: true }]);
});

test("shows controls where an older drawing places their picture", () => {
  // The conditional marks around the image are not well-formed XML, yet older drawings hold them,
  // so the reader has to cope with them. The argument ends the document: without the closing tag,
  // the drawing is damaged.
  const old = (end: string) => `<xml xmlns:v="urn:schemas-microsoft-com:vml"
    xmlns:o="urn:schemas-microsoft-com:office:office"><v:shape id="Player" o:spid="_x0000_s7"
    style="left:1pt;top:2pt;width:3pt;height:4pt"><![if gte mso 9]><v:imagedata o:relid="r1"/>
    <![endif]></v:shape>${end}`;
  const slide = element(
    "p:sld",
    '<p:cSld><p:spTree/><p:controls><p:control spid="7"/></p:controls></p:cSld>',
  );
  const slideWith = (drawing: string) =>
    readOnly(
      deck(
        [slide],
        { 1: ["v vmlDrawing ../drawings/old.vml"] },
        {
          "ppt/media/b.wmf": "",
          "ppt/drawings/old.vml": drawing,
          "ppt/drawings/_rels/old.vml.rels": relationships("r1 image ../media/b.wmf"),
        },
      ),
    );
  // A point has 12,700 units, so 1, 2, 3 and 4 points become these four numbers. The control
  // itself states no place; it is matched by its spid of 7 to `_x0000_s7`, not by the shape's id.
  const frame = { x: 12_700, y: 25_400, width: 38_100, height: 50_800 };
  expect(ownElements(slideWith(old("</xml>")))).toMatchObject([
    { type: "picture", ...frame, imagePath: "ppt/media/b.wmf" },
  ]);
  const damaged = slideWith(old(""));
  expect(damaged.parseError).toBeUndefined();
  expect(damaged.partFailures).toHaveLength(1);
});

test("shows charts, and by its stored picture one that cannot be read", () => {
  const chartFrame = (id: string) => `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name=""/>
    </p:nvGraphicFramePr><p:xfrm><a:off x="5" y="6"/><a:ext cx="7" cy="8"/></p:xfrm><a:graphic>
    <a:graphicData><c:chart r:id="${id}"/></a:graphicData></a:graphic></p:graphicFrame>`;
  // The damaged chart sits in a choice whose fallback is a picture. That picture may be used only
  // once reading the chart has failed, so the choice can't be judged by its markup alone.
  const drawings = `${chartFrame("bars")}${chartFrame("funnel")}
    <mc:AlternateContent><mc:Choice Requires="c">${chartFrame("damaged")}</mc:Choice>
    <mc:Fallback>${picture('r:embed="image"')}</mc:Fallback></mc:AlternateContent>`;
  const links = ["bars", "damaged", "funnel"].map((name) => `${name} chart ../charts/${name}.xml`);
  const funnel = `<cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="funnel"/>
    </cx:plotAreaRegion></cx:plotArea></cx:chart>`;
  const parts = {
    "ppt/media/a.png": "",
    "ppt/charts/bars.xml": element("c:chartSpace", "<c:chart/>"),
    "ppt/charts/damaged.xml": "<c:chart",
    "ppt/charts/funnel.xml": `<cx:chartSpace xmlns:cx="http://schemas.microsoft.com/office/drawing/2014/chartex">${funnel}</cx:chartSpace>`,
  };
  const slide = readOnly(
    deck([sheet("p:sld", drawings)], { 1: ["image image ../media/a.png", ...links] }, parts),
  );
  // The first chart's markup names no kind of plot, and clusteredColumn is what it then gets.
  expect(ownElements(slide)).toMatchObject([
    { type: "chart", id: "9", x: 5, width: 7, chart: { chartType: "clusteredColumn" } },
    { type: "chart", chart: { chartType: "funnel" } },
    { type: "picture" },
  ]);
  // The failure carries the path of the chart's part, not the slide's, and is noted although the
  // picture fills in.
  expect(slide.partFailures).toMatchObject([{ partPath: "ppt/charts/damaged.xml" }]);
});

test("shows a diagram by its stored shapes", () => {
  const diagram = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/></p:nvGraphicFramePr>
    <p:xfrm><a:off x="100" y="200"/><a:ext cx="50" cy="50"/></p:xfrm>
    <a:graphic><a:graphicData><dgm:relIds r:dm="data"/></a:graphicData></a:graphic></p:graphicFrame>`;
  // The way to the shapes has two steps: the frame's `r:dm` leads to the data, and the relId in
  // there names a relationship of the slide that leads to the stored drawing.
  const data = element(
    "dgm:dataModel",
    '<dgm:extLst><a:ext><dsp:dataModelExt relId="drawing"/></a:ext></dgm:extLst>',
  );
  const stored = element(
    "dsp:drawing",
    `<dsp:spTree><dsp:sp><dsp:nvSpPr><dsp:cNvPr id="0" name=""/></dsp:nvSpPr><dsp:spPr>${frame(1, 2, 30, 20)}</dsp:spPr>
      <dsp:txBody>${paragraph("Step")}</dsp:txBody>
      <dsp:txXfrm><a:off x="5" y="4"/><a:ext cx="20" cy="10"/></dsp:txXfrm></dsp:sp>
      <dsp:sp><dsp:spPr>${frame(0, 0, 10, 40, 'rot="5400000"')}</dsp:spPr>
      <dsp:txBody>${paragraph("On its side")}</dsp:txBody>
      <dsp:txXfrm rot="-5400000"><a:off x="-9" y="16"/><a:ext cx="32" cy="8"/></dsp:txXfrm></dsp:sp></dsp:spTree>`,
  );
  const links = [
    "data diagramData ../diagrams/data1.xml",
    "drawing diagramDrawing ../diagrams/drawing1.xml",
  ];
  const parts = { "ppt/diagrams/data1.xml": data, "ppt/diagrams/drawing1.xml": stored };
  // Stored shapes count from the diagram's corner, so (1, 2) becomes (101, 202). The second shape
  // is turned, and its text frame is stored as it lies after the turn: its centre (7, 20) is 2
  // right of the shape's centre (5, 20). Turned back by 90 degrees, that is 2 above it, at (5,
  // 18). A frame of 32 by 8 around that starts at (-11, 14), hence (89, 214). The text's -90
  // degrees are given as 270.
  expect(read(diagram, links, parts)).toMatchObject([
    {
      x: 101,
      y: 202,
      width: 30,
      height: 20,
      inDiagram: true,
      textRect: { x: 105, y: 204, width: 20, height: 10 },
      textBody: { paragraphs: [{ runs: [{ text: "Step" }] }] },
    },
    {
      rotation: 90,
      textRect: { x: 89, y: 214, width: 32, height: 8 },
      textBody: { rotation: 270 },
    },
  ]);
});

test("a diagram that was never drawn shows what it says, in the order of its parts", () => {
  const diagram = `<p:graphicFrame><p:xfrm><a:off x="100" y="200"/><a:ext cx="4000000" cy="2000000"/></p:xfrm>
    <a:graphic><a:graphicData><dgm:relIds r:dm="data"/></a:graphicData></a:graphic></p:graphicFrame>`;
  /** Only dark letters keep their colour. */
  const colors: Readonly<Record<string, string>> = { First: "7F0000", Part: "FFFFFF" };
  const colored = (id: string) =>
    `<a:p><a:r><a:rPr><a:solidFill><a:srgbClr val="${colors[id]}"/></a:solidFill></a:rPr><a:t>${id}</a:t></a:r></a:p>`;
  const point = (id: string, type = "node") =>
    `<dgm:pt modelId="${id}" type="${type}"><dgm:t>${id in colors ? colored(id) : paragraph(id)}</dgm:t></dgm:pt>`;
  const link = (from: string, to: string, order: number) =>
    `<dgm:cxn srcId="${from}" destId="${to}" srcOrd="${order}"/>`;
  // The points are stored out of order, so srcOrd has to decide. First and Part own each other,
  // which must not send the reader round in circles; Alone hangs on nothing and still has to show;
  // the parTrans point is no content.
  const data = element(
    "dgm:dataModel",
    `<dgm:ptLst><dgm:pt modelId="all" type="doc"/>${["Part", "Last", "First", "Alone"].map((id) => point(id)).join("")}
      ${point("unseen", "parTrans")}</dgm:ptLst><dgm:cxnLst>${link("all", "Last", 1)}${link("all", "First", 0)}
      ${link("First", "Part", 0)}${link("Part", "First", 0)}</dgm:cxnLst>`,
  );
  const links = ["data diagramData ../diagrams/data1.xml"];
  const boxes = read(diagram, links, { "ppt/diagrams/data1.xml": data });
  const texts = boxes.map((box) =>
    textOf(box)?.paragraphs.map(({ runs }) => runs[0]?.type === "text" && runs[0].text),
  );
  expect(texts).toEqual([["First", "Part"], ["Last"], ["Alone"]]);
  // Three boxes share the height of 2,000,000 evenly, 666,666.67 each, counted from the frame's
  // top at 200.
  expect(boxes.map(({ y }) => Math.round(y))).toEqual([200, 666867, 1333533]);
  const letters = textOf(boxes[0]!)?.paragraphs.map(({ runs }) => runs[0]);
  // The white letters of Part lose their colour, whichever they get instead, while the dark red of
  // First stays.
  expect(letters).toEqual([
    expect.objectContaining({ color: "7F0000" }),
    expect.not.objectContaining({ color: "FFFFFF" }),
  ]);
  // A data part without points has nothing to say, so the frame falls back to its outline.
  expect(read(diagram, links, { "ppt/diagrams/data1.xml": element("dgm:dataModel", "") })).toEqual([
    expect.objectContaining({ isUnavailable: true }),
  ]);
});

test("an organisation chart that was never drawn has a row of boxes for each level", () => {
  const diagram = `<p:graphicFrame><p:xfrm><a:off x="0" y="0"/><a:ext cx="9000000" cy="5200000"/></p:xfrm>
    <a:graphic><a:graphicData><dgm:relIds r:dm="data"/></a:graphicData></a:graphic></p:graphicFrame>`;
  const chart = 'loTypeId="urn:microsoft.com/office/officeart/2005/8/layout/orgChart1"';
  const names = ["Head", "Sales", "North", "South", "Office"];
  // This link leads to a point that doesn't exist. It must add neither a box nor a column, or all
  // the centres below would shift.
  const toNobody = '<dgm:cxn srcId="Head" destId="gone" srcOrd="9"/>';
  const owners: Readonly<Record<string, string>> = { Head: "all", North: "Sales", South: "Sales" };
  const data = element(
    "dgm:dataModel",
    `<dgm:ptLst><dgm:pt modelId="all" type="doc"><dgm:prSet ${chart}/></dgm:pt>${names
      .map((id) => `<dgm:pt modelId="${id}"><dgm:t>${paragraph(id)}</dgm:t></dgm:pt>`)
      .join("")}</dgm:ptLst><dgm:cxnLst>${names
      .map((id, at) => `<dgm:cxn srcId="${owners[id] ?? "Head"}" destId="${id}" srcOrd="${at}"/>`)
      .join("")}${toNobody}</dgm:cxnLst>`,
  );
  const links = ["data diagramData ../diagrams/data1.xml"];
  const boxes = read(diagram, links, { "ppt/diagrams/data1.xml": data }).flatMap((box) => {
    const [run] = textOf(box)?.paragraphs[0]?.runs ?? [];
    return run?.type === "text" ? [[run.text, box.x + box.width / 2, box.y]] : [];
  });
  // North, South and Office own nobody and get a column of 3,000,000 each. An owner is centred
  // over the columns below it: Sales over the first two at 3,000,000, Head over all three at
  // 4,500,000. Rows lie 2,000,000 apart. The order goes down each branch first, so Office comes
  // after the people under Sales.
  expect(boxes).toEqual([
    ["Head", 4_500_000, 0],
    ["Sales", 3_000_000, 2_000_000],
    ["North", 1_500_000, 4_000_000],
    ["South", 4_500_000, 4_000_000],
    ["Office", 7_500_000, 2_000_000],
  ]);
});

test("what nobody can draw leaves its outline, unless the file has a picture of it", () => {
  const place = '<a:off x="10" y="20"/><a:ext cx="30" cy="40"/>';
  const strange = `<p:graphicFrame><p:xfrm>${place}</p:xfrm><a:graphic><a:graphicData><x:new xmlns:x="urn:x"/></a:graphicData></a:graphic></p:graphicFrame>`;
  const p14 = "http://schemas.microsoft.com/office/powerpoint/2010/main";
  const ink = (
    fallback: string,
  ) => `<mc:AlternateContent><mc:Choice xmlns:p14="${p14}" Requires="p14">
    <p:contentPart><p14:xfrm>${place}</p14:xfrm></p:contentPart></mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;
  const empty = "<p:pic><p:blipFill/><p:spPr/></p:pic>";
  const outline = { isUnavailable: true, x: 10, y: 20, width: 30, height: 40 };
  const drawn = shape(2, frame(1, 2, 3, 4));
  // The first fallback is a picture without an image, which counts as none, so the outline comes
  // from the frame in the choice. The second holds a real shape, which is drawn at its own place.
  expect(read(strange + ink(empty) + ink(drawn))).toMatchObject([outline, outline, { x: 1, y: 2 }]);
});

test("handwriting whose picture is missing is drawn by its strokes", () => {
  const p14 = "http://schemas.microsoft.com/office/powerpoint/2010/main";
  const part = `<mc:AlternateContent><mc:Choice xmlns:p14="${p14}" Requires="p14"><p:contentPart r:id="ink"><p14:xfrm>
    <a:off x="10" y="20"/><a:ext cx="100" cy="50"/></p14:xfrm></p:contentPart></mc:Choice>
    <mc:Fallback><p:pic><p:blipFill/><p:spPr/></p:pic></mc:Fallback></mc:AlternateContent>`;
  // A line by steps, and by steps of steps; and a dot.
  const ink = `<i:ink xmlns:i="http://www.w3.org/2003/InkML"><i:brush xml:id="b"><i:brushProperty name="width" value="0.1"/>
    <i:brushProperty name="color" value="#ED7D31"/></i:brush><i:trace brushRef="#b">100 200 9,'30'10,"3"5 7</i:trace>
    <i:trace brushRef="#b">199 249 9</i:trace></i:ink>`;
  const [drawn] = read(part, ["ink customXml ../ink/ink1.xml"], { "ppt/ink/ink1.xml": ink });
  // The second point adds (30, 10) to (100, 200). The third adds (3, 5) to that step, so it moves
  // on by (33, 15) to (163, 225). Measured from the corner (100, 200) and divided by 100 and 50,
  // this gives 0.63 and 0.5; the dot at (199, 249) gives 0.99 and 0.98. The dot needs a lineTo as
  // well, since a path that only moves draws nothing. A width of 0.1 centimetres is 36,000 units.
  expect(drawn).toMatchObject({
    x: 10,
    y: 20,
    width: 100,
    height: 50,
    stroke: { color: "ED7D31", width: 36_000 },
    custGeom: [
      [
        { cmd: "moveTo", x: 0, y: 0 },
        { cmd: "lineTo", x: 0.3, y: 0.2 },
        { cmd: "lineTo", x: 0.63, y: 0.5 },
      ],
      [{ cmd: "moveTo", x: 0.99, y: 0.98 }, { cmd: "lineTo" }],
    ],
  });
});

test("the text of an equation is without the signs that align its rows", () => {
  const rows = ["x&amp;=1", "&amp;=2"].map((row) => `<m:e><m:r><m:t>${row}</m:t></m:r></m:e>`);
  const text = `<a:bodyPr/><a:p><a14:m><m:oMath><m:eqArr>${rows.join("")}</m:eqArr></m:oMath></a14:m></a:p>`;
  const [host] = read(shape(2, frame(0, 0, 9, 9), { text }));
  // Both rows run together with nothing between them: "x=1" and "=2".
  expect(textOf(host)?.paragraphs[0]?.runs).toMatchObject([{ fallbackText: "x=1=2" }]);
});

test("keeps the fallback of a shape with an equation", () => {
  const equation = `<a:bodyPr/><a:p><a14:m><m:oMathPara><m:oMath><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num>
    <m:den><m:r><m:rPr><m:sty m:val="p"/></m:rPr><m:t>b</m:t></m:r></m:den></m:f></m:oMath></m:oMathPara></a14:m></a:p>`;
  const [host] = read(`<mc:AlternateContent><mc:Choice Requires="a14">
    ${shape(2, frame(0, 0, 9, 9), { text: equation })}</mc:Choice>
    <mc:Fallback>${shape(2, frame(0, 0, 9, 9), { text: paragraph("a/b") })}</mc:Fallback></mc:AlternateContent>`);
  // toEqual is strict here: the numerator states no style and must not be given one. The
  // fallbackText strings the letters together without a sign for the fraction.
  expect(textOf(host)?.paragraphs[0]?.runs).toEqual([
    {
      type: "math",
      display: true,
      fallbackText: "ab",
      nodes: [
        {
          kind: "fraction",
          num: [{ kind: "run", text: "a" }],
          den: [{ kind: "run", text: "b", style: "p" }],
        },
      ],
    },
  ]);
  // Here the fraction reads "a/b", as the file's own fallback spells it, so the alternative must
  // be kept beside the equation and not dropped once the choice can be read.
  expect(host?.mathFallback).toMatchObject({
    before: 0,
    after: 0,
    elements: [{ textBody: { paragraphs: [{ runs: [{ text: "a/b" }] }] } }],
  });
});

// In the first case the presentation's relationships are empty, so the slide can't be found; in
// the second it is found but its markup breaks off.
test.each([
  ["a missing part", { "ppt/_rels/presentation.xml.rels": relationships() }, "not hold"],
  ["damaged markup", { "ppt/slides/slide1.xml": "<p:sld" }, "Slide 5 is not well-formed"],
])("reports a slide with %s instead of failing", (_name, parts, message) => {
  const slide = readOnly(deck([sheet("p:sld", "")], {}, parts));
  // The index counts from 0 while the slide's number is 5, so neither can stand for the other. The
  // master's shape is missing too: an unreadable slide shows nothing from below.
  expect(slide).toMatchObject({ index: 0, slideNumber: 5, elements: [], elementSources: [] });
  expect(slide.parseError).toContain(message);
});
