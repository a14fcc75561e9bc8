// What a look states about a table, a paragraph or letters stands in an element for each
// property. Tables say what the elements mean; those that are not in them are passed over.

import type { ColorContext } from "../../drawing/colours.ts";
import type { XmlElement } from "../../xml/xml-element.ts";

export type Statement<Look> = (element: XmlElement, context: ColorContext) => Look;

export function readStatement<Look extends object>(
  look: Look,
  element: XmlElement,
  statements: ReadonlyMap<string, Statement<Look>>,
  context: ColorContext,
): void {
  Object.assign(look, statements.get(element.name)?.(element, context));
}

/** The last one counts where a property is stated twice. */
export function readStatements<Look extends object>(
  properties: XmlElement | undefined,
  statements: ReadonlyMap<string, Statement<Look>>,
  context: ColorContext,
): Partial<Look> {
  const look: Partial<Look> = {};
  for (const element of properties?.children ?? [])
    readStatement(look, element, statements, context);
  return look;
}
