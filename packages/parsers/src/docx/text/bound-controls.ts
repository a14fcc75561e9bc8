// Content controls that show a value which is stored beside the text. Programs that fill in
// templates change only that value, and leave the control's saved text as it was.

import { dateInPicture } from "@orvane/core/numerals/date-picture";
import { canonicalTag, withoutSorting } from "@orvane/core/regional-format";
import { element as makeElement } from "../../xml/build-element.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  type XmlElement,
} from "../../xml/xml-element.ts";
import type { DocumentFile } from "../document-file.ts";
import { propertyValue, switchOf } from "../word-values.ts";

/** Whether these properties bind the control that they belong to. */
export function isBinding(properties: XmlElement): boolean {
  return properties.name === "w:sdtPr" && child(properties, "w:dataBinding") !== undefined;
}

/** What stands in a wrapper. A control that lags behind its stored value shows that. */
export function contentOf(wrapper: XmlElement, document: DocumentFile): readonly XmlElement[] {
  const properties = child(wrapper, "w:sdtPr");
  const content = child(wrapper, "w:sdtContent");
  const shown = properties && isBinding(properties) && readShown(properties, document);
  if (!shown || !content || lettersOf(shown) === lettersOf([content])) return wrapper.children;
  // The prompt in an empty control has a look of its own.
  const isPrompt = switchOf(properties, "w:showingPlcHdr");
  const look = child((isPrompt ? undefined : firstRun(content)) ?? properties, "w:rPr");
  const runs = [makeElement("w:r", {}, [look, ...shown])];
  const { children } = withRuns(content, runs);
  return [...children, ...runs];
}

/** The content of a run. There is none where the saved text has to do. */
function readShown(
  properties: XmlElement,
  document: DocumentFile,
): readonly XmlElement[] | undefined {
  const binding = child(properties, "w:dataBinding");
  const id = attribute(binding, "w:storeItemID") ?? "";
  const value = document.storedData.textAt(id, attribute(binding, "w:xpath") ?? "");
  // Many controls may show the same long text.
  if (value === undefined || !document.takesMerged(2 * value.length)) return undefined;
  if (value === "") return switchOf(properties, "w:showingPlcHdr") ? undefined : [];

  const box = child(properties, "w14:checkbox");
  if (box) return [boxSign(box, /^(?:1|true)$/i.test(value.trim()))];
  const text = child(properties, "w:text");
  if (text) return linesOf(value, booleanAttribute(text, "w:multiLine"));
  const date = child(properties, "w:date");
  if (date) return linesOf(dateOf(date, value));
  const list = child(properties, "w:dropDownList") ?? child(properties, "w:comboBox");
  if (!list) return undefined;
  const chosen = childrenOf(list, "w:listItem").find((one) => attribute(one, "w:value") === value);
  return linesOf(attribute(chosen, "w:displayText") ?? value);
}

function linesOf(text: string, hasLines = false): XmlElement[] {
  const lines = hasLines ? text.split(/\r\n?|\n/) : [text];
  return lines.flatMap((line, index) => [
    ...(index > 0 ? [makeElement("w:br")] : []),
    makeElement("w:t", { "xml:space": "preserve" }, line),
  ]);
}

function boxSign(box: XmlElement, isTicked: boolean): XmlElement {
  const state = child(box, isTicked ? "w14:checkedState" : "w14:uncheckedState");
  return makeElement("w:sym", {
    "w:char": attribute(state, "w14:val") ?? (isTicked ? "2612" : "2610"),
    "w:font": attribute(state, "w14:font"),
  });
}

function dateOf(settings: XmlElement, value: string): string {
  const picture = propertyValue(settings, "w:dateFormat");
  const isText = propertyValue(settings, "w:storeMappedDataAs") === "text";
  const [, day, time = "T00:00:00"] = /^(\d{4}-\d\d-\d\d)(T\d\d:\d\d:\d\d)?/.exec(value) ?? [];
  const date = new Date(`${day}${time}`);
  if (isText || picture === undefined || Number.isNaN(date.getTime())) return value;
  return dateInPicture(
    date,
    picture,
    canonicalTag(withoutSorting(propertyValue(settings, "w:lid"))),
  );
}

/** Blanks are stored in more than one way. */
function lettersOf(elements: readonly XmlElement[]): string {
  const letters = elements.map(({ name, text, attributes, children }) => {
    const sign = Number.parseInt(attributes.get("w:char") ?? "", 16);
    if (name === "w:sym") return String.fromCharCode(sign);
    return name === "w:t" ? text.replace(/\s+/g, "") : lettersOf(children);
  });
  return letters.join("");
}

function firstRun(element: XmlElement): XmlElement | undefined {
  if (element.name === "w:r") return element;
  for (const one of element.children) {
    const run = firstRun(one);
    if (run) return run;
  }
  return undefined;
}

/** Puts new runs in the place of all others, and takes them from the list. */
function withRuns(element: XmlElement, runs: XmlElement[]): XmlElement {
  const children = element.children.flatMap((one) => {
    if (one.name === "w:del") return [];
    return one.name === "w:r" ? runs.splice(0) : withRuns(one, runs);
  });
  // Nothing was written in the control so far.
  if (element.name === "w:p") children.push(...runs.splice(0));
  return { ...element, children };
}
