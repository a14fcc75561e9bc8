/**
 * Converts an angle from degrees to radians: 180 becomes π.
 */
export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
