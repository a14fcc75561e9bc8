/**
 * A file that the user gave to a page. Only the host makes one: data that a page sends
 * never becomes an instance, so a page can't name a path.
 */
export class HostFile {
  readonly path: string;

  /** `path` is "" for a file that the page made itself. */
  constructor(path: string) {
    this.path = path;
  }
}
