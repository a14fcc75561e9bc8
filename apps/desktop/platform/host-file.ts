/**
 * A file that the user gave to a page. Only the host makes one: data that a page sends
 * never becomes an instance, so a page can't name a path.
 */
export class HostFile {
  readonly path: string;
  /** The bytes of a file that the page made itself. Null when its page has gone before. */
  readonly read: () => Promise<Uint8Array | null>;

  /** `path` is "" for a file that the page made itself. */
  constructor(path: string, read: HostFile["read"] = async () => null) {
    this.path = path;
    this.read = read;
  }
}
