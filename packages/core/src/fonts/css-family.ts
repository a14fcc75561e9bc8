// Font names come from documents and end up in CSS text. Only a fully escaped
// string keeps a hostile name from closing its quotes and adding declarations.

/** CSSOM's "serialize a string". */
export function cssString(text: string): string {
  let escaped = "";
  for (const character of text) {
    const code = character.charCodeAt(0);
    if (code === 0) escaped += "\ufffd";
    else if (code < 0x20 || code === 0x7f) escaped += `\\${code.toString(16)} `;
    else if (character === '"' || character === "\\") escaped += `\\${character}`;
    else escaped += character;
  }
  return `"${escaped}"`;
}

/** Each name once, in the order given. */
export function cssFamilyList(families: Iterable<string>): string {
  return Array.from(new Set(families), cssString).join(", ");
}
