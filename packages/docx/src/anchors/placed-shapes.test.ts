import { paragraph, part, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import {
  blockText,
  layoutPages,
  openDocument,
  pagesOf,
} from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import { walkPage } from "../paint/walk-page.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { transformedBounds } from "../text/rects.ts";
import { createLayoutServices } from "../text/shaping/create-layout-services.ts";

/** 300 by 200 points, with margins of 20. */
const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const emu = (lengthPt: number) => Math.round(lengthPt * 12700);
const size = (widthPt: number, heightPt: number) =>
  `<wp:extent cx="${emu(widthPt)}" cy="${emu(heightPt)}"/>`;

interface Box {
  readonly text: string;
  readonly shape?: string;
  readonly fits?: boolean;
  readonly vert?: string;
}
const box = (
  widthPt: number,
  heightPt: number,
  { text, shape = "rect", fits = false, vert = "horz" }: Box,
) =>
  `<a:graphic><a:graphicData uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp>
  <wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${emu(widthPt)}" cy="${emu(heightPt)}"/></a:xfrm><a:prstGeom prst="${shape}"/></wps:spPr>
  <wps:txbx><w:txbxContent>${text}</w:txbxContent></wps:txbx>
  <wps:bodyPr vert="${vert}" lIns="0" tIns="0" rIns="0" bIns="0">${fits ? "<a:spAutoFit/>" : ""}</wps:bodyPr></wps:wsp></a:graphicData></a:graphic>`;
const inText = (widthPt: number, heightPt: number, content: Box) =>
  `<w:r><w:drawing><wp:inline>${size(widthPt, heightPt)}<wp:docPr id="1" name="b"/>${box(widthPt, heightPt, content)}</wp:inline></w:drawing></w:r>`;
const anchored = (widthPt: number, heightPt: number, content: Box, place: readonly string[]) =>
  `<w:r><w:drawing><wp:anchor distT="0" distB="0" distL="0" distR="0" simplePos="0" relativeHeight="1" behindDoc="0" locked="0" layoutInCell="1" allowOverlap="1">
  <wp:simplePos x="0" y="0"/><wp:positionH relativeFrom="${place[0]}"><wp:posOffset>0</wp:posOffset></wp:positionH>
  <wp:positionV relativeFrom="${place[1]}">${place[2]}</wp:positionV>${size(widthPt, heightPt)}
  <wp:wrapSquare wrapText="bothSides"/><wp:docPr id="2" name="b"/>${box(widthPt, heightPt, content)}</wp:anchor></w:drawing></w:r>`;

const lines = (count: number) => paragraph(run("a ")).repeat(count);
const inPlace = "<wp:posOffset>0</wp:posOffset>";

function paragraphsOf(body: string): readonly ParagraphNode[] {
  return pagesOf(body + section, pictureFiles)[0]!.roots.flatMap(({ node }) =>
    node.kind === "paragraph" ? node : [],
  );
}

test("a box that grows with its text keeps to the bottom margin", () => {
  const place = ["margin", "margin", "<wp:align>bottom</wp:align>"];
  const [host] = paragraphsOf(
    paragraph(anchored(100, 10, { text: lines(5), fits: true }, place) + run("b")),
  );
  expect(host?.drawings[0]?.flowBounds).toMatchObject({ yPt: 130, heightPt: 50 });
});

const besideMargin = (place: string) =>
  paragraph(run("a"), `<w:framePr w:vAnchor="margin" ${place}/>`);
const smallBox = (frame: string, align: string) =>
  paragraph(anchored(100, 10, { text: "" }, ["column", frame, `<wp:align>${align}</wp:align>`]));

test.each([
  ["a box at the top margin", smallBox("margin", "top"), "", 40],
  ["a box at the bottom margin", smallBox("margin", "bottom"), "", 150],
  ["a frame at the top margin", besideMargin('w:yAlign="top"'), "", 40],
  [
    "a table at the bottom margin",
    `<w:tbl><w:tblPr><w:tblpPr w:vertAnchor="margin" w:tblpYSpec="bottom"/></w:tblPr><w:tr><w:tc>${lines(1)}</w:tc></w:tr></w:tbl>`,
    "",
    150,
  ],
  ["a footer's own box within the margin", "", smallBox("bottomMargin", "center"), 175],
])("%s makes room for a header and footer beyond the margins", (_name, body, footed, yPt) => {
  const references = ["header", "footer"].map(
    (kind) => `<w:${kind}Reference w:type="default" r:id="${kind}"/>`,
  );
  const distances = 'w:header="200" w:footer="200"/>';
  const ending = section
    .replace("<w:sectPr>", `<w:sectPr>${references.join("")}`)
    .replace(/\/>(?=<\/w:sectPr>)/, ` ${distances}`);
  const [page] = pagesOf(`${body}${lines(1)}${ending}`, {
    links: ["header header header.xml", "footer footer footer.xml"],
    files: {
      "word/header.xml": part("w:hdr", lines(3)),
      "word/footer.xml": part("w:ftr", footed + lines(footed ? 2 : 3)),
    },
  });
  const [found] = page!.roots.flatMap(({ node, pointToPage, layer }) => {
    if (layer !== (footed ? "footer" : "body")) return [];
    const [drawing] = node.kind === "paragraph" ? node.drawings : [];
    return (drawing ?? node).flowBounds.yPt + pointToPage.f;
  });
  expect(found).toBeCloseTo(yPt);
});

const offset = (lengthPt: number) => `<wp:posOffset>${emu(lengthPt)}</wp:posOffset>`;
const below = (frame: string, lengthPt: number, text = lines(1)) =>
  paragraph(anchored(100, 30, { text }, ["column", frame, offset(lengthPt)]) + run("b"));

test.each([
  ["its page", below("page", 250), "", 170],
  ["its page, by an offset from the text", below("paragraph", 250), "", 170],
  ["its page, but holds no text", below("page", 250, ""), "", 250],
  ["its page in a footer", "", below("paragraph", 90), 170],
  ["the margin", below("page", 185), "", 185],
])("a box that stands below %s can be read", (_name, body, footed, yPt) => {
  const footer = '<w:footerReference w:type="default" r:id="footer"/>';
  const [page] = pagesOf(`${body}${lines(1)}${section.replace("<w:sectPr>", `$&${footer}`)}`, {
    links: ["footer footer footer.xml"],
    files: { "word/footer.xml": part("w:ftr", footed || "<w:p/>") },
  });
  const found = page!.roots.flatMap(({ node, pointToPage }) =>
    node.kind === "paragraph"
      ? node.drawings.map(({ flowBounds }) => flowBounds.yPt + pointToPage.f)
      : [],
  );
  expect(found).toEqual([yPt]);
});

test.each([10, 0.05, 0])(
  "a box in the text that grows from %d moves what follows it",
  (heightPt) => {
    const [host, next] = paragraphsOf(
      paragraph(inText(100, heightPt, { text: lines(5), fits: true })) + paragraph(run("b")),
    );
    expect(host?.textBoxes[0]?.flowBounds.heightPt).toBe(50);
    expect(next?.flowBounds.yPt).toBeGreaterThanOrEqual(70);
  },
);

test.each([
  ["narrow", 35, "horz", { xPt: 20, widthPt: 55 }],
  ["wide", 100, "horz", { xPt: 20, widthPt: 55 }],
  ["low", 35, "vert", { yPt: 20, heightPt: 55 }],
])("a title that is never broken fits its %s box", (_name, lengthPt, vert, room) => {
  const indented = paragraph(run("a"), '<w:ind w:left="400"/>');
  const text = paragraph(run("aaa bbb ccc"), '<w:jc w:val="center"/>') + indented;
  const content = { text, vert, fits: true };
  const title = anchored(lengthPt, lengthPt, content, ["column", "paragraph", inPlace]);
  const [host] = paragraphsOf(paragraph(title.replace("<wps:bodyPr ", '$&wrap="none" ')));
  const [{ flowBounds, story, transform } = expect.unreachable()] = host?.textBoxes ?? [];
  const [node] = story.blocks;
  const [line] = node?.kind === "paragraph" ? node.lines : [];
  expect(flowBounds).toMatchObject(room);
  expect(transformedBounds(line!.bounds, transform)).toMatchObject(room);
});

test("a box that cuts its text off still shows the border over the first line", () => {
  const text = `<w:tbl><w:tblPr><w:tblBorders><w:top w:val="single" w:sz="24"/></w:tblBorders></w:tblPr>
    <w:tr><w:tc>${lines(1)}</w:tc></w:tr></w:tbl>`;
  const content = inText(100, 60, { text }).replace('tIns="0"', 'tIns="38100"');
  const [host] = paragraphsOf(paragraph(content));
  const [{ story, clipRects = [] } = expect.unreachable()] = host?.textBoxes ?? [];
  const [table] = story.blocks;
  const [border] = table?.kind === "table" ? table.borders : [];
  expect(clipRects[0]?.yPt).toBeLessThanOrEqual(border!.from.yPt - border!.widthPt / 2);
});

test("the lines of a table that fills its box are shown whole", () => {
  const line = (side: string) => `<w:${side} w:val="single" w:sz="8"/>`;
  const text = `<w:tbl><w:tblPr><w:tblInd w:w="0"/><w:tblBorders>${["top", "right"].map(line).join("")}</w:tblBorders></w:tblPr>
    <w:tr><w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/></w:tcPr>${lines(1)}</w:tc></w:tr></w:tbl>`;
  const [host] = paragraphsOf(paragraph(inText(100, 60, { text })));
  const [{ flowBounds, clipRects = [] } = expect.unreachable()] = host?.textBoxes ?? [];
  const { xPt, yPt, widthPt } = flowBounds;
  expect(clipRects).toMatchObject([{ xPt: xPt - 1, yPt: yPt - 1, widthPt: widthPt + 2 }]);
});

test.each([
  ["horz", 0, 50],
  ["mongolianVert", 10, 50],
])("a box with %s text cuts off what runs over at its end", (vert, startPt, heightPt) => {
  const content = inText(60, 60, { text: lines(9), vert }).replaceAll('Ins="0"', 'Ins="127000"');
  const [host] = paragraphsOf(paragraph(content));
  const [{ flowBounds, clipRects = [] } = expect.unreachable()] = host?.textBoxes ?? [];
  expect(clipRects).toMatchObject([{ yPt: flowBounds.yPt + startPt, heightPt }]);
});

test("word art that runs downwards may leave its shape", () => {
  const content = inText(60, 60, { text: lines(9), vert: "wordArtVert" });
  const [host] = paragraphsOf(paragraph(content));
  expect(host?.textBoxes).toMatchObject([{}]);
  expect(host?.textBoxes[0]).not.toHaveProperty("clipRects");
});

test.each([
  ["a full stop that hangs out of its box", "aaa bbb.", "", 40],
  ["a full stop that hangs out of its box to the left", "aaa bbb.", "<w:bidi/>", 40],
  ["a line that its box never breaks", "aaa bbb ccc", "", 55],
])("%s isn't cut off", (_name, words, properties, widthPt) => {
  const text = paragraph(run(words, properties && "<w:rtl/>"), properties);
  const wrap = words.endsWith(".") ? "square" : "none";
  const box = inText(35, 60, { text }).replace("<wps:bodyPr ", `$&wrap="${wrap}" `);
  const [host] = paragraphsOf(paragraph(box));
  const [{ story, clipRects = [] } = expect.unreachable()] = host?.textBoxes ?? [];
  const [node] = story.blocks;
  const [line] = node?.kind === "paragraph" ? node.lines : [];
  expect(line?.bounds.widthPt).toBe(widthPt);
  expect(clipRects).toMatchObject([{ xPt: line?.bounds.xPt, widthPt }]);
});

test.each([
  ["an object in the text", paragraph(inText(100, 50, { text: lines(1) }))],
  ["text beside its margin", paragraph(run("aaa bbb"), '<w:ind w:left="-400" w:right="-400"/>')],
])("%s is cut at the edge of its box", (_name, text) => {
  const [host] = paragraphsOf(paragraph(inText(35, 60, { text })));
  const [{ flowBounds, clipRects } = expect.unreachable()] = host?.textBoxes ?? [];
  expect(clipRects).toEqual([flowBounds]);
});

test("text in a round shape begins inside its outline", () => {
  const text = lines(1);
  const [host] = paragraphsOf(paragraph(inText(100, 100, { text, shape: "ellipse" })));
  const { xPt = 0 } = host?.drawings[0]?.flowBounds ?? {};
  const start = host?.textBoxes[0]?.story.blocks[0]?.flowBounds.xPt ?? 0;
  expect(start - xPt).toBeCloseTo(50 - 50 * Math.SQRT1_2, 0);
});

const line = '<a:ln w="127000"><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln>';
const drawnText = '<a:txBody><a:bodyPr lIns="0"/><a:p><a:r><a:t>a</a:t></a:r></a:p></a:txBody>';

test.each([
  ["a text box begins inside its outline", "$&", 5],
  ["a diagram begins where it was drawn", drawnText, 0],
])("text of %s", (_name, text, startPt) => {
  const shape = inText(100, 50, { text: lines(1) })
    .replace("</wps:spPr>", `${line}$&`)
    .replace(/<wps:txbx>.*<\/wps:txbx>/, text);
  const [host] = paragraphsOf(paragraph(shape));
  const [{ flowBounds, story } = expect.unreachable()] = host?.textBoxes ?? [];
  expect(story.blocks[0]!.flowBounds.xPt - flowBounds.xPt).toBe(startPt);
});

test.each([
  ["eaVert", [90, 79, 69]],
  ["mongolianVert", [0, 10, 21]],
  ["wordArtVert", [0, 10, 21]],
])("the lines of %s text stand beside each other", (vert, expected) => {
  const text = paragraph(run("word ".repeat(10)));
  const [host] = paragraphsOf(paragraph(inText(100, 100, { text, vert })));
  const { xPt = 0 } = host?.drawings[0]?.flowBounds ?? {};
  const lefts = host?.textBoxes.flatMap(({ story, transform }) =>
    story.blocks.flatMap((block) =>
      block.kind === "paragraph"
        ? block.lines.map(({ bounds }) => transformedBounds(bounds, transform).xPt - xPt)
        : [],
    ),
  );
  expect(lefts?.map(Math.round)).toEqual(expected);
});

test.each(["eaVert", "mongolianVert", "wordArtVert"])(
  "a picture that floats in %s text stands where it was put",
  (vert) => {
    const text = paragraph(run("word ".repeat(30)) + anchoredPicture("<wp:wrapNone/>"));
    const [page] = pagesOf(paragraph(inText(150, 100, { text, vert })) + section, pictureFiles);
    const corners: number[][] = [];
    walkPage(page!, {
      drawing({ flowBounds }, { pointToPage }) {
        const { xPt, yPt } = transformedBounds(flowBounds!, pointToPage);
        corners.push([Math.round(xPt), Math.round(yPt)]);
      },
    });
    expect(corners).toEqual([
      [20, 20],
      [20, 20],
    ]);
  },
);

test.each([180, 90, 30])("a number stays upright in an older circle turned by %i", (degrees) => {
  const style = `position:absolute;width:40pt;height:40pt;rotation:${degrees};flip:x`;
  const box = `<v:textbox><w:txbxContent>${paragraph(run("6"))}</w:txbxContent></v:textbox>`;
  const circle = `<w:r><w:pict><v:oval style="${style}">${box}</v:oval></w:pict></w:r>`;
  const [host] = paragraphsOf(paragraph(circle));
  expect(host?.textBoxes[0]?.transform).toMatchObject({ a: 1, d: 1 });
});

test("text that stays upright keeps within a shape that lies on its side", () => {
  const lying = inText(100, 40, { text: paragraph(run("a b")) })
    .replace("<a:xfrm>", '<a:xfrm rot="5400000">')
    .replace("<wps:bodyPr", '<wps:bodyPr upright="1"');
  const [host] = paragraphsOf(paragraph(lying));
  const { flowBounds, story } = host!.textBoxes[0]!;
  const [text] = story.blocks;
  expect(text?.flowBounds).toMatchObject({
    xPt: flowBounds.xPt + 30,
    yPt: flowBounds.yPt - 30,
    widthPt: 40,
  });
});

test("text goes on from one box in the next", () => {
  const linked = (id: number, content: string) =>
    `<w:r><w:pict><v:rect id="b${id}" style="position:absolute;width:114.4pt;height:40pt">
    <v:textbox style="mso-next-textbox:#b${id + 1}"><w:txbxContent>${content}</w:txbxContent></v:textbox></v:rect></w:pict></w:r>`;
  const words = Array.from({ length: 90 }, (_, at) => `${at} `).join("");
  const [host] = paragraphsOf(
    paragraph(linked(0, paragraph(run(words))) + linked(1, "") + linked(2, "")),
  );
  const shown = host?.textBoxes.map(({ story }) => story.blocks.map(blockText).join(""));
  expect(shown?.map((text) => text.length > 30)).toEqual([true, true, true]);
  // The last one cuts what it has no room for, be it a part of a line.
  expect(shown?.join("").replaceAll("_", "").trim()).toBe(words.trim());
});

test("a picture in the text is painted on the page of its line alone", () => {
  const shape = inText(20, 10, { text: lines(1) });
  const pages = pagesOf(paragraph(run("word ".repeat(1500)) + shape) + section, pictureFiles);
  const counts = pages.map(({ roots: [root] }) =>
    root?.node.kind === "paragraph" ? root.node.drawings.length : 0,
  );
  expect(counts).toEqual([...pages.slice(1).map(() => 0), 1]);
});

test("text keeps out of a turned picture as it is seen", () => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>').replace(
    "<a:xfrm>",
    '<a:xfrm rot="2700000">',
  );
  const [host] = paragraphsOf(paragraph(picture + run("word ".repeat(40))));
  const diagonalPt = 72 * Math.SQRT2;
  expect(host?.exclusions[0]?.bounds.widthPt).toBeCloseTo(diagonalPt, 3);
});

