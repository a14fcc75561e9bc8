// Fields of older forms that keep their value beside the text: boxes to tick and lists to
// choose from. A text field has its value as its result, like any other field.

import { attribute, child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import { isOn, wholeAttribute } from "../word-values.ts";

export const boxSign = (isTicked: boolean): string => (isTicked ? "☒" : "☐");

/** Reads a `w:ffData`. A field that shows its result has no value here. */
export function readFormValue(data: XmlElement | undefined): string | undefined {
  const box = child(data, "w:checkBox");
  if (box) return boxSign(isOn(child(box, "w:checked") ?? child(box, "w:default")) ?? false);
  const list = child(data, "w:ddList");
  if (!list) return undefined;
  const chosen = child(list, "w:result") ?? child(list, "w:default");
  const entry = childrenOf(list, "w:listEntry")[wholeAttribute(chosen, "w:val") ?? 0];
  return attribute(entry, "w:val");
}
