// Controls of forms and embedded objects. Files store them in older vector markup, beside the
// sheet's drawing, where at most a hidden shape keeps their place among the others.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { entryOf } from "@orvane/core/entry-of";
import type { SheetObject } from "@orvane/core/models/workbook";
import type { CellReader } from "../chart/cell-points.ts";
import { frameMarkup } from "../drawing/frames.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { isDamage } from "../source/coded-failure.ts";
import { amountOf, emuLengthOf, readStyleText } from "../vml/style-text.ts";
import { isTrue, vmlColor } from "../vml/vml-look.ts";
import { element, solidFill } from "../xml/build-element.ts";
import {
  attribute,
  child,
  childrenOf,
  descendant,
  parseXml,
  type XmlElement,
  xmlLimits,
} from "../xml/xml-element.ts";
import { readCellComments } from "./cell-comments.ts";
import { type Choice, type ControlKind, controlMarkup, groupOf } from "./form-controls.ts";
import { openDrawing, readObject, twoCellAnchor } from "./sheet-drawings.ts";
import type { WorkbookFile } from "./workbook-file.ts";
import type { SheetObjects } from "./worksheet-units.ts";

/**
 * Rewrites the shapes of a sheet's older vector drawing as markup of the newer kind, so that the
 * reader of ordinary drawings can turn them into sheet objects. The sheet's markup leads to the
 * part, each shape in it gets an anchor, and inside the anchor stands a group, a picture, a
 * control or an open remark. Groups go back through the same choice for their members. Cell texts
 * and remarks are looked up only when a shape asks for them. Damage in the part costs the sheet
 * these objects and is told in the failures, while other errors are passed on.
 */
export interface OlderObjects extends Pick<SheetObjects, "partFailures"> {
  /** The objects by their identifiers. */
  readonly objects: ReadonlyMap<string, SheetObject>;
}

/**
 * One value is shared by the early returns, so its map must stay empty; the read-only type guards
 * that.
 */
const nothing: OlderObjects = { objects: new Map() };

