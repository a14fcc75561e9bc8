/*
 * Checks what formulas come to, or why they have no result, mostly against one small table. A
 * helper puts the formula below that table and asks for its cell, so that a case runs through
 * reading the text as well as computing it. The last tests build sheets of their own, for
 * subtotals, circles and a long chain of cells.
 */
import { expect, test } from "vitest";
import { Calculation } from "./calculation.ts";

/**
 * The titles are row 1, so the trees stand in rows 2 to 5 of columns A to E. B5 is empty, and
 * "Done" and "done" differ in case but match the same condition: the SUMIF over B2:B5 gives 2 + 10
 * = 12.
 */
const trees = [
  ["Tree", "Count", "Price", "Planted", "State"],
  ["Oak", 2, 19.99, 46037, "Done"],
  ["Elm", 1.5, 0.4, 46040, "open"],
  ["Ash", 10, 100, 46100, "done"],
  ["Fir", null, -3, 46037.75, "Open"],
] as const;

/**
 * The formula lands in A6. That is why "ROW()*10+COLUMN(B1)" gives 6 * 10 + 2 = 62, and why "A6+1"
 * refers to itself.
 */
const resultOf = (formula: string) => {
  const sheet = new Calculation([...trees, [{ formula }]]);
  return sheet.valueAt({ column: 1, row: 6 });
};

test.each([
  ["-2^2", 4],
  ["2^3^2", 64],
  ["5*10%", 0.5],
  ["0.1+0.2=0.3", true],
  ['"a"&1.5', "a1.5"],
  ['"say ""x"""', 'say "x"'],
  ["ROUND(2.345,2)", 2.35],
  ["ROUND(-2.5,0)", -3],
  ["SUM(C:C)", 117.39],
  ["SUM(A2:B3,10)", 13.5],
  ["AVERAGE(A2:A5)", { error: "#DIV/0!" }],
  ['SUMIF(E2:E5,"done",B2:B5)', 12],
  ['COUNTIFS(E2:E5,"open",C2:C5,">0")', 1],
  ['SUMPRODUCT((E2:E5="done")*B2:B5)', 12],
  ['VLOOKUP("elm",A2:C5,3,FALSE)', 0.4],
  ["INDEX(A2:A5,MATCH(100,C2:C5,0))", "Ash"],
  ['IF(B2>1,"many",1/0)', "many"],
  ['IFERROR(VLOOKUP("x",A2:C5,2,FALSE),0)', 0],
  ["EDATE(DATE(2026,1,31),1)", 46081],
  ["NETWORKDAYS(D2,D3)", 2],
  ["NETWORKDAYS(D4,D2,{46037,46037,46039,46040})", -45],
  ['IF(ISNUMBER(SEARCH("l?",A3)),FIND("m",A3),0)', 3],
  ['COUNTIF(A2:A5,"*a*h")+COUNTIF(A2:A5,"~*")', 1],
  ["ROW()*10+COLUMN(B1)", 62],
  ['OR(E3={"done","open"})', true],
  ['INDEX({1,2;-3,"a;}b"},2,2)', "a;}b"],
  ["WEEKNUM(DATE(2026,1,4))*100+ISOWEEKNUM(DATE(2027,1,3))", 253],
  ["WEEKDAY(DATE(2026,12,24),11)", 4],
  ["PERCENTILE(B2:B4,0.25)", 1.75],
  ['TEXT(D2,"yyyy-mm-dd")', "2026-01-15"],
  ['VLOOKUP("b",A2:C5,2,)', { error: "#N/A" }],
  ["IF(FALSE,1,)", 0],
  ["ROUND(0.1+0.2-0.3,2)=0", true],
  ["ROUNDUP(1/10^7,2)+TRUNC(-1/10^7,2)", 0.01],
  ["+A2", "Oak"],
  ["SUM(A2,B2)", 2],
  ["INDEX(B2:B5,4)", 0],
  ["SUM(INDEX(A2:C5,0,3))", 117.39],
  ['VLOOKUP("Oak",A2:H5,8,FALSE)', 0],
  ['XLOOKUP("open",E2:E5,A2:A5,"none",0,-1)', "Fir"],
  ["XLOOKUP(9,B2:B5,A2:A5,,-1)&XLOOKUP(9,B2:B5,A2:A5,,1)", "OakAsh"],
  ['XLOOKUP("E*",A2:A5,C2:C5,"none")&XLOOKUP("E*",A2:A5,C2:C5,,2)', "none0.4"],
  ['SUM(XLOOKUP("Ash",A2:A5,B2:C5))', 110],
  ["VLOOKUP(2,B2:C5,2)", 0.4],
  ['SUMIF(E2:E5,"done",B2)', 12],
  ['COUNT(1,"2","a",A2:B5)', 5],
  ["0.1+0.2-0.3=0", true],
  ["AND(A2:A5)", { error: "#VALUE!" }],
  ["MATCH(4,{9,7,5,2},-1)*10+MATCH(4,{2,5,7},1)", 31],
  ['SUBSTITUTE("a-b-c","-","+",2)&SUBSTITUTE("a-b","-","+",2)', "a-b+ca-b"],
  ["SUBTOTAL(103,A2:B5)", 7],
  ["SUMPRODUCT(1/COUNTIF(E2:E5,E2:E5))", 2],
  ['COUNTIF({"5",5,"a"},"5")', 2],
  ['"1234"+"50%"', 1234.5],
  ['COUNTIF(D2:D5,">=2026-01-18")', 2],
  ['YEAR("2026-01-15")', 2026],
  ['LEFT("Oak",-1)', { error: "#VALUE!" }],
  ['"x"&10^21', "x1E+21"],
])("%s", (formula, expected) => {
  // Errors are objects, so they are compared by content and not by identity.
  expect(resultOf(formula)).toEqual(expected);
});

test.each([
  ["A6+1", /refers to itself/],
  ["SUMME(B2:B3)", /SUMME is not known/],
  ["SUM(B2:B3", /missing/],
  ["B2 B3", /out of place/],
])("why %s has no result", (formula, reason) => {
  expect(() => resultOf(formula)).toThrow(reason);
});

// A3 comes to 2 + 3 = 5. A4 covers A1 to A3 and has to stay 5, where counting A3 again would give
// 10.
test("a subtotal leaves out those that it covers", () => {
  const formulas = ["SUBTOTAL(9,A1:A2)", "SUBTOTAL(9,A1:A3)"].map((formula) => [{ formula }]);
  expect(new Calculation([[2], [3], ...formulas]).valueAt({ column: 1, row: 4 })).toBe(5);
});

test("cells that refer to each other end", () => {
  const sheet = new Calculation([[{ formula: "B1" }, { formula: "A1" }]]);
  expect(() => sheet.valueAt({ column: 2, row: 1 })).toThrow(/refers to itself/);
  // A1 was met on the way to B1, so this call gets the trouble that was stored for it then.
  expect(() => sheet.valueAt({ column: 1, row: 1 })).toThrow(/refers to itself/);
});

test("a long column in which each cell needs the next one is computed from its end", () => {
  const rows = Array.from({ length: 20_000 }, (_, row) => [{ formula: `A${row + 2}+1` }]);
  const sheet = new Calculation([...rows, [1]]);
  // Without this, asking for A1 would lead through 20,000 nested calls. Afterwards its result is
  // only looked up.
  sheet.computeUpwards();
  expect(sheet.valueAt({ column: 1, row: 1 })).toBe(20_001);
});
