// The prefix by which each namespace goes in the trees of this package, whatever
// prefix a file gives it. The strict edition of the formats has namespaces of its
// own for the same elements; both lead to the same prefix.

const openXml = "http://schemas.openxmlformats.org";
const strict = "http://purl.oclc.org/ooxml";
const microsoft = "http://schemas.microsoft.com/office";

const prefixes: ReadonlyMap<string, string> = new Map([
  [`${openXml}/drawingml/2006/main`, "a"],
  [`${strict}/drawingml/main`, "a"],
  [`${openXml}/officeDocument/2006/relationships`, "r"],
  [`${strict}/officeDocument/relationships`, "r"],
  [`${openXml}/presentationml/2006/main`, "p"],
  [`${strict}/presentationml/main`, "p"],
  [`${openXml}/wordprocessingml/2006/main`, "w"],
  [`${strict}/wordprocessingml/main`, "w"],
  [`${openXml}/spreadsheetml/2006/main`, "x"],
  [`${strict}/spreadsheetml/main`, "x"],
  [`${openXml}/drawingml/2006/chart`, "c"],
  [`${strict}/drawingml/chart`, "c"],
  [`${openXml}/drawingml/2006/diagram`, "dgm"],
  [`${strict}/drawingml/diagram`, "dgm"],
  [`${openXml}/drawingml/2006/picture`, "pic"],
  [`${strict}/drawingml/picture`, "pic"],
  [`${openXml}/drawingml/2006/lockedCanvas`, "lc"],
  [`${strict}/drawingml/lockedCanvas`, "lc"],
  [`${openXml}/drawingml/2006/wordprocessingDrawing`, "wp"],
  [`${strict}/drawingml/wordprocessingDrawing`, "wp"],
  // What lies over a sheet or a chart is stored with the elements of a slide.
  [`${openXml}/drawingml/2006/chartDrawing`, "p"],
  [`${strict}/drawingml/chartDrawing`, "p"],
  [`${openXml}/drawingml/2006/spreadsheetDrawing`, "p"],
  [`${strict}/drawingml/spreadsheetDrawing`, "p"],
  [`${openXml}/officeDocument/2006/math`, "m"],
  [`${strict}/officeDocument/math`, "m"],
  [`${openXml}/officeDocument/2006/extended-properties`, "ep"],
  [`${strict}/officeDocument/extendedProperties`, "ep"],
  [`${openXml}/officeDocument/2006/docPropsVTypes`, "vt"],
  [`${strict}/officeDocument/docPropsVTypes`, "vt"],
  [`${openXml}/officeDocument/2006/customXml`, "ds"],
  [`${strict}/officeDocument/customXml`, "ds"],
  [`${openXml}/markup-compatibility/2006`, "mc"],
  [`${openXml}/package/2006/content-types`, "ct"],
  [`${openXml}/package/2006/relationships`, "rel"],
  [`${openXml}/package/2006/metadata/core-properties`, "cp"],
  ["http://purl.org/dc/elements/1.1/", "dc"],
  ["http://purl.org/dc/terms/", "dcterms"],
  ["http://www.w3.org/XML/1998/namespace", "xml"],
  ["urn:schemas-microsoft-com:vml", "v"],
  ["urn:schemas-microsoft-com:office:office", "o"],
  ["urn:schemas-microsoft-com:office:word", "w10"],
  ["urn:schemas-microsoft-com:office:excel", "xvml"],
  ["urn:schemas-microsoft-com:office:powerpoint", "pvml"],
  // A diagram is stored as shapes with the elements of a slide.
  [`${microsoft}/drawing/2008/diagram`, "p"],
  [`${microsoft}/drawing/2010/main`, "a14"],
  [`${microsoft}/drawing/2010/slicer`, "sle"],
  [`${microsoft}/drawing/2012/timeslicer`, "tsle"],
  [`${microsoft}/drawing/2012/main`, "a15"],
  [`${microsoft}/drawing/2014/main`, "a16"],
  [`${microsoft}/drawing/2016/SVG/main`, "asvg"],
  [`${microsoft}/drawing/2016/ink`, "aink"],
  ["http://www.w3.org/2003/InkML", "inkml"],
  [`${microsoft}/drawing/2017/model3d`, "am3d"],
  [`${microsoft}/drawing/2018/hyperlinkcolor`, "ahyp"],
  [`${microsoft}/drawing/2013/main/command`, "ac"],
  [`${microsoft}/powerpoint/2013/main/command`, "pc"],
  [`${microsoft}/drawing/2007/8/2/chart`, "c14"],
  [`${microsoft}/drawing/2012/chart`, "c15"],
  [`${microsoft}/drawing/2014/chart`, "c16"],
  [`${microsoft}/drawing/2017/03/chart`, "c16r3"],
  [`${microsoft}/drawing/2012/chartStyle`, "cs"],
  [`${microsoft}/drawing/2014/chartex`, "cx"],
  [`${microsoft}/drawing/2015/9/8/chartex`, "cx1"],
  [`${microsoft}/drawing/2015/10/21/chartex`, "cx2"],
  [`${microsoft}/drawing/2016/5/9/chartex`, "cx3"],
  [`${microsoft}/drawing/2016/5/10/chartex`, "cx4"],
  [`${microsoft}/drawing/2016/5/11/chartex`, "cx5"],
  [`${microsoft}/drawing/2016/5/12/chartex`, "cx6"],
  [`${microsoft}/drawing/2016/5/13/chartex`, "cx7"],
  [`${microsoft}/drawing/2016/5/14/chartex`, "cx8"],
  [`${microsoft}/powerpoint/2010/main`, "p14"],
  [`${microsoft}/powerpoint/2012/main`, "p15"],
  [`${microsoft}/powerpoint/2018/8/main`, "p188"],
  // Texts of strict shapes; nothing else there is read.
  [`${microsoft}/word/2006/wordml`, "w"],
  [`${microsoft}/word/2010/wordml`, "w14"],
  [`${microsoft}/word/2012/wordml`, "w15"],
  [`${microsoft}/word/2010/wordprocessingShape`, "wps"],
  [`${microsoft}/word/2010/wordprocessingGroup`, "wpg"],
  [`${microsoft}/word/2010/wordprocessingCanvas`, "wpc"],
  [`${microsoft}/word/2010/wordprocessingDrawing`, "wp14"],
  [`${microsoft}/spreadsheetml/2009/9/main`, "x14"],
  [`${microsoft}/spreadsheetml/2009/9/ac`, "x14ac"],
  [`${microsoft}/spreadsheetml/2017/richdata`, "xlrd"],
  [`${microsoft}/spreadsheetml/2022/richvaluerel`, "xlrr"],
  [`${microsoft}/spreadsheetml/2022/featurepropertybag`, "xfpb"],
  [`${microsoft}/spreadsheetml/2010/11/main`, "x15"],
  [`${microsoft}/excel/2006/main`, "xm"],
  [`${microsoft}/spreadsheetml/2018/threadedcomments`, "tc"],
  [`${microsoft}/2006/encryption`, "enc"],
  [`${microsoft}/2006/keyEncryptor/password`, "encp"],
]);

