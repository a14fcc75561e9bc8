// Numbers in other units, and in other ways to write them.

import { entryOf } from "../entry-of.ts";
import { type Call, withValues } from "./calls.ts";
import { cellError, numberFrom, textFrom, type Value, wrongValue } from "./values.ts";

/**
 * Given for unknown units and for two units of different kinds.
 */
const missing = cellError("#N/A");
const noNumber = cellError("#NUM!");

/** How much of the first unit of its kind one of each is. */
const kinds: readonly Readonly<Record<string, number>>[] = [
  {
    g: 1,
    lbm: 453.59237,
    ozm: 28.349523125,
    stone: 6350.29318,
    ton: 907_184.74,
    uk_ton: 1_016_046.9088,
    grain: 0.06479891,
    u: 1.660538782e-24,
  },
  {
    m: 1,
    in: 0.0254,
    ft: 0.3048,
    yd: 0.9144,
    mi: 1609.344,
    Nmi: 1852,
    ang: 1e-10,
    ly: 9.46073047258e15,
    Pica: 0.0254 / 72,
    pica: 0.0254 / 6,
  },
  { sec: 1, s: 1, mn: 60, min: 60, hr: 3600, day: 86_400, d: 86_400, yr: 31_557_600 },
  {
    Pa: 1,
    p: 1,
    atm: 101_325,
    at: 101_325,
    mmHg: 133.322,
    psi: 6894.757293168361,
    Torr: 133.3223684210526,
  },
  { N: 1, dyn: 1e-5, dy: 1e-5, lbf: 4.4482216152605, pond: 0.00980665 },
  {
    J: 1,
    e: 1e-7,
    c: 4.184,
    cal: 4.1868,
    eV: 1.602176487e-19,
    ev: 1.602176487e-19,
    Wh: 3600,
    wh: 3600,
    HPh: 2_684_519.537696172,
    BTU: 1055.05585262,
    btu: 1055.05585262,
  },
  { W: 1, w: 1, HP: 745.6998715822702, h: 745.6998715822702, PS: 735.49875 },
  {
    l: 1,
    L: 1,
    lt: 1,
    tsp: 0.00492892159375,
    tbs: 0.01478676478125,
    oz: 0.0295735295625,
    cup: 0.2365882365,
    pt: 0.473176473,
    us_pt: 0.473176473,
    qt: 0.946352946,
    gal: 3.785411784,
    uk_pt: 0.56826125,
    uk_gal: 4.54609,
    m3: 1000,
    "m^3": 1000,
    ft3: 28.316846592,
    "ft^3": 28.316846592,
    in3: 0.016387064,
    "in^3": 0.016387064,
  },
  {
    m2: 1,
    "m^2": 1,
    ha: 10_000,
    uk_acre: 4046.8564224,
    us_acre: 4046.872609874252,
    ft2: 0.09290304,
    "ft^2": 0.09290304,
    in2: 0.00064516,
    "in^2": 0.00064516,
    yd2: 0.83612736,
    mi2: 2_589_988.110336,
    km2: 1_000_000,
    "km^2": 1_000_000,
  },
  { "m/s": 1, "m/sec": 1, "m/h": 1 / 3600, "m/hr": 1 / 3600, mph: 0.44704, kn: 1852 / 3600 },
  { bit: 1, byte: 8 },
];

/**
 * Squares and cubes are not among them, since the prefix would have to be squared or cubed as
 * well; "km2" therefore has its own entry above.
 */
const takesPrefix: ReadonlySet<string> = new Set(
  "g m sec s Pa p N J e c cal eV Wh W w l L lt m/s m/h bit byte".split(" "),
);
const prefixes: Readonly<Record<string, number>> = {
  T: 1e12,
  G: 1e9,
  M: 1e6,
  k: 1e3,
  h: 100,
  da: 10,
  e: 10,
  d: 0.1,
  c: 0.01,
  m: 1e-3,
  u: 1e-6,
  n: 1e-9,
  p: 1e-12,
  ki: 2 ** 10,
  Mi: 2 ** 20,
  Gi: 2 ** 30,
  Ti: 2 ** 40,
};

interface Unit {
  /**
   * The index in `kinds`. Sizes can be compared only where it is equal.
   */
  readonly kind: number;
  readonly size: number;
}

function unitOf(name: string): Unit | undefined {
  for (const [kind, units] of kinds.entries()) {
    const size = entryOf(units, name);
    if (size !== undefined) return { kind, size };
  }
  // Tried only after the whole name was found nowhere. In "km" the rest is "m", which takes
  // prefixes, so the size is 1 * 1000.
  for (const [prefix, factor] of Object.entries(prefixes)) {
    const rest = name.slice(prefix.length);
    if (!name.startsWith(prefix) || !takesPrefix.has(rest)) continue;
    // The rest is a name from `takesPrefix`, which `kinds` holds as it is, so this goes one level
    // deep and prefixes cannot be piled up.
    const unit = unitOf(rest);
    if (unit) return { ...unit, size: unit.size * factor };
  }
  return undefined;
}

