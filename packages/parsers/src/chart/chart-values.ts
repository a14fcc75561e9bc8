// Chart markup puts nearly every value into the "val" attribute of an element of its own.

import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

export function textValue(parent: XmlElement | undefined, name: string): string | undefined {
  return attribute(child(parent, name), "val");
}

/** Reads a number, behind which a percent sign may stand. */
export function numberValue(parent: XmlElement | undefined, name: string): number | undefined {
  return readNumber(textValue(parent, name)?.replace(/%$/, ""));
}

/** Nothing for what is no number, such as the errors of a worksheet. */
export function readNumber(text: string | undefined): number | undefined {
  if (text === undefined || text.trim() === "") return undefined;
  const value = Number(text);
  return Number.isFinite(value) ? value : undefined;
}

/** Nothing for what cannot be a place in a list. */
export function asIndex(value: number | undefined): number | undefined {
  return value !== undefined && Number.isSafeInteger(value) && value >= 0 ? value : undefined;
}

/** The value if it is one of those that the record knows. */
export function choiceValue<Choice extends string>(
  parent: XmlElement | undefined,
  name: string,
  choices: readonly Choice[],
): Choice | undefined {
  const value = textValue(parent, name);
  return choices.find((choice) => choice === value);
}

/**
 * Tells whether a switch is on that counts as off when it is left out, whatever the edition
 * of the file.
 */
export function isSwitchedOn(parent: XmlElement | undefined, name: string): boolean {
  const element = child(parent, name);
  return element !== undefined && booleanAttribute(element, "val") !== false;
}
