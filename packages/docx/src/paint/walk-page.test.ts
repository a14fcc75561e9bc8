/*
 * Lays out small documents from markup and records what `walkPage` tells a visitor, in the order
 * of the calls. A visitor here has just the callbacks that its test needs, since the walk skips
 * those that are absent. Two tests look at the order of painting, and one of them sets it against
 * the order of reading from `collectPageRuns`. The others look at the frame that comes with the
 * text: its colours and its clips.
 */
import { paragraph, part, run } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "./page-runs.ts";
import { colorOf } from "./paint-text.ts";
import { walkPage } from "./walk-page.ts";

test("a picture behind the footer lies below all text, and the footer is still read last", () => {
  // Sets `behindDoc`, which puts the picture below the text.
  const picture = anchoredPicture("<wp:wrapNone/>", "page").replace('Doc="0', 'Doc="1');
  const section = `<w:sectPr><w:headerReference w:type="default" r:id="h"/>
    <w:footerReference w:type="default" r:id="f"/></w:sectPr>`;
  const [page] = pagesOf(paragraph(run("body")) + section, {
    links: ["h header header.xml", "f footer footer.xml"],
    files: {
      ...pictureFiles.files,
      "word/header.xml": part("w:hdr", paragraph(run("header"))),
      "word/footer.xml": part("w:ftr", paragraph(run("footer") + picture)),
      "word/_rels/footer.xml.rels": relationships("image image image.png"),
    },
  });
  const painted: string[] = [];
  walkPage(page!, {
    drawing: () => painted.push("picture"),
    placements: (_placements, { paragraph: { source } }) => painted.push(source.story),
  });
  // Header and footer are walked as one group, so the footer's picture comes before the header's
  // text as well.
  expect(painted).toEqual(["picture", "header", "footer", "body"]);
  expect(collectPageRuns(page!).map(({ text }) => text)).toEqual(["header", "body", "footer"]);
});

test("the line between columns runs below what stands over them, and above what lies behind", () => {
  const picture = anchoredPicture("<wp:wrapNone/>");
  // The same picture twice in one paragraph, once before the text and once behind it.
  const behind = picture.replace('Doc="0', 'Doc="1');
  const columns = '<w:sectPr><w:cols w:num="2" w:sep="1"/></w:sectPr>';
  const [page] = pagesOf(paragraph(run("text") + picture + behind) + columns, pictureFiles);
  const painted: string[] = [];
  walkPage(page!, {
    drawing: () => painted.push("picture"),
    borders: () => painted.push("line"),
    placements: () => painted.push("text"),
  });
  expect(painted).toEqual(["picture", "line", "text", "picture"]);
});

test("letters without a colour can be read on whatever is behind them", () => {
  // `letters` is the colour in the style of the shape, not in the run; left empty, the style names
  // none.
  const box = (name: string, fill: string, letters = "") => `<w:r><w:drawing><wp:inline>
    <wp:extent cx="914400" cy="914400"/><a:graphic><a:graphicData><wps:wsp><wps:spPr>
    <a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="${fill}"/></a:solidFill></wps:spPr>
    <wps:style><a:fontRef idx="minor">${letters && `<a:srgbClr val="${letters}"/>`}</a:fontRef></wps:style>
    <wps:txbx><w:txbxContent>${paragraph(run(name))}</w:txbxContent></wps:txbx>
    <wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
  const boxes = [
    box("a", "FFFFFF"),
    box("b", "101010"),
    box("c", "4472C4", "FEFEFE"),
    box("d", "FFFFFF", "FEFEFE"),
  ];
  const shading = '<w:shd w:val="clear" w:fill="101010"/>';
  // What is behind a box without a fill may be dark.
  const clear = paragraph(box("e", "", "FEFEFE"));
  const [page] = pagesOf(paragraph(run("around") + boxes.join(""), shading) + clear);
  const colors = new Map<string, string>();
  walkPage(page!, {
    placements(placements, _line, frame) {
      for (const item of placements)
        if (item.kind === "text") colors.set(item.text, colorOf(item.color, frame));
    },
  });
  // The near white of the style is kept on blue in `c`, but gives way to black on white in `d`.
  // For `e` no ground is known, so the colour of the style stands.
  expect(Object.fromEntries(colors)).toEqual({
    around: "#FFFFFF",
    a: "#000000",
    b: "#FFFFFF",
    c: "#FEFEFE",
    d: "#000000",
    e: "#FEFEFE",
  });
});

test("only pictures in older markup are seen beyond a row that is lower", () => {
  const size = "width:40pt;height:40pt";
  const older = `<w:r><w:pict><v:shape style="${size}"><v:imagedata r:id="image"/></v:shape></w:pict></w:r>`;
  // 200 twentieths of a point are 10 points, and an exact row does not grow, so the older picture
  // of 40 points is higher than its row.
  const row = '<w:trPr><w:trHeight w:val="200" w:hRule="exact"/></w:trPr>';
  const content = paragraph(run("before ") + older + pictureInText(1) + run(" behind"));
  const table = `<w:tbl><w:tr>${row}<w:tc>${content}</w:tc></w:tr></w:tbl>`;
  const [page] = pagesOf(table + paragraph(""), pictureFiles);
  const clipped: (readonly [kind: string, clips: number])[] = [];
  walkPage(page!, {
    placements: (placements, _line, { clips }) =>
      clipped.push(...placements.map(({ kind }) => [kind, clips.length] as const)),
  });
  // The older picture comes first in the paragraph and has lost the clip of the cell; the newer
  // one keeps it.
  expect(clipped.filter(([kind]) => kind === "resource")).toEqual([
    ["resource", 0],
    ["resource", 1],
  ]);
  // Text on the same line stays clipped, before the pictures as well as after them.
  expect(clipped.filter(([kind, clips]) => kind === "text" && clips !== 1)).toEqual([]);
});
