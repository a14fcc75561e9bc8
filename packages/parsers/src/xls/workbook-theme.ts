// Newer programs keep the theme of an .xls as the small package that it is in newer files, or
// say by a number that it is the first one there was.

import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { plainTheme, readTheme, schemeOf, type Theme } from "../drawing/theme.ts";
import { OfficePackage } from "../package/office-package.ts";
import { ifReadable } from "../source/coded-failure.ts";
import { NEWER_HEADER_BYTES, wholeData, type XlsRecord } from "./xls-records.ts";

const firstColors = {
  dk2: "1F497D",
  lt2: "EEECE1",
  accent1: "4F81BD",
  accent2: "C0504D",
  accent3: "9BBB59",
  accent4: "8064A2",
  accent5: "4BACC6",
  accent6: "F79646",
  hlink: "0000FF",
  folHlink: "800080",
};

const firstTheme: Theme = {
  ...plainTheme,
  colors: new Map([...plainTheme.colors, ...schemeOf(firstColors)]),
};

/** The package begins behind the header and the number of its version. */
const PACKAGE_START = NEWER_HEADER_BYTES + 4;

export function readWorkbookTheme(record: XlsRecord | undefined): Theme {
  const stored = record && wholeData(record).subarray(PACKAGE_START);
  if (!stored?.length) return firstTheme;
  const read = () => {
    const file = new OfficePackage(stored.slice(), defaultResourcePolicy);
    const part = [...file.partNames].find((name) => /theme\d*\.xml$/.test(name));
    return part === undefined ? firstTheme : readTheme(file.readXml(part), firstTheme);
  };
  return ifReadable(read) ?? firstTheme;
}
