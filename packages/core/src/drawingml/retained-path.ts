// A path that is resolved once and painted many times: an immutable list of the 2D
// context's own path operations. Each operation costs 1 and one more for every
// argument; whoever hands in a charge may stop the work by throwing.

export type RetainedOp =
  | { readonly op: "moveTo" | "lineTo"; readonly args: readonly [x: number, y: number] }
  | {
      readonly op: "quadraticCurveTo";
      readonly args: readonly [controlX: number, controlY: number, x: number, y: number];
    }
  | {
      readonly op: "bezierCurveTo";
      readonly args: readonly [
        control1X: number,
        control1Y: number,
        control2X: number,
        control2Y: number,
        x: number,
        y: number,
      ];
    }
  | { readonly op: "closePath"; readonly args: readonly [] }
  | {
      readonly op: "rect";
      readonly args: readonly [x: number, y: number, width: number, height: number];
    }
  | {
      readonly op: "roundRect";
      /**
       * Four numbers for the rectangle come first. Then follow 0 and one radius, or 1 and a
       * pair of radii for each corner.
       */
      readonly args: readonly [
        x: number,
        y: number,
        width: number,
        height: number,
        perCorner: number,
        ...radii: number[],
      ];
    }
  | {
      readonly op: "arc";
      readonly args: readonly [
        x: number,
        y: number,
        radius: number,
        start: number,
        end: number,
        anticlockwise: number,
      ];
    }
  | {
      readonly op: "ellipse";
      readonly args: readonly [
        x: number,
        y: number,
        radiusX: number,
        radiusY: number,
        rotation: number,
        start: number,
        end: number,
        anticlockwise: number,
      ];
    };

export type RetainedPath = readonly RetainedOp[];

/**
 * Gets the price of one operation at a time. What it returns is ignored; throwing is its one way
 * to stop the work.
 */
export type Charge = (work: number) => void;

/**
 * The radii of one corner, x across and y down. In a recorded roundRect they lie flat, one number
 * after the other.
 */
export interface CornerPair {
  readonly x: number;
  readonly y: number;
}

/** The path methods of a 2D context; a context is one. */
export interface PathSink {
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  quadraticCurveTo(controlX: number, controlY: number, x: number, y: number): void;
  bezierCurveTo(
    control1X: number,
    control1Y: number,
    control2X: number,
    control2Y: number,
    x: number,
    y: number,
  ): void;
  closePath(): void;
  rect(x: number, y: number, width: number, height: number): void;
  roundRect(
    x: number,
    y: number,
    width: number,
    height: number,
    radii: number | CornerPair[],
  ): void;
  arc(
    x: number,
    y: number,
    radius: number,
    start: number,
    end: number,
    anticlockwise?: boolean,
  ): void;
  ellipse(
    x: number,
    y: number,
    radiusX: number,
    radiusY: number,
    rotation: number,
    start: number,
    end: number,
    anticlockwise?: boolean,
  ): void;
}

/**
 * For callers that set no limit.
 */
const noCharge: Charge = () => {};

/**
 * Freezing reaches one level only, so the arguments are frozen apart from the operation that holds
 * them.
 */
function freezeOp(operation: RetainedOp): RetainedOp {
  Object.freeze(operation.args);
  return Object.freeze(operation);
}

export class RetainedPathRecorder {
  /** Grows with every call of the sink. */
  readonly commands: RetainedOp[] = [];
  /**
   * Its functions rely on what the constructor encloses and not on `this`, so they can be passed
   * around on their own.
   */
  readonly sink: PathSink;

  constructor(charge: Charge = noCharge) {
    // The one way into the list. An operation is paid for first, then checked, then stored: a
    // refused one has cost its price but leaves the list as it was.
    const record = (operation: RetainedOp) => {
      charge(1 + operation.args.length);
      // NaN would slip through the radius test below, as NaN < 0 is false.
      if (!operation.args.every(Number.isFinite)) {
        throw new RangeError("Non-finite resolved DrawingML path");
      }
      if (hasNegativeRadius(operation)) {
        throw new RangeError("Negative resolved DrawingML ellipse radius");
      }
      this.commands.push(freezeOp(operation));
    };
    this.sink = {
      moveTo: (...args) => record({ op: "moveTo", args }),
      lineTo: (...args) => record({ op: "lineTo", args }),
      quadraticCurveTo: (...args) => record({ op: "quadraticCurveTo", args }),
      bezierCurveTo: (...args) => record({ op: "bezierCurveTo", args }),
      closePath: () => record({ op: "closePath", args: [] }),
      rect: (...args) => record({ op: "rect", args }),
      // The fifth number tells the two forms apart. A single radius gives 6 arguments and costs 7;
      // two corner pairs give 9 and cost 10.
      roundRect: (x, y, width, height, radii) =>
        record({
          op: "roundRect",
          args:
            typeof radii === "number"
              ? [x, y, width, height, 0, radii]
              : [x, y, width, height, 1, ...radii.flatMap((radius) => [radius.x, radius.y])],
        }),
      // The direction is stored as 0 or 1 because all arguments have to be numbers:
      // Number.isFinite(true) is false.
      arc: (x, y, radius, start, end, anticlockwise = false) =>
        record({ op: "arc", args: [x, y, radius, start, end, Number(anticlockwise)] }),
      ellipse: (x, y, radiusX, radiusY, rotation, start, end, anticlockwise = false) =>
        record({
          op: "ellipse",
          args: [x, y, radiusX, radiusY, rotation, start, end, Number(anticlockwise)],
        }),
    };
  }
}

