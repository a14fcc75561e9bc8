/** The ten glyphs that people can choose, on a square of 24 units. */
const paths: Readonly<Record<string, string>> = {
  circle: "M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18Z",
  square: "M6 4h12a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2Z",
  triangle: "M12 4 21.5 20h-19Z",
  diamond: "M12 2 21 12l-9 10L3 12Z",
  hexagon: "M12 2.5 20.5 7.2v9.6L12 21.5l-8.5-4.7V7.2Z",
  star: "m12 2.5 2.9 6.2 6.6.9-4.8 4.7 1.2 6.7-5.9-3.3L6.1 21l1.2-6.7L2.5 9.6l6.6-.9Z",
  heart:
    "M12 20.5 4 12.6C1.4 9.8 2.6 5 6.7 4.3 9 3.9 11 5.2 12 7c1-1.8 3-3.1 5.3-2.7 4.1.7 5.3 5.5 2.7 8.3Z",
  bolt: "M13.5 2 4.5 13.5H11L10 22l9.5-12H13Z",
  leaf: "M20.5 3.5C10 3 3.5 8 4.5 19.5 16 20.5 21 14 20.5 3.5Z",
  drop: "M12 2.5c4 4.8 7 8.2 7 11.7a7 7 0 0 1-14 0c0-3.5 3-6.9 7-11.7Z",
};

/**
 * A name that paths doesn't hold is drawn as a circle rather than as nothing. The glyph is hidden
 * from screen readers, so what it means must be said in text nearby.
 */
export function ShapeGlyph({
  name,
  size,
  color,
}: {
  readonly name: string;
  /**
   * In pixels, for both sides: at 48, one unit of a path is two pixels wide.
   */
  readonly size: number;
  readonly color: string;
}) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" aria-hidden="true">
      <path d={paths[name] ?? paths.circle} fill={color} />
    </svg>
  );
}
