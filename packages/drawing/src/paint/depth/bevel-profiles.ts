// How bevels rise from the edge of a shape to its face: curves that run one unit inwards
// and are as high as they get.

/** Each segment goes on from the end of the last one, over the points that bend it. */
type Segment = readonly number[];

/**
 * Each list holds x and y by turns, x being the distance inwards, and its last pair is where the
 * segment ends. Two numbers make a straight line, four a curve with one bending point, six a curve
 * with two. The start is left out, since curvePoints carries it over. In a Map a name such as
 * toString finds nothing, where a plain object would find an inherited member.
 */
const curves: ReadonlyMap<string, readonly Segment[]> = new Map(
  Object.entries<readonly Segment[]>({
    angle: [[1, 1]],
    artDeco: [
      [0, 0.184095, 0.149238, 0.333333, 0.333333, 0.333333],
      [0.333333, 0.701523, 0.63181, 1, 1, 1],
    ],
    circle: [[0, 0.55627, 0.44373, 1, 1, 1]],
    convex: [
      [0, 0.07082, 0.0297458, 0.1, 0.101416, 0.1],
      [0.501416, 0.1, 0.9, 0.7, 0.901416, 0.899999],
      [0.9, 0.97167, 0.93343, 1, 1, 1],
    ],
    coolSlant: [
      [0, 0.138122, 0, 0.2, 0.271356, 0.775535],
      [0.377654, 1, 0.519455, 1, 0.583589, 1],
    ],
    cross: [
      [0, 0.05563, 0.04437, 0.1, 0.1, 0.1],
      [0.4, 0.1],
      [0.45563, 0.1, 0.5, 0.14437, 0.5, 0.2],
      [0.5, 0.9],
      [0.5, 0.95563, 0.54437, 1, 0.6, 1],
    ],
    divot: [
      [0, 0.236604, 0.119276, 0.607024, 0.263046, 0.760235],
      [0.361098, 0.864726, 0.457934, 0.909567, 0.537806, 0.925082],
      [0.559245, 0.929246, 0.567625, 0.89793, 0.542066, 0.845567],
      [0.484073, 0.726757, 0.477103, 0.393693, 0.551651, 0.393693],
      [0.899894, 0.393693],
      [0.99148, 0.393693, 0.958466, 0.746659, 0.907348, 0.779629],
      [0.879394, 0.797658],
      [0.845545, 0.819489, 0.848775, 0.954172, 0.874334, 0.971627],
      [0.915883, 1, 1, 1],
    ],
    hardEdge: [
      [0, 0.092437, 0.042353, 0.305322],
      [0.170124, 0.947558],
      [0.177203, 0.983142, 0.2, 1, 0.268235, 0.998599],
      [0.614118, 0.998599],
      [0.647059, 0.998599, 0.656471, 0.987395, 0.663529, 0.969188],
      [0.687006, 0.908633, 0.802353, 0.822129, 1, 0.822129],
    ],
    relaxedInset: [
      [0, 0.367, 0.124605, 0.82, 0.507899, 1],
      [0.724115, 0.737, 0.790455, 0.64, 1, 0.64],
    ],
    riblet: [
      [0, 0.238519, 0.132047, 0.500741, 0.357567, 0.731852],
      [0.513167, 0.891311, 0.563798, 0.912593, 0.735905, 0.912593],
      [0.873887, 0.912593],
      [0.956973, 0.912593, 0.878338, 1, 1, 1],
    ],
    slope: [
      [0, 0.125, 0.025, 0.25],
      [0.125, 0.75],
      [0.175, 1, 0.25, 1, 0.375, 1],
      [0.5, 1],
      [0.625, 1, 0.7, 1, 0.75, 0.75],
      [0.875, 0.125],
      [0.9, 0.01, 0.98, 0.01, 1, 0.01],
    ],
    softRound: [
      [0, 0.4775, 0.0968736, 1, 0.156301, 1],
      [0.264179, 1, 0.376919, 0.33333, 1, 0.33333],
    ],
  }),
);

const STEPS = 1024;
const POINTS_PER_SEGMENT = 256;

/**
 * Filled when a profile is first asked for. Keys are names from the curves only, so it cannot
 * outgrow them.
 */
const heights = new Map<string, Float64Array>();

/** The height of a profile at a distance from the edge. */
export function profileHeight(name: string): (distance: number) => number {
  // Unknown names share the entry of circle instead of adding their own.
  const known = curves.has(name) ? name : "circle";
  const profile = heights.get(known) ?? sampleProfile(curves.get(known) ?? []);
  heights.set(known, profile);
  return (distance) => {
    // Distances beyond 1 keep the height at 1. A negative one would read before the table and give
    // NaN.
    const at = Math.min(1, distance) * STEPS;
    // At distance 1 the index stops at 1023 and the fraction is 1, which gives entry 1024 without
    // reading past the end.
    const index = Math.min(STEPS - 1, Math.floor(at));
    return profile[index]! + (profile[index + 1]! - profile[index]!) * (at - index);
  };
}

/** Its heights at `steps` even distances from the edge. Where the curve folds back, the upper counts. */
function sampleProfile(segments: readonly Segment[]): Float64Array {
  const points = curvePoints(segments);
  // The curve of hardEdge stays just below 1, so heights are divided by the highest point.
  const highest = Math.max(...points.map(([, y]) => y));
  const profile = new Float64Array(STEPS + 1);
  for (const [index, [x1, y1]] of points.entries()) {
    const [x0, y0] = points[index - 1] ?? [x1, y1];
    // An upright piece, as in cross at 0.5, would divide by zero. Step 512 still gets the upper
    // end, 0.9, from the piece that follows.
    if (x0 === x1) continue;
    const last = Math.min(STEPS, Math.floor(Math.max(x0, x1) * STEPS));
    for (let step = Math.max(0, Math.ceil(Math.min(x0, x1) * STEPS)); step <= last; step++) {
      const y = y0 + ((step / STEPS - x0) * (y1 - y0)) / (x1 - x0);
      profile[step] = Math.max(profile[step]!, y / highest);
    }
  }
  const [endX, endY] = points.at(-1)!;
  // Curves may end before 1: coolSlant stops at 0.583589, so steps 598 to 1024 take its last
  // height. One that ends at 1 sets just the last step.
  profile.fill(endY / highest, Math.ceil(endX * STEPS));
  return profile;
}

function curvePoints(segments: readonly Segment[]): (readonly [x: number, y: number])[] {
  const points: (readonly [number, number])[] = [[0, 0]];
  for (const segment of segments) {
    const [x0, y0] = points.at(-1)!;
    const [xs, ys] = [0, 1].map((axis) => segment.filter((_, index) => index % 2 === axis));
    // Starts at 1, as the point at 0 is the end of the segment before and already in the list.
    for (let index = 1; index <= POINTS_PER_SEGMENT; index++) {
      const at = index / POINTS_PER_SEGMENT;
      points.push([bezier([x0, ...xs!], at), bezier([y0, ...ys!], at)]);
    }
  }
  return points;
}

function bezier(values: readonly number[], at: number): number {
  if (values.length === 1) return values[0]!;
  // Each round blends neighbours and leaves one value fewer. For circle at 0.5 the x values 0, 0,
  // 0.44373, 1 become 0, 0.221865, 0.721865, then about 0.1109, 0.4719, and last 0.2914. The list
  // must not start out empty, or this would never end.
  return bezier(
    values.slice(1).map((to, index) => values[index]! + (to - values[index]!) * at),
    at,
  );
}
