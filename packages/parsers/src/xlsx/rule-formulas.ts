// What rules for texts, blanks, errors and dates ask, written as formulas.

import { entryOf } from "@orvane/core/entry-of";
import { attribute, type XmlElement } from "../xml/xml-element.ts";

/** The cell stands for the letter in them. */
const usualFormulas: Readonly<Record<string, string>> = {
  containsBlanks: "LEN(TRIM(@))=0",
  notContainsBlanks: "LEN(TRIM(@))>0",
  containsErrors: "ISERROR(@)",
  notContainsErrors: "NOT(ISERROR(@))",
  containsText: "NOT(ISERROR(SEARCH(#,@)))",
  notContainsText: "ISERROR(SEARCH(#,@))",
  beginsWith: "LEFT(@,LEN(#))=#",
  endsWith: "RIGHT(@,LEN(#))=#",
};

/**
 * WEEKDAY counts from 1 for Sunday, so a day less its weekday gives the same Saturday for a whole
 * week: Sunday the 7th less 1 and Saturday the 13th less 7 both come to the 6th.
 */
const datesOfPeriods: Readonly<Record<string, string>> = {
  today: "INT(@)=TODAY()",
  yesterday: "INT(@)=TODAY()-1",
  tomorrow: "INT(@)=TODAY()+1",
  last7Days: "AND(INT(@)>TODAY()-7,INT(@)<=TODAY())",
  lastWeek: "INT(@)-WEEKDAY(@)=TODAY()-WEEKDAY(TODAY())-7",
  thisWeek: "INT(@)-WEEKDAY(@)=TODAY()-WEEKDAY(TODAY())",
  nextWeek: "INT(@)-WEEKDAY(@)=TODAY()-WEEKDAY(TODAY())+7",
  lastMonth: "EOMONTH(@,0)=EOMONTH(TODAY(),-1)",
  thisMonth: "EOMONTH(@,0)=EOMONTH(TODAY(),0)",
  nextMonth: "EOMONTH(@,0)=EOMONTH(TODAY(),1)",
};

export function usualFormula(
  type: string | undefined,
  element: XmlElement,
  place: string,
): string | undefined {
  // A period that the table lacks leaves `isDate` false, and "timePeriod" is no key of the usual
  // formulas either, so the rule gets no formula.
  const dates = entryOf(datesOfPeriods, attribute(element, "timePeriod"));
  const isDate = type === "timePeriod" && dates !== undefined;
  const formula = isDate ? `AND(ISNUMBER(@),${dates})` : entryOf(usualFormulas, type);
  const text = `"${(attribute(element, "text") ?? "").replaceAll('"', '""')}"`;
  // Both signs are replaced in one pass, so an @ within the text stays: "a@b" at A1 gives
  // LEFT(A1,LEN("a@b"))="a@b".
  return formula?.replace(/[@#]/g, (sign) => (sign === "@" ? place : text));
}