test("text keeps out of a turned group as it is seen", () => {
  const group = `<w:r><w:pict><v:group coordsize="100,50" style="position:absolute;width:100pt;height:50pt;rotation:90;mso-wrap-distance-left:0;mso-wrap-distance-right:0">
    <v:rect style="left:0;top:0;width:100;height:50"/><w10:wrap type="square"/></v:group></w:pict></w:r>`;
  const [host] = paragraphsOf(paragraph(group + run("word ".repeat(40))));
  expect(host?.exclusions[0]?.bounds).toMatchObject({ xPt: 45, widthPt: 50, heightPt: 100 });
});

test("a deleted picture is hidden with the other changes", () => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>');
  const deleted = `<w:del w:id="1" w:author="A">${picture}</w:del>`;
  const [host] = paragraphsOf(paragraph(deleted + run("word")));
  expect([host?.drawings, host?.exclusions]).toEqual([[], []]);
});

// Each level used to ask for the next one sixteen times, and never came to an end.
test("boxes inside each other are laid out, however deep", () => {
  const inside = (depth: number): string => {
    if (depth === 0) return paragraph(run("deep"));
    const place = ["character", "paragraph", inPlace];
    const content = anchored(110 + 10 * depth, 60, { text: inside(depth - 1) }, place);
    return paragraph(content + run("word ".repeat(6)));
  };
  const depthOf = (node: ParagraphNode | undefined): number => {
    const inner = node?.textBoxes[0]?.story.blocks[0];
    return inner?.kind === "paragraph" ? 1 + depthOf(inner) : 0;
  };
  expect(depthOf(paragraphsOf(inside(10))[0])).toBe(10);
});

