// What every office file is: a zip of XML parts, a list of their types, and
// relations that lead from one to the next.

import { strToU8, zipSync } from "fflate";
import { writable } from "./writable.ts";

/**
 * `path` has no slash in front: officePackage uses it as the name in the zip and adds the slash
 * itself for the list of types. `xml` comes without its declaration, which is put before it there.
 */
export interface Part {
  readonly path: string;
  readonly contentType: string;
  readonly xml: string;
  readonly relations?: readonly Relation[];
}

/**
 * `id` is what the XML of the part refers to, so it has to be unique within one part's list. `id`
 * and `type` are written as they are; only `target` is escaped.
 */
export interface Relation {
  readonly id: string;
  /** Its last part, where it is one of documents. */
  readonly type: string;
  readonly target: string;
  /** It leads to a page of the web. */
  readonly isOutside?: boolean;
}

const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
export const schemas = "http://schemas.openxmlformats.org";
/**
 * Being a full address with slashes, it is written as it stands by `relations`, which puts
 * `relationNames` only before short types.
 */
const propertiesType = `${schemas}/package/2006/relationships/metadata/core-properties`;
export const relationNames = `${schemas}/officeDocument/2006/relationships`;

/** What programs and folders tell of a file without opening it. */
export function coreProperties(title: string, author: string): Part {
  // Cuts the fraction of the second: "2024-05-01T10:20:30.123Z" becomes "2024-05-01T10:20:30Z".
  // Both moments below share this value, so a new file counts as last modified when it was
  // created.
  const now = new Date().toISOString().replace(/\.\d+/, "");
  const moment = (name: string) =>
    `<dcterms:${name} xsi:type="dcterms:W3CDTF">${now}</dcterms:${name}>`;
  return {
    path: "docProps/core.xml",
    contentType: "application/vnd.openxmlformats-package.core-properties+xml",
    xml: `<cp:coreProperties xmlns:cp="${schemas}/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><dc:title>${escapeXml(title)}</dc:title><dc:creator>${escapeXml(author)}</dc:creator>${moment("created")}${moment("modified")}</cp:coreProperties>`,
  };
}

/** The first part is the one that opens. */
export function officePackage(parts: readonly Part[], properties: Part): Uint8Array {
  const types = [...parts, properties]
    .map(({ path, contentType }) => `<Override PartName="/${path}" ContentType="${contentType}"/>`)
    .join("");
  const files: Record<string, Uint8Array> = {
    "[Content_Types].xml": strToU8(
      `${head}<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${types}</Types>`,
    ),
    "_rels/.rels": relations([
      { id: "rId1", type: "officeDocument", target: parts[0]?.path ?? "" },
      { id: "rId2", type: propertiesType, target: properties.path },
    ]),
  };
  // The path is the key, so a second part with the same path would replace the first one's
  // content, while the list of types would name it twice.
  for (const part of [...parts, properties]) {
    files[part.path] = strToU8(head + part.xml);
    if (!part.relations?.length) continue;
    // Relations lie in a folder "_rels" beside their part: "word/document.xml" splits into "word/"
    // and "document.xml" and gives "word/_rels/document.xml.rels". A part at the top has no
    // folder, and its relations go to "_rels/" directly.
    const [, folder = "", name = ""] = /^(.*\/)?([^/]+)$/.exec(part.path) ?? [];
    files[`${folder}_rels/${name}.rels`] = relations(part.relations);
  }
  return zipSync(files);
}

function relations(list: readonly Relation[]): Uint8Array {
  const entries = list
    .map(
      ({ id, type, target, isOutside }) =>
        `<Relationship Id="${id}" Type="${type.includes("/") ? type : `${relationNames}/${type}`}" Target="${escapeXml(target)}"${isOutside ? ' TargetMode="External"' : ""}/>`,
    )
    .join("");
  return strToU8(
    `${head}<Relationships xmlns="${schemas}/package/2006/relationships">${entries}</Relationships>`,
  );
}

/**
 * The ampersand has to be replaced first; later, it would turn the "&lt;" just written into
 * "&amp;lt;". Apostrophes stay, so attributes that hold such text need double quotes.
 */
export const escapeXml = (text: string): string =>
  writable(text)
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
