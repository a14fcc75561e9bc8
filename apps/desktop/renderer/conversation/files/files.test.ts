/*
 * Checks the helpers that classify, name, measure and address files, then the collector of a
 * conversation's media, and last the tracker that reports previews. Most tests are tables of input
 * and expected answer, so an order of precedence shows only when neighbouring rows are read
 * together. The collector and the tracker are handed callbacks that push strings into an array,
 * which makes the order of reports part of what is checked.
 */
import { MEDIA_FILES_PREFIX as media } from "@orvane/protocol/origins";
import { expect, test } from "vitest";
import { watchProcessor } from "../../../../../scripts/processor-time.ts";
import {
  artifactKindOf,
  fileTypeInfo,
  isPicture,
  officeFormatOf,
} from "../../design/files/kinds.ts";
import {
  fileNameWithExtension,
  middleEllipsis,
  resolveImageSrc,
  withRetry,
} from "../../design/files/names.ts";
import { formatFileSize, formatMediaDuration } from "../../design/files/sizes.ts";
import { formatLocaleNumber } from "../../i18n/format.ts";
import { collectConversationMedia } from "./media-list.ts";
import { FilePreviewTracker, fileTypeOfName } from "./preview-telemetry.ts";

// The rows run through the sources in order of weight: the ending of the name, that of the
// address's path, that of the address's `name` parameter, and last the MIME type. So "report." at
// `abc.pdf?v=1` becomes "report.pdf", while "a.zip" sent as image/png stays a zip of kind "none".
test.each([
  ["the name", { name: "plan.pdf", url: `${media}x.png` }, "pdf", "plan.pdf"],
  ["a name that asks", { name: "Why? #2.pdf", url: `${media}x` }, "pdf", "Why? #2.pdf"],
  ["the address", { name: "report.", url: `${media}abc.pdf?v=1` }, "pdf", "report.pdf"],
  ["the name within", { name: "export", url: `${media}x?name=data.csv` }, "text", "export.csv"],
  ["nothing", { name: "photo.heic", url: `${media}x` }, "none", "photo.heic"],
  ["all of it", { name: "Dockerfile", url: `${media}x` }, "text", "Dockerfile"],
  ["the type", { name: "scan", url: "x", mimeType: "image/png" }, "image", "scan"],
  [
    "an ending before the type",
    { name: "a.zip", url: "x", mimeType: "image/png" },
    "none",
    "a.zip",
  ],
])("A file is known by %s", (_by, file, kind, name) => {
  expect(artifactKindOf(file)).toBe(kind);
  expect(fileNameWithExtension(file)).toBe(name);
});

// The address is passed empty, so name and MIME type alone decide. Icon and label are separate
// answers: a tar type without an ending still gets the archive icon, but only the general label
// "FILE".
test.each([
  ["a.heic", "", "image", "HEIC"],
  ["table.csv", "", "sheet", "CSV"],
  ["part.ply", "", "model", "PLY"],
  ["notes", "text/plain", "text", "TXT"],
  ["page", "text/html", "web", "HTML"],
  ["backup", "application/x-tar", "archive", "FILE"],
])("%s %s has the icon of a %s", (name, mimeType, iconKind, extLabel) => {
  expect(fileTypeInfo(name, "", mimeType)).toMatchObject({ iconKind, extLabel });
});

test("Drawings of shapes, and what no page can draw, are files, whatever they say", () => {
  // An ending that rules a picture out outweighs an image MIME type; only the name without an
  // ending, below, is believed by its type.
  expect(isPicture({ name: "logo.svg", url: "", mimeType: "image/*" })).toBe(false);
  expect(isPicture({ name: "IMG_0042.HEIC", url: "", mimeType: "image/heic" })).toBe(false);
  expect(isPicture({ name: "logo", url: "", mimeType: "image/jpeg" })).toBe(true);
  expect(officeFormatOf({ name: "budget", url: "/a/b.xls" })).toBe("xlsx");
});

test("Files with macros, templates and slide shows open as documents", () => {
  for (const [name, format, icon] of [
    ["budget.XLSM", "xlsx", "sheet"],
    ["letter.dotx", "docx", "doc"],
    ["opening.pps", "pptx", "slides"],
  ] as const) {
    const file = { name, url: `${media}x` };
    expect([artifactKindOf(file), officeFormatOf(file)]).toEqual(["office", format]);
    expect(fileTypeInfo(name).iconKind).toBe(icon);
  }
});

