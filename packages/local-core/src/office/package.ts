// What every office file is: a zip of XML parts, a list of their types, and
// relations that lead from one to the next.

import { strToU8, zipSync } from "fflate";

export interface Part {
  readonly path: string;
  readonly contentType: string;
  readonly xml: string;
  readonly relations?: readonly Relation[];
}

export interface Relation {
  readonly id: string;
  /** The last part of the relation's type. */
  readonly type: string;
  readonly target: string;
}

const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
export const schemas = "http://schemas.openxmlformats.org";
export const relationNames = `${schemas}/officeDocument/2006/relationships`;

/** The first part is the one that opens. */
export function officePackage(parts: readonly Part[]): Uint8Array {
  const types = parts
    .map(({ path, contentType }) => `<Override PartName="/${path}" ContentType="${contentType}"/>`)
    .join("");
  const files: Record<string, Uint8Array> = {
    "[Content_Types].xml": strToU8(
      `${head}<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${types}</Types>`,
    ),
    "_rels/.rels": relations([
      { id: "rId1", type: "officeDocument", target: parts[0]?.path ?? "" },
    ]),
  };
  for (const part of parts) {
    files[part.path] = strToU8(head + part.xml);
    if (!part.relations) continue;
    const [, folder = "", name = ""] = /^(.*\/)?([^/]+)$/.exec(part.path) ?? [];
    files[`${folder}_rels/${name}.rels`] = relations(part.relations);
  }
  return zipSync(files);
}

function relations(list: readonly Relation[]): Uint8Array {
  const entries = list
    .map(
      ({ id, type, target }) =>
        `<Relationship Id="${id}" Type="${relationNames}/${type}" Target="${target}"/>`,
    )
    .join("");
  return strToU8(
    `${head}<Relationships xmlns="${schemas}/package/2006/relationships">${entries}</Relationships>`,
  );
}

export function escapeXml(text: string): string {
  return (
    text
      .replaceAll("&", "&amp;")
      .replaceAll("<", "&lt;")
      .replaceAll(">", "&gt;")
      .replaceAll('"', "&quot;")
      // biome-ignore lint/suspicious/noControlCharactersInRegex: XML has no way to write them
      .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g, "")
  );
}
