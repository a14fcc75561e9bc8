import type { Table } from "@orvane/core/models/word-tables";
import type { XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";

export function readTables(
  _tables: readonly XmlElement[],
  _story: Story,
  _cascade: TextCascade,
): Table[] {
  return [];
}
