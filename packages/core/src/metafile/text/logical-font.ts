// What a metafile's text asks for, by a face name that this machine may not have.

export interface LogicalFont {
  readonly kind: "font";
  /** Logical units: negative for the letters alone, positive for the whole line. */
  readonly height: number;
  /** The width of an average character, or 0 for the face's own. */
  readonly width: number;
  /** Tenths of a degree, counter-clockwise. */
  readonly escapement: number;
  readonly weight: number;
  readonly italic: boolean;
  readonly underline: boolean;
  readonly strikeout: boolean;
  readonly charset: number;
  readonly pitchAndFamily: number;
  readonly face: string;
}
