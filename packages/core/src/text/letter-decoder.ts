/** Reads letters in an encoding, which is named as in web pages. */
export function letterDecoder(encoding: string): (letters: Uint8Array) => string {
  const decoder = new TextDecoder(encoding);
  // Some releases of Node lose the quotation marks of the West, unless more bytes may follow.
  const options = { stream: decoder.encoding === "windows-1252" };
  return (letters) => decoder.decode(letters, options);
}