test("text makes room for a thousand objects of its page, and all are shown", () => {
  const place = ["character", "line", inPlace];
  const object = anchored(10, 10, { text: "" }, place);
  const hosts = paragraphsOf(
    paragraph(object.repeat(1001) + run("word")) + paragraph(object + run("word")),
  );
  expect(hosts.map(({ drawings }) => drawings.length)).toEqual([1001, 1]);
  expect(hosts.map(({ anchorCollisions }) => anchorCollisions.length)).toEqual([1000, 0]);
  expect(hosts[0]?.exclusions).toHaveLength(1000);
});

const places: readonly (readonly [string, (content: string) => string])[] = [
  ["a page", (content) => content],
  [
    "a cell",
    (content) =>
      `<w:tbl><w:tblGrid><w:gridCol w:w="5200"/></w:tblGrid><w:tr><w:tc>${content}</w:tc></w:tr></w:tbl>`,
  ],
];

test.each(places)(
  "an object that would push its own line out of %s goes on with it",
  (_name, documentOf) => {
    const above = `<wp:posOffset>${emu(-60)}</wp:posOffset>`;
    const object = anchored(72, 72, { text: "" }, ["column", "paragraph", above]);
    const body = paragraph(run("word ".repeat(80))) + paragraph(run("word ".repeat(70)) + object);
    const counts = pagesOf(documentOf(body) + section, pictureFiles).map((page) => {
      let count = 0;
      walkPage(page, { drawing: () => count++ });
      return count;
    });
    expect(counts).toEqual([0, 1]);
  },
);

