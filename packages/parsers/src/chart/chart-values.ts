// Chart markup puts nearly every value into the "val" attribute of an element of its own.

import { attribute, child, type XmlElement } from "../xml/xml-element.ts";

export function textValue(parent: XmlElement | undefined, name: string): string | undefined {
  return attribute(child(parent, name), "val");
}

/** Per cents may be written with their sign. */
export function numberValue(parent: XmlElement | undefined, name: string): number | undefined {
  return readNumber(textValue(parent, name)?.replace(/%$/, ""));
}

/** Nothing for what is no number, such as the errors of a worksheet. */
export function readNumber(text: string | undefined): number | undefined {
  if (text === undefined || text.trim() === "") return undefined;
  const value = Number(text);
  return Number.isFinite(value) ? value : undefined;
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
