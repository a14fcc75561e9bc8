// Platforms differ in the character sets that they know. A strict decoder refuses bytes
// that its set does not define.

export function strictDecoder(label: string): TextDecoder | undefined {
  try {
    return new TextDecoder(label, { fatal: true });
  } catch {
    return undefined;
  }
}