function hasNegativeRadius({ op, args }: RetainedOp): boolean {
  // The operation is asked first, since the third argument means something else elsewhere. In rect
  // it is the width, which may be negative.
  return (op === "arc" && args[2] < 0) || (op === "ellipse" && (args[2] < 0 || args[3] < 0));
}

/**
 * Left out is roundRect, whose count varies with its radii; the check deals with it before it
 * looks here.
 */
const argumentCounts: ReadonlyMap<unknown, number> = new Map([
  ["moveTo", 2],
  ["lineTo", 2],
  ["quadraticCurveTo", 4],
  ["bezierCurveTo", 6],
  ["closePath", 0],
  ["rect", 4],
  ["arc", 6],
  ["ellipse", 8],
]);

/** Called for paths that come back from a cache or another thread. */
export function checkRetainedPathOps(
  operations: unknown,
  charge: Charge = noCharge,
): asserts operations is RetainedPath {
  // The input is unknown on purpose: nothing about its form is taken for granted, and the type is
  // asserted only once the loop has come to its end.
  if (!Array.isArray(operations)) throw new RangeError("Invalid retained geometry path");
  for (const { op, args } of operations) {
    if (!Array.isArray(args)) throw new RangeError("Invalid retained geometry arguments");
    // The same price as when recording, so a path passes on the budget it was made with. It is
    // paid before the arguments are gone through, so a charge that throws also spares that work.
    charge(1 + args.length);
    if (!args.every(Number.isFinite)) throw new RangeError("Non-finite retained geometry path");
    if (op === "roundRect") {
      // Five numbers come before the radii. With pairs the length is therefore odd and at least 7:
      // one pair makes 7, four make 13.
      const wellFormed =
        (args[4] === 0 && args.length === 6) ||
        (args[4] === 1 && args.length >= 7 && args.length % 2 === 1);
      if (!wellFormed) throw new RangeError("Invalid retained round rectangle");
      continue;
    }
    // An unknown operation has no count, and undefined equals no length, so this refuses it as
    // well as a wrong number of arguments.
    if (argumentCounts.get(op) !== args.length) {
      throw new RangeError("Invalid retained geometry operation");
    }
    if (op !== "arc" && op !== "ellipse") continue;
    // The direction comes last in both, though at index 5 in an arc and at index 7 in an ellipse.
    const anticlockwise = args.at(-1);
    const isFlag = anticlockwise === 0 || anticlockwise === 1;
    // A flag of 2 or 0.5 is refused. Replaying would otherwise quietly take it for clockwise,
    // since it compares with 1.
    if (!isFlag || args[2] < 0 || (op === "ellipse" && args[3] < 0)) {
      throw new RangeError("Invalid retained ellipse");
    }
  }
}

/** Draws the path moved by (dx, dy). */
export function replayRetainedPath(sink: PathSink, operations: RetainedPath, dx = 0, dy = 0): void {
  for (const { op, args } of operations) {
    switch (op) {
      case "moveTo":
      case "lineTo":
        // Both take a single point, so the name of the operation picks the method.
        sink[op](args[0] + dx, args[1] + dy);
        break;
      case "quadraticCurveTo":
        sink.quadraticCurveTo(args[0] + dx, args[1] + dy, args[2] + dx, args[3] + dy);
        break;
      case "bezierCurveTo":
        sink.bezierCurveTo(
          args[0] + dx,
          args[1] + dy,
          args[2] + dx,
          args[3] + dy,
          args[4] + dx,
          args[5] + dy,
        );
        break;
      case "closePath":
        sink.closePath();
        break;
      case "rect":
        // Only the corner moves; the width and height are lengths and stay as they are.
        sink.rect(args[0] + dx, args[1] + dy, args[2], args[3]);
        break;
      case "roundRect": {
        // Undoes the flat form of the recorder: 0 and 4 become the radius 4, while 1, 1, 2, 2, 1
        // become the pairs (1, 2) and (2, 1).
        const [x, y, width, height, perCorner, ...radii] = args;
        sink.roundRect(
          x + dx,
          y + dy,
          width,
          height,
          perCorner === 0 ? (radii[0] ?? 0) : cornerPairs(radii),
        );
        break;
      }
      case "arc":
        // Turns the number back into the boolean the context expects. The radius and the angles do
        // not change when the path is moved.
        sink.arc(args[0] + dx, args[1] + dy, args[2], args[3], args[4], args[5] === 1);
        break;
      case "ellipse":
        sink.ellipse(
          args[0] + dx,
          args[1] + dy,
          args[2],
          args[3],
          args[4],
          args[5],
          args[6],
          args[7] === 1,
        );
        break;
    }
  }
}

/**
 * Takes the numbers two by two, in order; an empty list gives no pairs. If the count is odd, the
 * last pair gets 0 for its y.
 */
export function cornerPairs(radii: readonly number[]): CornerPair[] {
  const pairs: CornerPair[] = [];
  for (let at = 0; at < radii.length; at += 2)
    pairs.push({ x: radii[at] ?? 0, y: radii[at + 1] ?? 0 });
  return pairs;
}
