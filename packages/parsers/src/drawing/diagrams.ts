// A diagram is stored as data, and as the shapes that were last drawn of it. Its data
// names the part with the shapes, among the relationships of the page that shows it.

import { radians } from "@orvane/core/radians";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { extensionOf } from "../xml/extensions.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { diagramBoxes } from "./diagram-boxes.ts";
import { diagramLevels } from "./diagram-levels.ts";
import type { Frame } from "./frames.ts";

export interface DiagramDrawing {
  /** Where pictures and links of the shapes are looked for. */
  readonly part: string;
  /** A `p:spTree`. */
  readonly shapes: XmlElement;
}

/** Nothing when there is nothing to show. */
export function findDiagramDrawing(
  file: OfficeParts,
  relationships: Relationships,
  dataId: string | undefined,
  size: Pick<Frame, "width" | "height">,
): DiagramDrawing | undefined {
  const dataPart = relationships.partOf(dataId);
  if (dataPart === undefined) return undefined;
  const data = file.readXml(dataPart);
  const drawingId = attribute(extensionOf(data, "p:dataModelExt"), "relId");
  const part = relationships.partOf(drawingId);
  const drawn = part === undefined ? undefined : child(file.readXml(part), "p:spTree");
  // Some programs keep an empty drawing beside the data.
  if (
    part !== undefined &&
    drawn?.children.some(({ name }) => /^p:(?:sp|pic|grpSp|cxnSp)$/.test(name))
  )
    return { part, shapes: drawn };
  const shapes = diagramLevels(data, size) ?? diagramBoxes(data, size);
  return shapes && { part: dataPart, shapes };
}

/**
 * Shapes of diagrams say where their text is seen. From the middle of the shape, this leads to
 * the middle of the text as it lies before the shape is turned.
 */
export function diagramTextOffset(shape: Frame, text: Frame): { right: number; down: number } {
  const right = text.x + text.width / 2 - shape.x - shape.width / 2;
  const down = text.y + text.height / 2 - shape.y - shape.height / 2;
  const turn = radians(-shape.rotation);
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  return { right: right * cos - down * sin, down: right * sin + down * cos };
}

/** Whether a turned text has its lines along the height of what it stands in. */
export function runsAcross({ rotation }: Frame): boolean {
  return Math.abs(Math.sin(radians(rotation))) > Math.SQRT1_2;
}
