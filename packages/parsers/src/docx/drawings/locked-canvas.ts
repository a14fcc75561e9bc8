// A drawing that was pasted from a slide, told in the markup of groups in a text. Only its
// words stay as they are.

import { child, type XmlElement } from "../../xml/xml-element.ts";

/** What a `lc:lockedCanvas` or a group in it holds, as a `wpg:wgp`. */
export function lockedCanvasMarkup(canvas: XmlElement): XmlElement {
  const children = canvas.children.flatMap((member): XmlElement | readonly XmlElement[] => {
    switch (member.name) {
      case "a:grpSpPr":
        return { ...member, name: "wpg:grpSpPr" };
      case "a:grpSp":
        return lockedCanvasMarkup(member);
      case "a:sp":
      case "a:cxnSp":
        return renamed(member, "wps:wsp", ["spPr", "style"]);
      case "a:pic":
        return renamed(member, "pic:pic", ["spPr", "blipFill"]);
      case "a:graphicFrame":
        return renamed(member, "wpg:graphicFrame", ["xfrm"]);
      default:
        return [];
    }
  });
  return { ...canvas, name: "wpg:wgp", children };
}

function renamed(member: XmlElement, name: string, parts: readonly string[]): XmlElement {
  const [prefix] = name.split(":");
  const children = member.children.map((part) => {
    const local = part.name.replace("a:", "");
    if (parts.includes(local)) return { ...part, name: `${prefix}:${local}` };
    return (part.name === "a:txSp" && child(part, "a:txBody")) || part;
  });
  return { ...member, name, children };
}
