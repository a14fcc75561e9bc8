// What all readers of one chart share. A chart has the theme of its page unless it brings
// one of its own; its texts look alike unless one says more, and what nobody coloured
// takes the automatic colours.

import type { TextStyle } from "@orvane/core/chart/look-model";
import { type DrawingContext, drawingContext, pictureFinder } from "../drawing/drawing-context.ts";
import { readTheme } from "../drawing/theme.ts";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";
import { type AutomaticColors, automaticColors } from "./automatic-colors.ts";
import { type CellReader, withCellPoints } from "./cell-points.ts";
import { readTextStyle, textProperties } from "./chart-text.ts";
import { withExtendedPoints } from "./extended-cell-points.ts";

export interface ChartScope {
  /** `c:chartSpace` or `cx:chartSpace`. */
  readonly root: XmlElement;
  readonly file: OfficeParts;
  readonly relationships: Relationships;
  readonly context: DrawingContext;
  /** The look of texts that say nothing themselves. */
  readonly text: TextStyle;
  readonly colors: AutomaticColors;
  readonly isInWorkbook: boolean;
  /** Says what the file leaves to the program that shows it, and remembers to have said it. */
  readonly automaticText: (text: string) => string;
  readonly automaticTexts: ReadonlySet<string>;
  /** Whether a switch among the element's children is on. */
  readonly isOn: (parent: XmlElement | undefined, name: string) => boolean;
}

const AUTOMATIC_SIZE_HPT = 1000;

export function openChart(
  file: OfficeParts,
  part: string,
  host: DrawingContext,
  cells: CellReader,
): ChartScope {
  const stored = file.readXml(part);
  const isMissingOn = !isOfFirstEdition(file);
  const isOn: ChartScope["isOn"] = (parent, name) => {
    const element = child(parent, name);
    return element ? (booleanAttribute(element, "val") ?? true) : isMissingOn;
  };
  const showsHidden = !isOn(child(stored, "c:chart"), "c:plotVisOnly");
  const root =
    stored.name === "cx:chartSpace"
      ? withExtendedPoints(stored, cells)
      : withCellPoints(stored, cells, showsHidden);
  const relationships = file.relationshipsOf(part);
  const override = relationships.firstPart("themeOverride");
  const theme = override === undefined ? host.theme : readTheme(file.readXml(override), host.theme);
  const colorMap =
    (child(root, "c:clrMapOvr") ?? child(root, "cx:clrMapOvr"))?.attributes ?? host.colorMap;
  const findPicture = pictureFinder(file, part);
  const context = drawingContext(theme, colorMap, findPicture, host.findThemePicture);
  const plain = { fontSizeHpt: AUTOMATIC_SIZE_HPT, fontFace: theme.minorFont.latin };
  const properties = textProperties(child(root, "c:txPr") ?? child(root, "cx:txPr"));
  const colors = automaticColors(file, relationships, root, context);
  const automaticTexts = new Set<string>();
  return {
    root,
    file,
    relationships,
    context,
    text: readTextStyle(properties, { ...plain, color: colors.text }, context),
    colors,
    isInWorkbook: part.startsWith("xl/"),
    automaticText: (text) => {
      automaticTexts.add(text);
      return text;
    },
    automaticTexts,
    isOn,
  };
}

/** Later editions take a switch that is left out as on; the first one did not. */
function isOfFirstEdition(file: OfficeParts): boolean {
  const part = file.relationshipsOf("").firstPart("extended-properties");
  const version = part === undefined ? undefined : child(file.readXml(part), "ep:AppVersion")?.text;
  return version?.startsWith("12.") ?? false;
}
