// What a drawing shows: a picture, a shape, a chart, or a group of them. Members of a
// group are taken out of it, each with the frame that it ends up with.

import type { Fill } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import type {
  AnchorAcquisition,
  ChartRun,
  ImageRun,
  ShapeRun,
  UnavailableRun,
} from "@orvane/core/models/word-drawings";
import type { Revision } from "@orvane/core/models/word-text";
import { readChart } from "../../chart/late-charts.ts";
import { readEffects } from "../../drawing/effects.ts";
import { readFill } from "../../drawing/fills.ts";
import {
  type Frame,
  groupPlacement,
  type Placement,
  placedDirectly,
  readFrame,
} from "../../drawing/frames.ts";
import { fillOfMember, type GroupFill, readGroupFill } from "../../drawing/group-fill.ts";
import { emuAttribute } from "../../drawing/measures.ts";
import { attribute, child, descendant, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { RunLook } from "../styles/run-look.ts";
import { pointsOfEmu } from "./anchor.ts";
// biome-ignore lint/suspicious/noImportCycles: a drawing can be a diagram, which is made of drawings
import { readDiagram } from "./diagram.ts";
import { lockedCanvasMarkup } from "./locked-canvas.ts";
import { readPicture } from "./picture.ts";
import { readShape } from "./shape.ts";

/** Where a drawing stands in the text. */
export interface DrawingPlace {
  /**
   * The functions here use only `story`, for its part and document. `look` and `revision` travel
   * along to `readPicture` and `readShape`.
   */
  readonly story: Story;
  readonly look: RunLook;
  readonly revision: Revision | undefined;
}

type ChildFrame = NonNullable<AnchorAcquisition["group"]>["resolvedChildFrame"];

/**
 * One drawing can give several of these. A picture, shape or chart that stands alone gives exactly
 * one, without a frame.
 */
export interface Member {
  readonly run: ImageRun | ChartRun | ShapeRun | UnavailableRun;
  /** Only in groups: the member's place in the extent of the whole drawing. */
  readonly frame?: ChildFrame;
  /** What the whole drawing casts. */
  readonly groupEffects?: ShapeEffects;
}

/**
 * What goes down through nested groups: `placement` turns a member's own frame into one within the
 * whole drawing, in EMU, and `fill` is what members may take over from the groups around them.
 */
interface GroupPlace {
  readonly place: DrawingPlace;
  readonly placement: Placement;
  readonly fill?: GroupFill | undefined;
}

/** Reads a `wp:inline` or `wp:anchor`. */
export function readGraphic(drawing: XmlElement, place: DrawingPlace): Member[] {
  // An extent that is missing or cannot be read counts as 0. Everything is then computed in EMU,
  // and only `sizeOf` and `childFrame` turn it into points.
  const extent = child(drawing, "wp:extent");
  const size = { width: emuAttribute(extent, "cx") ?? 0, height: emuAttribute(extent, "cy") ?? 0 };
  const whole: Frame = { x: 0, y: 0, ...size, rotation: 0, flipH: false, flipV: false };
  const stored = descendant(drawing, "a:graphic", "a:graphicData")?.children[0];
  // The switch has no case for a locked canvas, so it must be turned into the markup of a group
  // first.
  const content = stored?.name === "lc:lockedCanvas" ? lockedCanvasMarkup(stored) : stored;
  switch (content?.name) {
    case "wpg:wgp": {
      const transform = descendant(content, "wpg:grpSpPr", "a:xfrm");
      // Without a transform the group is taken to fill the drawing, which makes both scales 1.
      const group = readFrame(transform) ?? whole;
      const properties = child(content, "wpg:grpSpPr");
      const { drawing: context } = place.story.part;
      const groupEffects = readEffects(child(properties, "a:effectLst"), context);
      // Two steps that must keep this order: `groupPlacement` takes a member from the group's
      // inner space to the group's frame, and `outer` fits that into the drawing's extent.
      const outer = fittedInto(whole, group);
      const placement = groupPlacement(transform, outer);
      const fill = readGroupFill(properties, context, outer(group));
      const members = readMembers(content, { place, placement, fill });
      // Members of a group without effects stay free of the `groupEffects` key.
      if (Object.keys(groupEffects).length === 0) return members;
      return members.map((member) => ({ ...member, groupEffects }));
    }
    case "wpc:wpc": {
      const ground = readFill(child(content, "wpc:bg"), place.story.part.drawing);
      const members = readMembers(content, { place, placement: placedDirectly });
      // A canvas without a visible ground gets no shape for it. Otherwise the ground comes first
      // in the list, ahead of the members that lie on it.
      if (!ground || ground.fillType === "none") return members;
      const shape: ShapeRun = {
        type: "shape",
        ...sizeOf(whole),
        presetGeometry: "rect",
        fill: ground,
      };
      return [{ run: shape, frame: childFrame(whole) }, ...members];
    }
    case "dgm:relIds": {
      const members = readDiagram(content, whole, place.story);
      // A diagram that gives no members leaves the switch on purpose: `readContent` below has no
      // case for it and answers with an unavailable drawing of the same size.
      if (members.length > 0) return members;
    }
  }
  return [{ run: readContent(content, whole, place) }];
}

/** Groups are laid out in a space of their own and then stretched to the drawing's size. */
function fittedInto(whole: Frame, group: Frame): Placement {
  // A group of no width or height would make the scale infinite; 1 stands in for it. For example,
  // a group 635000 wide in a drawing of 1270000 doubles x and width. Turns and flips pass through
  // unchanged.
  const scaleX = whole.width / (group.width || 1);
  const scaleY = whole.height / (group.height || 1);
  return (frame) => ({
    ...frame,
    x: (frame.x - group.x) * scaleX,
    y: (frame.y - group.y) * scaleY,
    width: frame.width * scaleX,
    height: frame.height * scaleY,
  });
}

/**
 * Walks the children in their order and flattens inner groups into the same list, so the members
 * keep the order in which they are stored.
 */
function readMembers(group: XmlElement, { place, placement, fill }: GroupPlace): Member[] {
  return group.children.flatMap((element): Member[] => {
    if (element.name === "wpg:grpSp" || element.name === "wpg:wgp") {
      const properties = child(element, "wpg:grpSpPr");
      const transform = child(properties, "a:xfrm");
      const inner = readFrame(transform);
      const { drawing } = place.story.part;
      // The inner placement wraps the outer one, so each level adds its own transform. The inner
      // group's frame is placed before its fill is read, as the fill spreads over the place where
      // the group ends up.
      return readMembers(element, {
        place,
        placement: groupPlacement(transform, placement),
        fill: readGroupFill(properties, drawing, inner && placement(inner), fill),
      });
    }
    // Children that are no members, such as the group's own properties, have no frame and are
    // passed over. So is a member whose transform cannot be read.
    const own = memberFrame(element);
    if (!own) return [];
    const frame = placement(own);
    // A graphic frame only wraps its content, for instance a chart. Shapes and pictures are the
    // content themselves.
    const content =
      element.name === "wpg:graphicFrame"
        ? descendant(element, "a:graphic", "a:graphicData")?.children[0]
        : element;
    return [
      {
        run: readContent(content, frame, place, fillOfMember(fill, frame)),
        frame: childFrame(frame),
      },
    ];
  });
}

/**
 * Each kind keeps its transform in another place. The result is still in the space of the group
 * around it, so callers have to apply the placement.
 */
function memberFrame(element: XmlElement): Frame | undefined {
  switch (element.name) {
    case "wps:wsp":
      return readFrame(descendant(element, "wps:spPr", "a:xfrm"));
    case "pic:pic":
      return readFrame(descendant(element, "pic:spPr", "a:xfrm"));
    case "wpg:graphicFrame":
      return readFrame(child(element, "wpg:xfrm"));
    default:
      return undefined;
  }
}

function sizeOf({ width, height }: Frame): { widthPt: number; heightPt: number } {
  return { widthPt: pointsOfEmu(width) ?? 0, heightPt: pointsOfEmu(height) ?? 0 };
}

/**
 * Expects a frame that is already placed in the whole drawing. Offsets are from the drawing's top
 * left corner: an x of 635000 becomes 50 points.
 */
export function childFrame(frame: Frame): ChildFrame {
  return {
    offsetXPt: pointsOfEmu(frame.x) ?? 0,
    offsetYPt: pointsOfEmu(frame.y) ?? 0,
    ...sizeOf(frame),
    rotationDeg: frame.rotation,
    flipH: frame.flipH,
    flipV: frame.flipV,
  };
}

/**
 * `frame` decides the size, not the content's own transform, so a member of a scaled group gets
 * its final size. The group's fill matters to shapes alone.
 */
function readContent(
  content: XmlElement | undefined,
  frame: Frame,
  place: DrawingPlace,
  groupFill?: Fill,
): Member["run"] {
  const size = sizeOf(frame);
  switch (content?.name) {
    case "pic:pic":
      return readPicture(content, size, place);
    case "wps:wsp":
      return readShape(content, size, place, groupFill);
    case "c:chart":
    case "cx:chart": {
      const { document, part } = place.story;
      // The id is looked up among the relationships of the part that holds the drawing, because
      // ids are only unique within one part.
      const chartPart = part.relationships.partOf(attribute(content, "r:id"));
      const chart = readChart(document.file, chartPart, part.drawing);
      // A chart that cannot be read still keeps its size, so the text around it does not move.
      return chart
        ? { type: "chart", chart, ...size }
        : { type: "unavailableDrawing", resourceKind: "chart", ...size };
    }
    default:
      // `resourceKind` is left out where the drawing has no content at all; any unknown content is
      // reported as an image.
      return { type: "unavailableDrawing", ...(content && { resourceKind: "image" }), ...size };
  }
}
