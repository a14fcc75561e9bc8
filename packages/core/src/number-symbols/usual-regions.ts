// How numbers and short dates are written where most readers live. The browser knows that of every
// region, but its first answer takes as long as all else that a small sheet needs.

export interface RegionSigns {
  readonly decimal: string;
  readonly group: string;
  /** As a number format. */
  readonly shortDate: string;
}

const withPoint = { decimal: ".", group: "," };
const withComma = { decimal: ",", group: "." };

export const usualRegions: ReadonlyMap<string, RegionSigns> = new Map([
  ["en-US", { ...withPoint, shortDate: "m/d/yyyy" }],
  ["en-GB", { ...withPoint, shortDate: "dd/mm/yyyy" }],
  ["zh-CN", { ...withPoint, shortDate: "yyyy/m/d" }],
  ["zh-TW", { ...withPoint, shortDate: "yyyy/m/d" }],
  ["ja-JP", { ...withPoint, shortDate: "yyyy/m/d" }],
  ["ko-KR", { ...withPoint, shortDate: "yyyy. m. d." }],
  ["th-TH", { ...withPoint, shortDate: "d/m/bbbb" }],
  ["es-ES", { ...withComma, shortDate: "d/m/yyyy" }],
  ["es-MX", { ...withPoint, shortDate: "d/m/yyyy" }],
  ["pt-BR", { ...withComma, shortDate: "dd/mm/yyyy" }],
]);
