// Format codes of axes and labels. Many follow the format of the data that they show.

import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

/** Reads the format code of an axis or a label; nothing when it follows the data. */
export function readFormatCode(owner: XmlElement | undefined): string | undefined {
  return ownCode(child(owner, "c:numFmt"));
}

/** The same for the newer charts, and for the lists of their data. */
export function readExtendedCode(format: XmlElement | undefined): string | undefined {
  const code = ownCode(format);
  return code && namesOfGeneral.has(code.toLowerCase()) ? "General" : code;
}

function ownCode(format: XmlElement | undefined): string | undefined {
  return booleanAttribute(format, "sourceLinked") ? undefined : attribute(format, "formatCode");
}

/** The newer charts name the usual format in the language of the program that wrote them. */
const namesOfGeneral: ReadonlySet<string> = new Set([
  "standard",
  "standaard",
  "standardowy",
  "estándar",
  "estandar",
  "geral",
  "genel",
  "yleinen",
  "normál",
  "všeobecný",
  "основной",
  "γενικός τύπος",
  "g/標準",
  "g/표준",
  "g/通用格式",
]);
