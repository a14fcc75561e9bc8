// Numbers as decimal digits. Rounding works on the shortest text that reads back
// as the same number, half away from zero: 1.005 is 1.01 to a person, whatever
// the nearest double is.

/** "1e-7" as "0.0000001"; a text without an exponent as it is. */
export function expandExponent(text: string): string {
  const mark = text.indexOf("e");
  if (mark < 0) return text;
  const mantissa = text.slice(0, mark);
  const point = mantissa.indexOf(".");
  const digits = point < 0 ? mantissa : mantissa.slice(0, point) + mantissa.slice(point + 1);
  return placePoint(digits, (point < 0 ? mantissa.length : point) + Number(text.slice(mark + 1)));
}

/** The digits with the point after the first `point` of them, which may lie outside. */
export function placePoint(digits: string, point: number): string {
  if (point <= 0) return `0.${"0".repeat(-point)}${digits}`;
  if (point >= digits.length) return digits + "0".repeat(point - digits.length);
  return `${digits.slice(0, point)}.${digits.slice(point)}`;
}

/** A hundred times as much. A multiplication would leave digits behind, as 0.035 does. */
export function hundredfold(text: string): string {
  const point = text.indexOf(".");
  if (point < 0) return text === "0" ? text : `${text}00`;
  const digits = text.slice(0, point) + text.slice(point + 1);
  return placePoint(digits, point + 2).replace(/^0+(?=\d)/, "");
}

/** Rounds unsigned decimal digits to exactly `places` decimals. */
export function roundDecimalText(text: string, places: number): string {
  const point = text.indexOf(".");
  const whole = point < 0 ? text : text.slice(0, point);
  const fraction = point < 0 ? "" : text.slice(point + 1);
  if (fraction.length <= places) {
    return places === 0 ? whole : `${whole}.${fraction.padEnd(places, "0")}`;
  }
  const kept = whole + fraction.slice(0, places);
  const digits = fraction.charCodeAt(places) >= 53 ? addOne(kept) : kept;
  const end = digits.length - places;
  return places === 0 ? digits : `${digits.slice(0, end)}.${digits.slice(end)}`;
}

function addOne(digits: string): string {
  let at = digits.length - 1;
  while (at >= 0 && digits.charCodeAt(at) === 57) at -= 1;
  const zeros = "0".repeat(digits.length - 1 - at);
  if (at < 0) return `1${zeros}`;
  return digits.slice(0, at) + String.fromCharCode(digits.charCodeAt(at) + 1) + zeros;
}

export function toFixedHalfUp(value: number, digits: number): string {
  if (!Number.isFinite(value)) return String(value);
  const fixed = roundDecimalText(
    expandExponent(String(Math.abs(value))),
    Math.max(0, Math.trunc(digits)),
  );
  return value < 0 && /[1-9]/.test(fixed) ? `-${fixed}` : fixed;
}