/** These are known by name, but read from the fallback that files store beside them. */
const leftToFallback: ReadonlySet<string> = new Set(["v", "aink", "am3d"]);

/** The strict edition keeps shapes, groups and canvases of texts in the namespace of their places. */
const strictPlaces = `${strict}/drawingml/wordprocessingDrawing`;
const strictShapes: ReadonlyMap<string, string> = new Map([
  ...["wsp", "cNvPr", "cNvSpPr", "cNvCnPr", "spPr", "style", "txbx", "linkedTxbx", "bodyPr"].map(
    (name) => [name, "wps"] as const,
  ),
  ...["wgp", "grpSp", "grpSpPr", "cNvGrpSpPr", "graphicFrame", "cNvFrPr", "xfrm"].map(
    (name) => [name, "wpg"] as const,
  ),
  ...["wpc", "bg", "whole"].map((name) => [name, "wpc"] as const),
]);

/** A name as all parsers know it, whichever edition of the format it comes from. */
export function canonicalName(namespace: string, local: string): string {
  const prefix = namespace === strictPlaces ? strictShapes.get(local) : undefined;
  return `${prefix ?? canonicalPrefix(namespace)}:${local}`;
}

/** "?" for a namespace that no parser reads. */
function canonicalPrefix(namespace: string): string {
  return prefixes.get(namespace) ?? "?";
}

/** Whether a choice of alternate content may rely on the namespace. */
export function isUnderstood(namespace: string | undefined): boolean {
  const prefix = namespace === undefined ? undefined : prefixes.get(namespace);
  return prefix !== undefined && !leftToFallback.has(prefix);
}
