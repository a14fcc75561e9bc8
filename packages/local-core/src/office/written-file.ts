/** A file that somebody asked for, and in words what of their wish it doesn't hold. */
export interface WrittenFile {
  readonly bytes: Uint8Array;
  readonly leftOut: readonly string[];
}