test("Long names keep both ends, and whole characters", () => {
  // The limit counts the ellipsis: 14 characters before it and 11 after it make 26.
  const short = middleEllipsis("the-quarterly-report-for-the-board1.pdf", 26);
  expect(short).toBe("the-quarterly-…-board1.pdf");
  // `Array.from` splits by code point. 21 trees and one ellipsis count as 22 here, though `length`
  // would give 43, since each tree takes two UTF-16 units.
  expect(Array.from(middleEllipsis("🌳".repeat(40), 22))).toHaveLength(22);
});

test("Pictures load in the size that fits, and again when they failed", () => {
  expect(resolveImageSrc(`${media}a.png`, 700)).toBe(`${media}a.png?w=960`);
  expect(resolveImageSrc(`${media}a.gif`, 700)).toBe(`${media}a.gif`);
  // The address already has a query, so the retry number must be joined with `&`. A blob address
  // has to stay exactly as it is, or it would no longer name its object.
  expect(withRetry(`${media}a.png?w=960`, 2)).toBe(`${media}a.png?w=960&retry=2`);
  expect(withRetry("blob:app://orvane/1", 2)).toBe("blob:app://orvane/1");
});

test("Sizes and times read as people write them", () => {
  const inSpanish = (value: number, options?: Intl.NumberFormatOptions) =>
    formatLocaleNumber("es", value, options);
  // 1,048,570 is six bytes short of 1024², and has to move up to "1,0 MB" instead of showing 1024
  // KB. A negative size has no text at all.
  expect(
    [0, 1024, 1_048_570, 1.5 * 1024 ** 2, -1].map((size) => formatFileSize(size, inSpanish)),
  ).toEqual(["0 B", "1,0 KB", "1,0 MB", "1,5 MB", null]);
  // Seconds are cut, not rounded, and minutes run on past the hour: 3661 is 61 × 60 + 1.
  expect([59.9, 3661, Number.NaN].map(formatMediaDuration)).toEqual(["0:59", "61:01", "0:00"]);
});

test("A conversation's media are its pictures and films, but not its code", () => {
  const found: string[] = [];
  const content = [
    'Look: ![Oak](/api/app/files/oak.png "An oak") and ![Ash](/api/app/files/a?name=Ash%20(2).png), ![](https://a.example/elm.jpg)',
    "```",
    "![No](/api/app/files/code.png)",
    "```",
    "![No](/api/app/files/logo.svg)",
  ].join("\n");
  const attachments = [
    { url: "/api/app/files/film", name: "Film", mime_type: "video/mp4" },
    { url: "/api/app/files/a.pdf", name: "Paper" },
  ];
  collectConversationMedia([{ content, attachments_preview: attachments }], ({ url, name, kind }) =>
    found.push(`${kind} ${name} ${url}`),
  );
  // Text comes before attachments, each in its own order. Fenced code, the SVG and the PDF are
  // absent. A picture without alt text is named by its ending alone, hence ".jpg".
  expect(found).toEqual([
    `image Oak ${media}oak.png`,
    `image Ash ${media}a?name=Ash%20(2).png`,
    "image .jpg https://a.example/elm.jpg",
    `video Film ${media}film`,
  ]);
});

// Each mark opens a Markdown image that is never finished. Repeated 100,000 times, it would take
// far too long for a parser that searches to the end again from every opening; the real picture at
// the end must still be found.
test.each(["![", "![](", "![](a ", '![](a "', "![x](a", "![]"])(
  "A message of nothing but %j is read at once",
  (mark) => {
    const workedMs = watchProcessor();
    const content = `${mark.repeat(100_000)}) ![Oak](oak.png)`;
    const found: string[] = [];
    collectConversationMedia([{ content, attachments_preview: [] }], ({ url }) => found.push(url));
    expect(found.at(-1)).toContain("oak.png");
    expect(workedMs()).toBeLessThan(10_000);
  },
);

test("A preview is counted once, by its sort alone, and not after it was left", () => {
  const events: string[] = [];
  // Only the event, kind and stage are kept, so the error codes passed below are not compared.
  // `trim` removes the space left by a missing stage.
  const record = (event: string, { kind, stage = "" }: Readonly<Record<string, unknown>>) =>
    events.push(`${event} ${kind} ${stage}`.trim());
  const file = fileTypeOfName("secret plans.tar.gz", "");
  const shown = new FilePreviewTracker(record, file);
  // Failing without a call to `open` reports the opening first, and the second failure adds
  // nothing.
  shown.failed("download", "client_error");
  shown.failed("render", "unsupported");
  // The `a.md` in the query must not count as the file's ending, so the kind is "no_extension".
  const left = new FilePreviewTracker(record, fileTypeOfName("README", "/files/abc?x=a.md"));
  left.open();
  left.close();
  left.loaded();
  expect(events).toEqual([
    "file_preview_opened archive",
    "file_preview_failed archive download",
    "file_preview_opened no_extension",
  ]);
});
