// The small pictures that conditional formats set before values. Each set runs from the
// lowest value to the highest, and each picture is drawn into a square of 16 by 16.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import { entryOf } from "@orvane/core/entry-of";
import { radians } from "@orvane/core/radians";

/**
 * Every icon below gives its points within this square, so a point past 16 would fall outside the
 * place that paintIcon scales for it.
 */
const ICON_SIDE = 16;
const MIDDLE = ICON_SIDE / 2;

/**
 * Draws at the context's origin and leaves its colours and line width set; paintIcon's save and
 * restore keep them from the caller.
 */
type Icon = (context: Context2d) => void;

const red = "#d65532";
const amber = "#eab14d";
const green = "#68a490";
const black = "#505050";
const grey = "#8c8c8c";
const pink = "#eda49a";
const blue = "#4d82b8";
const white = "#ffffff";
const pale = "#d0d5da";

type Points = readonly (readonly [x: number, y: number])[];

/**
 * Begins a new path, so that shapes traced before aren't painted again. The path stays open: a
 * fill joins its ends by itself, a stroke doesn't.
 */
function trace(context: Context2d, [first, ...others]: Points): void {
  context.beginPath();
  if (first) context.moveTo(...first);
  for (const point of others) context.lineTo(...point);
}

function filled(color: string, ...points: Points): Icon {
  return (context) => {
    context.fillStyle = color;
    trace(context, points);
    context.fill();
  };
}

function disc(color: string, radius = 6.5): Icon {
  return (context) => {
    context.fillStyle = color;
    context.beginPath();
    context.arc(MIDDLE, MIDDLE, radius, 0, 2 * Math.PI);
    context.fill();
  };
}

/**
 * Each line is a path of its own, which keeps the strokes of a cross or the dot of an exclamation
 * mark apart.
 */
function drawn(color: string, ...lines: readonly Points[]): Icon {
  return (context) => {
    context.strokeStyle = color;
    context.lineWidth = 2;
    for (const line of lines) {
      trace(context, line);
      context.stroke();
    }
  };
}

/**
 * Later parts lie over earlier ones, so a ground has to come first.
 */
function together(...parts: readonly Icon[]): Icon {
  return (context) => {
    for (const part of parts) part(context);
  };
}

/** Degrees, clockwise from upwards. */
function arrow(color: string, degrees: number): Icon {
  const upwards = filled(
    color,
    [8, 1],
    [14, 7.5],
    [10.5, 7.5],
    [10.5, 15],
    [5.5, 15],
    [5.5, 7.5],
    [2, 7.5],
  );
  return (context) => {
    context.save();
    // Turns about the middle of the square rather than its upper left corner. At 90 degrees the
    // tip at (8, 1) lies 7 above the middle and comes to (15, 8), still inside.
    context.translate(MIDDLE, MIDDLE);
    context.rotate(radians(degrees));
    context.translate(-MIDDLE, -MIDDLE);
    upwards(context);
    context.restore();
  };
}

function arrows(directions: readonly number[], colors: readonly string[]): Icon[] {
  // A direction without a colour turns grey, so an empty list of colours makes a whole set grey.
  return directions.map((degrees, index) => arrow(colors[index] ?? grey, degrees));
}

function flag(color: string): Icon {
  // The pole comes second: 2 wide around x = 3.5, it reaches to 4.5 and covers the edge of the
  // cloth at 4.
  return together(
    filled(color, [4, 1.5], [14, 5], [4, 9]),
    drawn(black, [
      [3.5, 1],
      [3.5, 15],
    ]),
  );
}

function light(color: string): Icon {
  // The smaller disc leaves a black rim in the box: it begins at 8 - 5.5 = 2.5, the box at 1.
  return together(filled(black, [1, 1], [15, 1], [15, 15], [1, 15]), disc(color, 5.5));
}

const cross = (color: string) =>
  drawn(
    color,
    [
      [5, 5],
      [11, 11],
    ],
    [
      [11, 5],
      [5, 11],
    ],
  );
const exclamation = (color: string) =>
  drawn(
    color,
    [
      [8, 3.5],
      [8, 9.5],
    ],
    [
      [8, 11],
      [8, 13],
    ],
  );
const check = (color: string) =>
  drawn(color, [
    [4.5, 8.5],
    [7, 11],
    [11.5, 5],
  ]);

/** As many of four bars are filled as count. */
function rating(count: number): Icon {
  // Bars stand on 15 and grow by 3 to the right: the first begins at (1, 11), the last at (11.8,
  // 2). A count of 0 leaves all four pale.
  const bars = [0, 1, 2, 3].map((index) => {
    const [left, top] = [1 + index * 3.6, 11 - index * 3];
    const color = index < count ? blue : pale;
    return filled(color, [left, top], [left + 2.8, top], [left + 2.8, 15], [left, 15]);
  });
  return together(...bars);
}

