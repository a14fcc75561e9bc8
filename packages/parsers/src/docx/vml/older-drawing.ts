import type { Run } from "@orvane/core/models/word-text";
import type { XmlElement } from "../../xml/xml-element.ts";
import type { DrawingPlace } from "../drawings/graphic.ts";

export function readOlderDrawing(_element: XmlElement, _place: DrawingPlace): Run[] {
  return [];
}
