// Presets whose older form differs from the newer one of the same name: their handles move by
// shares of width and height, each for itself, where newer ones keep the shorter side in mind.

import { radians } from "@orvane/core/radians";
import type { VmlOutline } from "../vml/vml-path.ts";
import { spaceOf, USUAL_SIDE } from "./art-path.ts";
import type { ArtProperties } from "./art-properties.ts";

interface OlderOutline {
  /** Corners, by letters: `a` to `d` are adjust values, `A` to `D` as far from the other side. */
  readonly corners: string;
  /** Where text stands. */
  readonly text: string;
  readonly usual: readonly number[];
}

const leftArrow: OlderOutline = {
  corners: "W,b a,b a,0 0,M a,W a,B W,B",
  text: "s,b W,B",
  usual: [5_400, 5_400],
};
const rightArrow: OlderOutline = {
  corners: "0,b a,b a,0 W,M a,W a,B 0,B",
  text: "0,b r,B",
  usual: [16_200, 5_400],
};
const leftCallout: OlderOutline = {
  corners: "0,M c,b c,d a,d a,0 W,0 W,W a,W a,D c,D c,B",
  text: "a,0 W,W",
  usual: [7_200, 5_400, 3_600, 8_100],
};
const rightCallout: OlderOutline = {
  corners: "0,0 a,0 a,d c,d c,b W,M c,B c,D a,D a,W 0,W",
  text: "0,0 a,W",
  usual: [14_400, 5_400, 18_000, 8_100],
};
const sideCallout: OlderOutline = {
  corners: "0,M c,b c,d a,d a,0 A,0 A,d C,d C,b W,M C,B C,D A,D A,W a,W a,D c,D c,B",
  text: "a,0 A,W",
  usual: [5_400, 5_400, 2_700, 8_100],
};

const outlines: Readonly<Record<number, OlderOutline>> = {
  7: { corners: "a,0 W,0 A,W 0,W", text: "h,0 H,W", usual: [5_400] },
  8: { corners: "0,0 W,0 A,W a,W", text: "h,0 H,W", usual: [5_400] },
  9: { corners: "a,0 A,0 W,M A,W a,W 0,M", text: "h,h H,H", usual: [5_400] },
  13: rightArrow,
  15: { corners: "0,0 a,0 W,M a,W 0,W", text: "0,0 m,W", usual: [16_200] },
  55: { corners: "0,0 a,0 W,M a,W 0,W A,M", text: "A,0 a,W", usual: [16_200] },
  66: leftArrow,
  67: turned(rightArrow),
  68: turned(leftArrow),
  69: {
    corners: "0,M a,0 a,b A,b A,0 W,M A,W A,B a,B a,W",
    text: "s,b S,B",
    usual: [4_320, 5_400],
  },
  70: {
    corners: "M,0 W,b A,b A,B W,B M,W 0,B a,B a,b 0,b",
    text: "a,b A,B",
    usual: [5_400, 4_320],
  },
  76: {
    corners:
      "0,M c,a c,b b,b b,c a,c M,0 A,c B,c B,b C,b C,a W,M C,A C,B B,B B,C A,C M,W a,C b,C b,B c,B c,A",
    text: "c,b C,B",
    usual: [6_480, 8_640, 4_320],
  },
  77: leftCallout,
  78: rightCallout,
  79: turned(leftCallout),
  80: turned(rightCallout),
  81: sideCallout,
  82: turned(sideCallout),
  83: {
    corners:
      "0,M c,b c,d a,d a,a d,a d,c b,c M,0 B,c D,c D,a A,a A,d C,d C,b W,M C,B C,D A,D A,A D,A D,C B,C M,W b,C d,C d,A a,A a,D c,D c,B",
    text: "a,a A,A",
    usual: [5_400, 8_100, 2_700, 9_450],
  },
  89: {
    corners: "m,0 a,c p,c p,p c,p c,a 0,m c,W c,b b,b b,c W,c",
    text: "c,p b,b",
    usual: [9_257, 18_514, 6_171],
  },
  90: {
    corners: "m,0 a,c p,c p,q 0,q 0,W b,W b,c W,c",
    text: "0,q b,W",
    usual: [9_257, 18_514, 7_200],
  },
  94: { corners: "0,b a,b a,0 W,M a,W a,B 0,B n,M", text: "n,b r,B", usual: [16_200, 5_400] },
  182: {
    corners: "M,0 a,c b,c b,u l,u l,t 0,v l,W l,U L,U L,W W,v L,t L,u B,u B,c A,c",
    text: "l,u L,U",
    usual: [6_480, 8_640, 6_171],
  },
};