/** As many quarters of a disc are filled as count, clockwise from the top. */
function quarters(count: number): Icon {
  return (context) => {
    // White over black leaves a ring 1 wide, from 5.5 to 6.5.
    disc(black)(context);
    disc(white, 5.5)(context);
    context.fillStyle = black;
    context.beginPath();
    context.moveTo(MIDDLE, MIDDLE);
    // Starting from the middle makes a wedge, whose radius of 6 ends within the ring so that no
    // white shows between them. A count of 1 ends at angle 0, pointing right; 4 ends at 270
    // degrees, a full turn from -90; 0 ends where it starts and fills nothing.
    context.arc(MIDDLE, MIDDLE, 6, -Math.PI / 2, ((count - 1) * Math.PI) / 2);
    context.fill();
  };
}

/** Ten corners, every second one nearer to the middle. */
const starPoints: Points = Array.from({ length: 10 }, (_, corner) => {
  // Corners are 36 degrees apart, clockwise from the tip at (8, 1.5). The added 0.5 moves the star
  // down, as its lowest corners reach less far from the middle than its tip.
  const [angle, radius] = [(corner * Math.PI) / 5, corner % 2 === 0 ? 7 : 3];
  return [MIDDLE + radius * Math.sin(angle), MIDDLE + 0.5 - radius * Math.cos(angle)];
});

/** Gold up to a share of its width. */
function star(share: number): Icon {
  return (context) => {
    filled(pale, ...starPoints)(context);
    context.save();
    // The clip holds until the restore. A share of 0.5 lets gold through up to x = 8, over the
    // pale star that stays visible on the right.
    clipToRect(context, 0, 0, ICON_SIDE * share, ICON_SIDE);
    filled(amber, ...starPoints)(context);
    context.restore();
  };
}

/** As many of four boxes are filled as count. */
function boxes(count: number): Icon {
  // The order of filling: lower row first, each row from the left. A count of 3 leaves only the
  // upper right box pale.
  const corners: Points = [
    [1.5, 8.5],
    [8.5, 8.5],
    [1.5, 1.5],
    [8.5, 1.5],
  ];
  return together(
    ...corners.map(([x, y], index) =>
      filled(index < count ? blue : pale, [x, y], [x + 6, y], [x + 6, y + 6], [x, y + 6]),
    ),
  );
}

const threeColors = [red, amber, green];
const [up, slightlyUp, level, slightlyDown, down] = [0, 45, 90, 135, 180];
/**
 * Directions run from the lowest value to the highest, and arrows pairs them with colours by
 * index, so both lists must keep the same order.
 */
const threeWays = [down, level, up];
const fourWays = [down, slightlyDown, slightlyUp, up];
const fiveWays = [down, slightlyDown, level, slightlyUp, up];

/**
 * Where map calls disc, it goes through a function of its own, because map would otherwise pass
 * the index as the radius. The other makers take one argument and ignore the index.
 */
const sets: Readonly<Record<string, readonly Icon[]>> = {
  "3Arrows": arrows(threeWays, threeColors),
  "3ArrowsGray": arrows(threeWays, []),
  "3Flags": threeColors.map(flag),
  "3TrafficLights1": threeColors.map((color) => disc(color)),
  "3TrafficLights2": threeColors.map(light),
  "3Signs": [
    filled(red, [8, 1], [15, 8], [8, 15], [1, 8]),
    filled(amber, [8, 1.5], [15, 14.5], [1, 14.5]),
    disc(green),
  ],
  "3Symbols": [
    together(disc(red, 7.5), cross(white)),
    together(disc(amber, 7.5), exclamation(white)),
    together(disc(green, 7.5), check(white)),
  ],
  "3Symbols2": [cross(red), exclamation(amber), check(green)],
  "3Stars": [0, 0.5, 1].map(star),
  "3Triangles": [
    filled(red, [2, 5], [14, 5], [8, 12]),
    filled(amber, [2, 6.5], [14, 6.5], [14, 9.5], [2, 9.5]),
    filled(green, [8, 4], [14, 11], [2, 11]),
  ],
  "4Arrows": arrows(fourWays, [red, amber, amber, green]),
  "4ArrowsGray": arrows(fourWays, []),
  "4RedToBlack": [black, grey, pink, red].map((color) => disc(color)),
  "4Rating": [1, 2, 3, 4].map(rating),
  "4TrafficLights": [black, ...threeColors].map((color) => disc(color)),
  "5Arrows": arrows(fiveWays, [red, amber, amber, amber, green]),
  "5ArrowsGray": arrows(fiveWays, []),
  "5Rating": [0, 1, 2, 3, 4].map(rating),
  "5Quarters": [0, 1, 2, 3, 4].map(quarters),
  "5Boxes": [0, 1, 2, 3, 4].map(boxes),
};

/** The icon fills the square whose upper left corner is at the given place. */
export function paintIcon(
  context: Context2d,
  { set, place }: { readonly set: string; readonly place: number },
  x: number,
  y: number,
  side: number,
): void {
  // A place beyond the end of the set finds no icon, and then nothing is painted.
  const icon = entryOf(sets, set)?.[place];
  if (!icon) return;
  context.save();
  context.translate(x, y);
  // Scaling comes after the move, so x and y stay in the caller's units. A side of 8 halves
  // everything, line widths too.
  context.scale(side / ICON_SIDE, side / ICON_SIDE);
  icon(context);
  context.restore();
}