/** Most of these parts hold nothing but closed remarks, and there may be thousands. */
const hasObject = /ObjectType=["'](?!Note["'])|<(?:\w+:)?Visible\b/;

/** `root` is the sheet's own markup. */
export function readOlderObjects(
  workbook: WorkbookFile,
  sheetPart: string,
  root: XmlElement,
  cells: CellReader,
): OlderObjects {
  const { file } = workbook;
  const link = attribute(child(root, "x:legacyDrawing"), "r:id");
  const part = file.relationshipsOf(sheetPart).partOf(link);
  if (part === undefined) return nothing;
  try {
    const markup = new TextDecoder().decode(file.read(part));
    // This test on plain text spares the parsing. ObjectType="Note" alone doesn't match, but
    // ObjectType="Drop" does, and so does a remark with a Visible element.
    if (!hasObject.test(markup)) return nothing;
    // The program that invented this markup leaves line breaks open.
    const closed = new TextEncoder().encode(markup.replace(/<br\s*>/gi, "<br/>"));
    // The scope belongs to the older part, not to the sheet, because pictureMarkup hands on
    // relationship identifiers that are written in this part.
    const scope = openDrawing({
      file,
      part,
      root: parseXml(closed, xmlLimits(), part),
      context: workbook.drawingContextOf(part),
      // The markup made below holds groups, pictures and shapes, but no charts.
      readChart: () => undefined,
    });
    const objects = new Map<string, SheetObject>();
    // These places come from the sheet's markup, and shapes find theirs by identifier.
    const places = exactPlaces(root);
    const texts: SheetTexts = {
      choiceOf: choiceReader(workbook, sheetPart, cells),
      remarkOf: remarkReader(workbook, sheetPart),
    };
    for (const shape of scope.views[0].root.children) {
      // The identifier has to be of the form that exactPlaces builds, since it is the key for the
      // place as well as for the finished object.
      const id = attribute(shape, "o:spid") ?? attribute(shape, "id") ?? "";
      const anchor = anchorMarkup(shape, places.get(id), texts);
      const object = anchor && readObject(anchor, scope);
      // Hidden shapes and unknown controls have no anchor and leave no entry. A later shape with
      // the same identifier replaces an earlier one.
      if (object) objects.set(id, object);
    }
    return { objects, ...(scope.failures.length > 0 && { partFailures: scope.failures }) };
  } catch (failure) {
    // Objects that were read before the damage showed are dropped too, because the result starts
    // again from the empty one.
    if (!isDamage(failure)) throw failure;
    return { ...nothing, partFailures: [{ partPath: part, message: failure.message }] };
  }
}

/**
 * Maps the ObjectType of a shape to the control that is drawn for it. Spin buttons share the look
 * of scroll bars, and a type that isn't listed gets no control at all.
 */
const controls: Readonly<Record<string, ControlKind>> = {
  Button: "button",
  Checkbox: "checkBox",
  Radio: "optionButton",
  Drop: "dropDown",
  List: "list",
  Edit: "editBox",
  EditBox: "editBox",
  GBox: "groupBox",
  Label: "label",
  Scroll: "scrollBar",
  Spin: "scrollBar",
};
/**
 * The keys are compared with the trimmed text of the Checked element. Other values, such as 0, and
 * a missing element give no state.
 */
const states: Readonly<Record<string, "on" | "mixed">> = { 1: "on", 2: "mixed" };

/** Newer files also tell the corners in lengths that are the same on every screen. */
function exactPlaces(root: XmlElement): ReadonlyMap<string, readonly XmlElement[]> {
  // Within this function the name hides the table of control kinds above.
  const controls = childrenOf(child(root, "x:controls"), "x:control");
  const embedded = childrenOf(child(root, "x:oleObjects"), "x:oleObject");
  return new Map(
    [...controls, ...embedded].flatMap((owner) => {
      // Controls and embedded objects keep their anchor in differently named properties. An owner
      // without one is left out of the map, and anchorMarkup then falls back on the shape's own
      // place.
      const properties = child(owner, "x:controlPr") ?? child(owner, "x:objectPr");
      // The corners go into an anchor of the other namespace, so x:from becomes p:from. They are
      // copies, and the sheet's tree keeps its names.
      const corners = child(properties, "x:anchor")?.children.map((corner) => ({
        ...corner,
        name: corner.name.replace("x:", "p:"),
      }));
      // A shapeId of 1025 gives "_x0000_s1025", as the shape is called in the vector markup.
      return corners ? [[`_x0000_s${attribute(owner, "shapeId")}`, corners] as const] : [];
    }),
  );
}

/** Nothing for what is hidden, as most remarks on cells are. */
function anchorMarkup(
  shape: XmlElement,
  corners: readonly XmlElement[] | undefined,
  texts: SheetTexts,
): XmlElement | undefined {
  const style = readStyleText(attribute(shape, "style"));
  const [cx, cy] = [emuLengthOf(style, "width"), emuLengthOf(style, "height")];
  // The content starts at zero because the anchor around it tells the position; only the size is
  // taken from the style.
  const content = drawingMarkup(shape, { left: 0, top: 0, width: cx, height: cy }, texts);
  if (!content) return undefined;
  // Places are tried from the most exact to the least: corners from the sheet, then the anchor in
  // the client data, then the margins of the style.
  if (corners) return element("p:twoCellAnchor", {}, [...corners, content]);
  // Eight numbers are needed, four for each corner. "1, 15, 2, 10, 3, 15, 4, 5" reaches from
  // column 1 and 15 pixels, row 2 and 10 pixels, to column 3 and 15 pixels, row 4 and 5 pixels.
  const places = descendant(shape, "xvml:ClientData", "xvml:Anchor")?.text.split(",").map(Number);
  if (places?.length !== 8 || !places.every(Number.isFinite)) {
    const place = { x: emuLengthOf(style, "margin-left"), y: emuLengthOf(style, "margin-top") };
    const extent = element("p:ext", { cx, cy });
    return element("p:absoluteAnchor", {}, [element("p:pos", place), extent, content]);
  }
  // Takes the four numbers that begin at the given index, so 0 is the first corner and 4 the
  // second. Offsets are turned from pixels into EMU.
  const corner = (at: number) => {
    const [col = 0, x = 0, row = 0, y = 0] = places.slice(at);
    return { col, colOff: x * EMU_PER_PIXEL, row, rowOff: y * EMU_PER_PIXEL };
  };
  return twoCellAnchor({ from: corner(0), to: corner(4) }, content);
}

/**
 * Visibility is tested here rather than in anchorMarkup so that it also holds for members of
 * groups, and a hidden group takes its members with it. A stored picture goes before a drawn
 * control, which is only the substitute.
 */
function drawingMarkup(
  shape: XmlElement,
  frame: ShapeFrame,
  texts: SheetTexts,
): XmlElement | undefined {
  if (readStyleText(attribute(shape, "style")).get("visibility") === "hidden") return undefined;
  if (shape.name === "v:group") return groupMarkup(shape, frame, texts);
  return pictureMarkup(shape, frame) ?? formMarkup(shape, frame, texts);
}

/** Members stand in units of the group's own, which are stretched to its size beforehand. */
function groupMarkup(group: XmlElement, frame: ShapeFrame, texts: SheetTexts): XmlElement {
  const pair = (name: string) => attribute(group, name)?.split(",").map(Number) ?? [];
  const [left = 0, top = 0] = pair("coordorigin");
  // A size that is missing, zero or unreadable counts as 1000 units, which also keeps the division
  // below from going wrong.
  const [across = 0, down = 0] = pair("coordsize");
  const [unitX, unitY] = [frame.width / (across || 1000), frame.height / (down || 1000)];
  const members = group.children.map((member) => {
    const style = readStyleText(attribute(member, "style"));
    const amount = (name: string) => amountOf(style.get(name)) || 0;
    // With an origin of 100,50, a size of 2000,1000 and a frame of 4000 by 3000 at zero, a unit is
    // 2 wide and 3 high. A member at left 600 and top 150 then stands at 1000 and 300. As the
    // frame's own corner is added, groups within groups come out right as well.
    const place = {
      left: frame.left + (amount("left") - left) * unitX,
      top: frame.top + (amount("top") - top) * unitY,
      width: amount("width") * unitX,
      height: amount("height") * unitY,
    };
    return drawingMarkup(member, place, texts);
  });
  return groupOf(frame, members);
}

/** Embedded objects, and controls that draw themselves, show how they were last seen. */
function pictureMarkup(shape: XmlElement, frame: ShapeFrame): XmlElement | undefined {
  const link = attribute(child(shape, "v:imagedata"), "o:relid");
  // Without an image the caller goes on to formMarkup.
  if (link === undefined) return undefined;
  // Gives a fill only if the shape switches it on, with the usual color where none can be read.
  const colored = (shown: string, color: string, usual: string) => {
    if (!isTrue(attribute(shape, shown))) return undefined;
    return solidFill(vmlColor(attribute(shape, color)) ?? usual);
  };
  const line = colored("stroked", "strokecolor", "000000");
  return element("p:pic", {}, [
    element("p:blipFill", {}, [element("a:blip", { "r:embed": link })]),
    element("p:spPr", {}, [
      frameMarkup(frame),
      colored("filled", "fillcolor", "FFFFFF"),
      line && element("a:ln", { w: EMU_PER_PIXEL }, [line]),
    ]),
  ]);
}

function formMarkup(
  shape: XmlElement,
  frame: ShapeFrame,
  texts: SheetTexts,
): XmlElement | undefined {
  const facts = child(shape, "xvml:ClientData");
  // Remarks are no controls and have a look of their own, so they branch off before the table is
  // asked.
  if (attribute(facts, "ObjectType") === "Note") return remarkMarkup(shape, frame, texts);
  const kind = entryOf(controls, attribute(facts, "ObjectType"));
  const state = entryOf(states, child(facts, "xvml:Checked")?.text.trim());
  const text = child(shape, "v:textbox")?.children.map(lineMarkup);
  // The kind is tested first, so no cells are read for a type that isn't drawn.
  return kind && controlMarkup({ kind, state, text, choice: texts.choiceOf(facts) }, frame);
}

/** Remarks lie on the sheet if their author left them open. */
function remarkMarkup(
  shape: XmlElement,
  frame: ShapeFrame,
  { remarkOf }: SheetTexts,
): XmlElement | undefined {
  const facts = child(shape, "xvml:ClientData");
  // The presence of the element decides, whatever its text says.
  if (!child(facts, "xvml:Visible")) return undefined;
  // A remark without text still gives one empty line, and so a box with an empty paragraph.
  const lines = remarkOf(facts).split("\n");
  const look = element("a:rPr", { sz: REMARK_SIZE }, [solidFill("000000")]);
  const insets = { lIns: REMARK_INSET, tIns: REMARK_INSET, rIns: REMARK_INSET, bIns: 0 };
  return element("p:sp", {}, [
    element("p:spPr", {}, [
      frameMarkup(frame),
      element("a:prstGeom", { prst: "rect" }),
      solidFill(vmlColor(attribute(shape, "fillcolor")) ?? "FFFFE1"),
      element("a:ln", { w: EMU_PER_PIXEL }, [solidFill("000000")]),
    ]),
    element("p:txBody", {}, [
      element("a:bodyPr", insets),
      ...lines.map((line) =>
        element("a:p", {}, [element("a:r", {}, [look, element("a:t", {}, line)])]),
      ),
    ]),
  ]);
}

/** The size of the letters, in hundredths of a point. */
const REMARK_SIZE = 900;
const REMARK_INSET = 4 * EMU_PER_PIXEL;

/** Looks up what objects show of the sheet, as far as it is stored elsewhere. */
interface SheetTexts {
  /**
   * Undefined for a control that names no range of cells.
   */
  choiceOf(facts: XmlElement | undefined): Choice | undefined;
  /**
   * Empty where no remark belongs to the cell.
   */
  remarkOf(facts: XmlElement | undefined): string;
}

function remarkReader(workbook: WorkbookFile, sheetPart: string): SheetTexts["remarkOf"] {
  // Filled at the first open remark and kept for the rest of the sheet, so comments aren't read
  // where none is shown.
  let texts: ReadonlyMap<string, string> | undefined;
  return (facts) => {
    texts ??= new Map(
      readCellComments(workbook, sheetPart).map(({ row, col, messages }) => [
        `${row} ${col}`,
        messages.map(({ author, text }) => (author ? `${author}:\n${text}` : text)).join("\n"),
      ]),
    );
    // The client data counts from zero and the comments from one: Row 4 and Column 2 look up "5
    // 3". A missing number becomes NaN, which finds nothing.
    const place = ["xvml:Row", "xvml:Column"].map((name) => Number(child(facts, name)?.text) + 1);
    return texts.get(place.join(" ")) ?? "";
  };
}

/** Lists show what stands in cells. */
function choiceReader(
  workbook: WorkbookFile,
  sheetPart: string,
  cells: CellReader,
): SheetTexts["choiceOf"] {
  return (facts) => {
    const range = child(facts, "xvml:FmlaRange")?.text.trim();
    if (!range) return undefined;
    // Only the first column is listed. A range that yields no column gives an empty list.
    const [column = []] = cells.read(workbook.fullRange(range, sheetPart));
    const chosen = Number(child(facts, "xvml:Sel")?.text) || 0;
    return { items: column.map(({ text = "" }) => text), chosen };
  };
}

/** Reads a `div` with one element around another, each of which says something of the letters. */
function lineMarkup(line: XmlElement): XmlElement {
  // Sides other than center and right give no alignment, which leaves the default.
  const side = readStyleText(attribute(line, "style")).get("text-align");
  return element("a:p", {}, [
    element("a:pPr", { algn: entryOf({ center: "ctr", right: "r" }, side) }),
    ...lettersOf(line, {}),
  ]);
}

/**
 * What outer elements have set for the letters inside them. The first four are named like
 * attributes of a:rPr, so that they can be spread into it, while typeface and color become
 * elements within it.
 */
interface Letters {
  readonly b?: boolean;
  readonly i?: boolean;
  readonly u?: string;
  readonly sz?: number;
  readonly typeface?: string | undefined;
  readonly color?: string | undefined;
}

/** A point has so many units of size. */
const SIZE_UNITS = 20;

function lettersOf(part: XmlElement, around: Letters): XmlElement[] {
  const size = Number(attribute(part, "size"));
  // What surrounds the part comes first, so its own settings win. A size of 200 is 10 points and
  // is written as 1000; a missing one is NaN, fails the comparison and leaves the outer size.
  const { typeface, color, ...look }: Letters = {
    ...around,
    ...(part.name === "b" && { b: true }),
    ...(part.name === "i" && { i: true }),
    ...(part.name === "u" && { u: "sng" }),
    ...(part.name === "font" && {
      typeface: attribute(part, "face"),
      color: vmlColor(attribute(part, "color")),
    }),
    ...(size > 0 && { sz: (size / SIZE_UNITS) * 100 }),
  };
  const text = part.text.replace(/\s+/g, " ");
  const letters = element("a:rPr", { ...look }, [
    color ? solidFill(color) : undefined,
    typeface ? element("a:latin", { typeface }) : undefined,
  ]);
  // Blank text between elements gives no run. The part's own text goes before that of its inner
  // elements, which inherit the look gathered so far.
  return [
    ...(text.trim() ? [element("a:r", {}, [letters, element("a:t", {}, text)])] : []),
    ...part.children.flatMap((inner) => lettersOf(inner, { ...look, typeface, color })),
  ];
}
