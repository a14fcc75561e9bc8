// Links of text and drawings. They lead to an address, to a slide, or to a place relative to the
// current slide. Links that would run a macro or a program are not delivered.

import type { DrawingLink } from "@orvane/core/models/slide";
import type { Relationships } from "../../package/office-package.ts";
import { extensionOf } from "../../xml/extensions.ts";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";

/** Such a link leads to a file beside the deck, or into one. Its text looks like that of others. */
export const OUT_OF_REACH = "out of reach";

const safeAddress = /^(https?|mailto|tel|ftp):/i;
const slideJump =
  /^ppaction:\/\/hlinkshowjump\?jump=(next|previous|first|last)slide$|^ppaction:\/\/hlinkshowjump\?jump=endshow$/i;

const script = /^\s*(javascript|vbscript|data):/i;
const fileAction = /^(|ppaction:\/\/hlink(file|pres|sldjump)\b.*)$/i;

/** Reads an `a:hlinkClick`. */
export function readHyperlink(
  link: XmlElement,
  relationships: Relationships,
): DrawingLink | typeof OUT_OF_REACH | undefined {
  const action = attribute(link, "action") ?? "";
  const target = relationships.get(attribute(link, "r:id"));
  if (slideJump.test(action)) return { kind: "internal", ref: action };
  if (target?.kind === "slide" && target.part !== undefined) {
    return { kind: "internal", ref: target.part };
  }
  if (action === "" && target?.external !== undefined && safeAddress.test(target.external)) {
    return { kind: "external", url: target.external };
  }
  const isFile =
    fileAction.test(action) && target?.external !== undefined && !script.test(target.external);
  return isFile ? OUT_OF_REACH : undefined;
}

/** Links have a colour of their own unless they say that the text keeps its own. */
export function keepsTextFill(link: XmlElement): boolean {
  return attribute(extensionOf(link, "ahyp:hlinkClr"), "val") === "tx";
}