test.each(places)(
  "wherever the text of %s is cut, a wide object in it is shown once",
  (_name, documentOf) => {
    const object = anchored(216, 72, { text: "" }, ["column", "paragraph", inPlace]);
    const text = paragraph(run("word ".repeat(9)) + object + run("word ".repeat(60)));
    const low = section.replace('w:h="4000"', 'w:h="1800"');
    const shownBelow = (above: number, size: string) => {
      let shown = 0;
      for (const page of pagesOf(documentOf(lines(above) + text) + size, pictureFiles))
        walkPage(page, { drawing: () => shown++ });
      return shown;
    };
    expect([10, 11, 12, 13, 14].map((above) => shownBelow(above, section))).toEqual([
      1, 1, 1, 1, 1,
    ]);
    expect(shownBelow(0, low)).toBe(1);
  },
);

const group = (widthPt: number, heightPt: number) => {
  const extent = `<a:ext cx="${emu(widthPt)}" cy="${emu(heightPt)}"/>`;
  const member = `<wps:wsp><wps:spPr><a:xfrm><a:off x="0" y="0"/>${extent}</a:xfrm><a:prstGeom prst="rect"/></wps:spPr></wps:wsp>`;
  return `<w:r><w:drawing><wp:inline>${size(widthPt, heightPt)}<wp:docPr id="3" name="g"/><a:graphic><a:graphicData uri="http://schemas.microsoft.com/office/word/2010/wordprocessingGroup"><wpg:wgp>
  <wpg:grpSpPr><a:xfrm><a:off x="0" y="0"/>${extent}<a:chOff x="0" y="0"/><a:chExt cx="${emu(widthPt)}" cy="${emu(heightPt)}"/></a:xfrm></wpg:grpSpPr>
  ${member.repeat(2)}</wpg:wgp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
};

test.each([
  ["on their lines", group(150, 20) + run("a ") + group(200, 20), ""],
  ["also if one is wider than its line", run("a ") + group(300, 20), ""],
  ["on the baseline of larger things", group(50, 20) + group(50, 60), ""],
  [
    "from right to left",
    run("שלום ", "<w:rtl/>") + group(50, 20) + run("א", "<w:rtl/>"),
    "<w:bidi/>",
  ],
])("groups in the text stand in the room that it leaves them: %s", (_name, content, properties) => {
  const [host] = paragraphsOf(paragraph(content, properties));
  const placesOf = (isRoom: boolean) =>
    host!.drawings
      .filter(({ anchorLayer }) => !anchorLayer === isRoom)
      .map(({ flowBounds }) => flowBounds);
  expect(placesOf(true).length).toBeGreaterThan(0);
  expect(placesOf(false)).toEqual(placesOf(true));
});

test("a group that has moved on to the next line makes the one before it no higher", () => {
  const large = group(200, 20).replace("<w:r>", '<w:r><w:rPr><w:sz w:val="96"/></w:rPr>');
  const [host] = paragraphsOf(paragraph(run("a ".repeat(20)) + large));
  expect(host?.lines.map(({ bounds }) => bounds.heightPt > 20)).toEqual([false, true]);
});

test.each([
  ["keeps its height where its font for East Asian text is a Latin one", "Times New Roman", 12],
  ["is as high as East Asian text in a font for that", "MS Mincho", 16],
])("a line with an anchored object %s", (_name, eastAsia, heightPt) => {
  const fonts = `<w:rFonts w:ascii="Arial" w:hAnsi="Arial" w:eastAsia="${eastAsia}"/>`;
  const place = ["column", "paragraph", inPlace];
  const object = anchored(10, 5, { text: "" }, place).replace(
    "<w:r>",
    `<w:r><w:rPr>${fonts}</w:rPr>`,
  );
  const plain = createLayoutServices({});
  // What stands in for a missing letter has its own height.
  const lineHeightRatio = ({ text }: { readonly text: string }) => (text === "あ" ? 1.6 : 1.2);
  const services = { ...plain, text: { ...plain.text, lineHeightRatio } };
  const document = readDocument(paragraph(object + run("a", fonts)) + section);
  const [page] = layoutPages(openDocument(document, {}, services));
  const { node } = page!.roots[0]!;
  expect(node.kind === "paragraph" && node.lines[0]!.bounds.heightPt).toBeCloseTo(heightPt);
});
