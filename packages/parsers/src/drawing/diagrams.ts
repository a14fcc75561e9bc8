// A diagram is stored as data, and as the shapes that were last drawn of it. Its data
// names the part with the shapes, among the relationships of the page that shows it.

import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { attribute, child } from "../xml/xml-element.ts";

export function findDiagramDrawing(
  file: OfficeParts,
  relationships: Relationships,
  dataId: string | undefined,
): string | undefined {
  const dataPart = relationships.partOf(dataId);
  const extensions =
    dataPart === undefined ? undefined : child(file.readXml(dataPart), "dgm:extLst");
  const drawingId = extensions?.children
    .map((extension) => attribute(child(extension, "p:dataModelExt"), "relId"))
    .find((id) => id !== undefined);
  return relationships.partOf(drawingId);
}
