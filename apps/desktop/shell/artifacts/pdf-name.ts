/** The name under which a PDF is shown and saved. */
export function pdfFileName(given: string): string {
  // Only the last part of a path stays: "a/b:c" becomes "b:c", then "b_c", and leaves as
  // "b_c.pdf".
  const name = (given.split(/[/\\]/).at(-1) ?? "").replace(/[\p{Cc}?%*:|"<>]/gu, "_").trim();
  if (name === "" || name === "." || name === "..") return "document.pdf";
  return /\.pdf$/i.test(name) ? name : `${name}.pdf`;
}

export function pdfContentDisposition(name: string): string {
  // A quote or backslash would break the quoted form. For "é.pdf" this gives "_.pdf", while the
  // encoded form keeps the letter as %C3%A9.
  const plain = name.replace(/[^\x20-\x7e]|["\\]/g, "_");
  // encodeURIComponent leaves these four characters alone, but the extended form of the header
  // does not allow them bare.
  const encoded = encodeURIComponent(name).replace(
    /['()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
  return `inline; filename="${plain}"; filename*=UTF-8''${encoded}`;
}