/** Temperatures begin at different places. These are the ways to Kelvin: a step, and where 0 lies. */
const temperatures: Readonly<Record<string, readonly [step: number, start: number]>> = {
  K: [1, 0],
  kel: [1, 0],
  C: [1, 273.15],
  cel: [1, 273.15],
  F: [5 / 9, 459.67 * (5 / 9)],
  fah: [5 / 9, 459.67 * (5 / 9)],
};

function converted(number: number, from: string, to: string): Value {
  const [first, second] = [from, to].map((name) => entryOf(temperatures, name));
  // From F to C, 68 goes to Kelvin by 68 * 5/9 + 255.372…, then back by taking 273.15 away, which
  // gives 20. Rounding to 14 digits cuts off what the fractions leave behind.
  if (first && second)
    return Number(((number * first[0] + first[1] - second[1]) / second[0]).toPrecision(14));
  const [one, other] = [unitOf(from), unitOf(to)];
  // Both sizes are in the first unit of the kind: 2 ft are 2 * 0.3048 m, and divided by 0.0254
  // that is 24 in. A temperature paired with another unit ends here as `missing`.
  return one && other && one.kind === other.kind ? (number * one.size) / other.size : missing;
}

/** Negative numbers have all ten places, of which the first says so. */
const MOST_PLACES = 10;

const toBase = (base: number): Call =>
  withValues((value = null, places = null) => {
    const number = Math.trunc(numberFrom(value));
    // Half of what ten places can hold is for negative numbers. In base 2 that is 512, so -512 to
    // 511 are allowed.
    const half = base ** MOST_PLACES / 2;
    if (number < -half || number >= half) return noNumber;
    // Negative numbers are moved to the upper half: -1 becomes 1023 in base 2, which is
    // "1111111111". They fill ten places anyway, so the wished length is ignored for them.
    const text = (number < 0 ? number + 2 * half : number).toString(base).toUpperCase();
    const length = places === null || number < 0 ? 0 : Math.trunc(numberFrom(places));
    // A wished length that is too short is an error, not a cut: 9 is "1001" and does not fit into
    // 3 places.
    return length > MOST_PLACES || (length > 0 && text.length > length)
      ? noNumber
      : text.padStart(length, "0");
  });

/**
 * Capitals count as well, and an empty text passes, so callers must settle what that means:
 * `fromBase` takes it as 0, DECIMAL refuses it.
 */
const digitsOf = (base: number) =>
  new RegExp(`^[${"0123456789abcdefghijklmnopqrstuvwxyz".slice(0, base)}]*$`, "i");

const fromBase = (base: number): Call =>
  withValues((value = null) => {
    const text = textFrom(value);
    // The whole text has to be checked first, as `parseInt` would stop at the first wrong sign and
    // return what came before.
    if (text.length > MOST_PLACES || !digitsOf(base).test(text)) return noNumber;
    const number = text === "" ? 0 : Number.parseInt(text, base);
    const half = base ** MOST_PLACES / 2;
    // The way back from `toBase`: "1111111111" in base 2 is 1023, and less 1024 that is -1. Texts
    // shorter than ten places stay below half and are never negative.
    return number >= half ? number - 2 * half : number;
  });

/**
 * The range that `toString` and `parseInt` can handle; `toString` throws outside it.
 */
const isBase = (base: number) => base >= 2 && base <= 36;

export const unitFunctions: Readonly<Record<string, Call>> = {
  CONVERT: withValues((number = null, from = null, to = null) =>
    converted(numberFrom(number), textFrom(from), textFrom(to)),
  ),
  DEC2BIN: toBase(2),
  DEC2OCT: toBase(8),
  DEC2HEX: toBase(16),
  BIN2DEC: fromBase(2),
  OCT2DEC: fromBase(8),
  HEX2DEC: fromBase(16),
  BASE: withValues((value = null, wanted = null, least = 0) => {
    const [number, base] = [Math.trunc(numberFrom(value)), Math.trunc(numberFrom(wanted))];
    const length = Math.trunc(numberFrom(least));
    // Unlike in `toBase`, negative numbers have no form here. The length is a minimum: 7 in base 2
    // with 6 places is "000111", and longer results are not cut.
    if (number < 0 || !isBase(base) || length < 0 || length > 255) return noNumber;
    return number.toString(base).toUpperCase().padStart(length, "0");
  }),
  DECIMAL: withValues((value = null, wanted = null) => {
    const [text, base] = [textFrom(value).trim(), Math.trunc(numberFrom(wanted))];
    // The base is checked first because `digitsOf` builds its pattern from it.
    if (!isBase(base) || text === "" || !digitsOf(base).test(text)) return noNumber;
    return text.length > 255 ? wrongValue : Number.parseInt(text, base);
  }),
};
