/** Equal bytes become one object, so that what is made of them is made once. */
export class EqualBytes {
  readonly #known = new Map<string, Uint8Array>();

  of(bytes: Uint8Array): Uint8Array {
    const key = keyDecoder.decode(bytes);
    const known = this.#known.get(key);
    if (!known) this.#known.set(key, bytes);
    return known ?? bytes;
  }
}

/** Every byte is a letter of its own there. */
const keyDecoder = new TextDecoder("windows-1252");