/** Across where it was down. */
function turned({ corners, text, usual }: OlderOutline): OlderOutline {
  const swap = (places: string) => places.replace(/(\w+),(\w+)/g, "$2,$1");
  return { corners: swap(corners), text: swap(text), usual };
}

const MIDDLE = USUAL_SIDE / 2;
const wholeSpace = { x: 0, y: 0, width: USUAL_SIDE, height: USUAL_SIDE };

/** What each letter stands for, as a formula over those before it. */
const letters: readonly (readonly [letter: string, formula: string])[] = [
  ["a", "val #0"],
  ["A", "sum width 0 @0"],
  ["b", "val #1"],
  ["B", "sum width 0 @2"],
  ["c", "val #2"],
  ["C", "sum width 0 @4"],
  ["d", "val #3"],
  ["D", "sum width 0 @6"],
  ["h", "prod @0 1 2"],
  ["H", "sum width 0 @8"],
  // Where the head of an arrow is as wide as its shaft, to the right and to the left.
  ["-", "prod @1 @2 10800"],
  ["r", "sum @0 @10 0"],
  ["-", "prod @0 @2 10800"],
  ["s", "sum @0 0 @12"],
  ["S", "sum width 0 @13"],
  ["n", "sum @1 0 @10"],
  ["m", "mid @0 width"],
  // Where the shaft of a bent arrow begins: it reaches as far from the middle of its head as to `b`.
  ["p", "sum @0 @3 0"],
  ["q", "prod @17 width @2"],
  // Three heads share a shape: those at its sides are as much flatter as they stand lower.
  ["t", "prod @0 width @1"],
  ["u", "prod @2 width @1"],
  ["U", "prod @3 width @1"],
  ["v", "prod 10800 width @1"],
  ["l", "prod @4 @1 width"],
  ["L", "sum width 0 @23"],
];
const formulas = letters.map(([, formula]) => formula);
const places = new Map([
  ...letters.map(([letter], index) => [letter, `@${index}`] as const),
  ...([
    ["0", "0"],
    ["M", `${MIDDLE}`],
    ["W", `${USUAL_SIDE}`],
  ] as const),
]);

/** Those with bends of their own. */
const bentOutlines: Readonly<
  Record<
    number,
    Pick<VmlOutline, "path" | "textRects" | "formulas"> & { readonly usual: readonly number[] }
  >
> = {
  23: {
    path: "m0,10800qy10800,0,21600,10800,10800,21600,0,10800xm@0,10800qy10800,@1,@1,10800,10800,@0,@0,10800xe",
    textRects: "3163,3163,18437,18437",
    formulas: ["val #0", "sum width 0 @0"],
    usual: [5_400],
  },
  91: {
    path: "m21600,6079l@0,0,@0,@1,12427,@1qx0,12158l0,21600,@3,21600,@3,12158qy12427,@2l@0,@2,@0,12158xe",
    textRects: "12427,@1,21600,@2",
    formulas: ["val #0", "val #1", "sum 12158 0 #1", "sum @2 0 #1"],
    usual: [15_126, 2_912],
  },
  101: {
    path: "m15662,14285l21600,8310,18630,8310qy9250,0,0,8485l0,21600,6110,21600,6110,8310qy8907,5842l9725,5842qx12520,8310l9550,8310xe",
    formulas: [],
    usual: [],
  },
};

