// The functions that people use in tables of their work, by their English names. Others are
// computed by the program that opens the sheet.

import { once } from "../once.ts";
import { arrayFunctions } from "./array-functions.ts";
import type { Call } from "./calls.ts";
import { conditionFunctions } from "./condition-functions.ts";
import { dayFunctions } from "./day-functions.ts";
import { logicFunctions } from "./logic-functions.ts";
import { lookupFunctions } from "./lookup-functions.ts";
import { mathFunctions } from "./math-functions.ts";
import { moneyFunctions } from "./money-functions.ts";
import { placeFunctions } from "./place-functions.ts";
import { statisticFunctions } from "./statistic-functions.ts";
import { testFunctions } from "./test-functions.ts";
import { textFunctions } from "./text-functions.ts";
import { trendFunctions } from "./trend-functions.ts";
import { unitFunctions } from "./unit-functions.ts";
import { workDayFunctions } from "./work-day-functions.ts";

/**
 * Joins the tables of the function modules into one record that leads from a name, such as SWITCH
 * or XLOOKUP, to the Call that computes it. Nothing is computed here: a Call gets the nodes of its
 * arguments and the sheet, and reads what it needs itself. The spreads run in order, so a name
 * that stands in two tables keeps the entry of the later one. The record is made in a function
 * that is handed to once.
 */
export const functions = once(
  (): Readonly<Record<string, Call>> => ({
    ...mathFunctions,
    ...statisticFunctions,
    ...testFunctions,
    ...trendFunctions,
    ...conditionFunctions,
    ...moneyFunctions,
    ...dayFunctions,
    ...workDayFunctions,
    ...logicFunctions,
    ...textFunctions,
    ...lookupFunctions,
    ...placeFunctions,
    ...unitFunctions,
    ...arrayFunctions,
  }),
);
