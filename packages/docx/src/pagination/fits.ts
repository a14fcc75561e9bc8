/** Sums of many lengths miss their limit by a little. */
const TOLERANCE_PT = 0.01;

export function fits(extentPt: number, roomPt: number): boolean {
  return extentPt <= roomPt + TOLERANCE_PT;
}