const ARC_KIND = 19;
const BLOCK_ARC_KIND = 95;
const CIRCULAR_ARROW_KIND = 99;
/** Angles are stored in 65,536ths of a degree. */
const HALF_TURN = 180 * 65_536;

/** Nothing for presets that look alike in both. */
export function olderOutlineOf(kind: number, properties: ArtProperties): VmlOutline | undefined {
  if (kind === ARC_KIND) return arcOf(properties);
  if (kind === BLOCK_ARC_KIND) {
    const [start = 0, inner = 0] = adjustmentsOf(properties, [HALF_TURN, 5_400]);
    return ringPart(start, HALF_TURN - start, inner, false);
  }
  if (kind === CIRCULAR_ARROW_KIND) {
    const [start = 0, end = 0, inner = 0] = adjustmentsOf(properties, [HALF_TURN, 0, 5_400]);
    return ringPart(start, end, inner, true);
  }
  const bent = bentOutlines[kind];
  if (bent) {
    const { usual, ...shape } = bent;
    return { ...shape, adjustments: adjustmentsOf(properties, usual), space: wholeSpace };
  }
  const outline = outlines[kind];
  if (!outline) return undefined;
  const written = (text: string) => text.split(/[ ,]/).map((letter) => places.get(letter) ?? "0");
  const [x, y, ...others] = written(outline.corners);
  return {
    path: `m${x},${y}l${others.join(",")}xe`,
    textRects: written(outline.text).join(","),
    formulas,
    adjustments: adjustmentsOf(properties, outline.usual),
    space: wholeSpace,
  };
}

function adjustmentsOf(properties: ArtProperties, usual: readonly number[]): readonly number[] {
  return usual.map((value, index) => properties.adjustment(index) ?? value);
}

/**
 * Part of an ellipse, from one angle to another; its room is filled to the centre, which may lie
 * outside of it.
 */
function arcOf(properties: ArtProperties): VmlOutline {
  const usual = [-90 * 65_536, 0, 0, USUAL_SIDE];
  const [start = 0, end = 0, x = 0, y = 0] = adjustmentsOf(properties, usual);
  const at = (across: number, down: number) =>
    `${Math.round(x + across * USUAL_SIDE)},${Math.round(y + down * USUAL_SIDE)}`;
  const ends = [start, end].map((angle) => {
    const turn = radians(angle / 65_536);
    return at(Math.cos(turn), Math.sin(turn));
  });
  const arc = `wr${at(-1, -1)},${at(1, 1)},${ends.join()}`;
  const path = `${arc}l${at(0, 0)}xnse${arc}nfe`;
  return { path, formulas: [], adjustments: [], space: spaceOf(properties) ?? wholeSpace };
}

/** Part of a ring, from one angle to another. An arrow's head is wider, and reaches beyond the shape. */
function ringPart(start: number, end: number, inner: number, isArrow: boolean): VmlOutline {
  const at = (angle: number, radius: number, ahead = 0) => {
    const turn = (angle / 65_536 / 180) * Math.PI;
    const [across, down] = [Math.cos(turn), Math.sin(turn)];
    const [x, y] = [radius * across - ahead * down, radius * down + ahead * across];
    return `${Math.round(MIDDLE + x)},${Math.round(MIDDLE + y)}`;
  };
  const middle = (MIDDLE + inner) / 2;
  const head = middle - inner + 2_700;
  const corners = [at(end, middle + head), at(end, middle, head), at(end, middle - head)];
  const [near, far] = [MIDDLE - inner, MIDDLE + inner];
  const outside = `wr0,0,${USUAL_SIDE},${USUAL_SIDE},${at(start, MIDDLE)},${at(end, MIDDLE)}`;
  const inside = `at${near},${near},${far},${far},${at(end, inner)},${at(start, inner)}`;
  const path = `${outside}${isArrow ? `l${corners.join()}` : ""}${inside}xe`;
  return { path, formulas: [], adjustments: [], space: wholeSpace };
}
