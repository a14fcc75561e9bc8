// Packages for tests, zipped on the fly from their parts as text.

import { strToU8, zipSync } from "fflate";

export const contentTypes = `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
  <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
  <Default Extension="xml" ContentType="application/xml"/>
</Types>`;

export function zipParts(parts: Readonly<Record<string, string | Uint8Array>>): Uint8Array {
  return zipSync(
    Object.fromEntries(
      Object.entries({ "[Content_Types].xml": contentTypes, ...parts }).map(([name, content]) => [
        name,
        typeof content === "string" ? strToU8(content) : content,
      ]),
    ),
  );
}

/** Lines of "id kind target"; a target with a scheme is external. */
export function relationships(...lines: readonly string[]): string {
  const type = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
  const list = lines.map((line) => {
    // Missing words become empty, and anything after the third is dropped, so a target cannot
    // contain spaces.
    const [id = "", kind = "", target = ""] = line.split(" ");
    // "mailto:someone" counts as external, "slides/slide1.xml" does not. The scheme must be in
    // small letters.
    const mode = /^[a-z]+:/.test(target) ? ' TargetMode="External"' : "";
    return `<Relationship Id="${id}" Type="${type}/${kind}" Target="${target}"${mode}/>`;
  });
  return `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list.join("")}</Relationships>`;
}
