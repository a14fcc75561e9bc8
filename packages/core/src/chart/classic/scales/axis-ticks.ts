// Lists the values of an axis's ticks. However odd its bounds and units are, the list
// is finite and grows strictly.

const MOST_TICKS = 512;

/** May be more than are ever drawn; 0 when there is none. */
function tickCount(start: number, end: number, step: number): number {
  const count = Math.floor((end - start) / step + 1e-9) + 1;
  return step > 0 && count > 0 ? count : 0;
}

/**
 * Too many ticks are left out whole ("skip") or cut off. With the major unit given, the
 * ticks are minor ones, and those that fall on a major tick are left out.
 */
export function axisTicks(
  start: number,
  end: number,
  step: number,
  overflow: "skip" | "clamp" = "clamp",
  majorUnit?: number,
): number[] {
  const count = tickCount(start, end, step);
  if (count > MOST_TICKS && overflow === "skip") return [];
  const span = Number.isFinite(end - start)
    ? Math.abs(end - start)
    : Math.max(Math.abs(start), Math.abs(end));
  const tolerance = 1e-9 * Math.max(Math.abs(step), span);
  const ticks: number[] = [];
  let previous = Number.NEGATIVE_INFINITY;
  for (let index = 0; index < Math.min(count, MOST_TICKS); index++) {
    let tick = start + index * step;
    // A step that is lost beside the start shows up when the start is counted in steps.
    if (!Number.isFinite(tick) || tick <= previous) tick = (start / step + index) * step;
    if (!Number.isFinite(tick) || tick > end + tolerance || tick <= previous) break;
    previous = tick;
    if (majorUnit === undefined) ticks.push(tick);
    else if (tick >= end - tolerance) break;
    else if (!isOnMajorTick(tick, start, majorUnit)) ticks.push(tick);
  }
  return ticks;
}

function isOnMajorTick(tick: number, start: number, majorUnit: number): boolean {
  const distance = Number.isFinite(tick - start)
    ? (tick - start) / majorUnit
    : tick / majorUnit - start / majorUnit;
  return Math.abs(distance - Math.round(distance)) <= 1e-8;
}
