/*
 * Runs formulas through Calculation and compares what comes out: exact values, statistics within a
 * small tolerance, or the reason why there is no result. The tables of cases put each formula
 * beneath the same small sheet, by way of resultOf, and a new Calculation is made for each, so no
 * case depends on another. The tests at the end build sheets of their own, for what one formula
 * can't show: totals of totals, ranges that several cells share, circles and very long columns.
 */
import { expect, test } from "vitest";
import { Calculation } from "./calculation.ts";

/**
 * The formulas see this as A1:E5, with the headings in row 1. Days are serial numbers: 46037 is 15
 * January 2026, and 46037.75 is 6 PM on that day. The empty count, the negative price and the
 * mixed case of the states are all relied on below, so a change here moves many expected results.
 */
const trees = [
  ["Tree", "Count", "Price", "Planted", "State"],
  ["Oak", 2, 19.99, 46037, "Done"],
  ["Elm", 1.5, 0.4, 46040, "open"],
  ["Ash", 10, 100, 46100, "done"],
  ["Fir", null, -3, 46037.75, "Open"],
] as const;

/**
 * The formula stands in A6, directly below the table. That is why ROW() is 6 in the cases, and why
 * A6 refers to itself. Of a result with several cells, only the first is returned.
 */
const resultOf = (formula: string) => {
  const sheet = new Calculation([...trees, [{ formula }]]);
  return sheet.valueAt({ column: 1, row: 6 });
};

// Some results need a closer look. The sign binds before the power, so -2^2 is 4, and powers go
// from left to right: 2^3^2 is 8^2. From D4 back to D2 are 64 days, nine weeks and a Thursday, so
// 46 working days; of the holidays, 46037 counts once though it is listed twice, and the other two
// fall on a weekend, which gives -45. DATE(1900,2,29) is day 60, and 60 + 100 is 160. SUMIF with
// only B2 to add up still reads as far as the tested range: 2 + 10.
test.each([
  ["-2^2", 4],
  ["2^3^2", 64],
  ["5*10%", 0.5],
  ["0.1+0.2=0.3", true],
  ["99.99999999999994=100", false],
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
  ['TEXT(D2,"TT.MM.JJJJ ""um"" hh:mm")', "15.01.2026 um 00:00"],
  ['TEXT(D2,"jj-mm-aaaa")&TEXT(D2,"m-d(aaaa)")', "15-01-20261-15(木曜日)"],
  ['TEXT(D2,"d ""de"" mmmm ""de"" aaaa h:mm AM/PM")', "15 de January de 2026 12:00 AM"],
  ['TEXT(D2,"aaaammdd")', "20260115"],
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
  // Only the first of several wishes reads the whole range.
  ['SUM(COUNTIF({"5",5,"a",5.5,"A"},{"a","5",5,"=5.5","a*"}))', 2 + 2 + 1 + 1 + 2],
  ['SUM(SUMIFS(C2:C5,E2:E5,{"x","done","open"},B2:B5,">1"))', 120.39],
  ['SUM(MATCH({"ash","F?r","Oak"},A2:A5,0))', 3 + 4 + 1],
  ['"1234"+"50%"', 1234.5],
  ['COUNT(DATEVALUE("2026-12-01"))+COUNT("2026-13-01")', 1],
  ['COUNTIF(D2:D5,">=2026-01-18")', 2],
  ['COUNTIFS(D2:D5,">=1/1/2026",D2:D5,"<18.01.2026")', 2],
  ['COUNTIF(D2:D5,"1/15/2026")', 1],
  ['COUNTIF(E2:E5,"1/2/2026")', 0],
  ['COUNTIF({1,1.1,"1.1.2"},"1.1.2")', 1],
  ['YEAR("2026-01-15")', 2026],
  ['LEFT("Oak",-1)', { error: "#VALUE!" }],
  ['"x"&10^21', "x1E+21"],

  ["WORKDAY(DATE(2024,2,28),2,DATE(2024,2,29))", 45355],
  ['WORKDAY.INTL(DATE(2024,3,1),-3,"0000011")', 45349],
  ["NETWORKDAYS.INTL(DATE(2024,1,1),DATE(2024,1,31),11)", 27],
  ["TIME(25,30,0)", 0.0625],
  ["HOUR(TIME(13,45,59))*100+SECOND(TIME(13,45,59))", 1359],
  ['DATEDIF(DATE(2024,1,20),DATE(2024,3,10),"md")', 19],
  ['DATEDIF(DATE(2024,2,29),DATE(2026,2,28),"y")', 1],
  ["YEARFRAC(DATE(2024,1,31),DATE(2024,7,31))", 0.5],
  ["EOMONTH(DATE(2024,1,31),1)", 45351],
  ["DAY(60)+MONTH(F9)", 30],
  ["YEAR(-1)", { error: "#NUM!" }],
  ['SWITCH(B2,1,"one",2,"two","many")', "two"],
  ['SWITCH("x",1,"one")', { error: "#N/A" }],
  ['REPT("ab",3)&PROPER("o\'neil STREET")', "abababO'Neil Street"],
  ['UPPER("Straße")', "STRAßE"],
  ['REPLACE("2026-01",6,2,"12")', "2026-12"],
  ['NUMBERVALUE("1.234,5%",",",".")', 12.345],
  ['FIXED(-1234.567,1)&CHAR(65)&CHAR(150)&CODE("é")', "-1,234.6A–233"],
  ['TEXTBEFORE("a-b-c","-",-1)&TEXTAFTER("a-b-c","-")', "a-bb-c"],
  ['DATEVALUE("2024-02-29")+TIMEVALUE("6:00 PM")', 45351.75],
  ["ROUND(PMT(0.05/12,360,-100000),2)", 536.82],
  ["ROUND(IPMT(0.01,2,12,1000)+PPMT(0.01,2,12,1000),4)", -88.8488],
  ["ROUND(IRR({-100;60;60}),4)", 0.1307],
  ["ROUND(NPV(0.1,110,121),6)", 200],
  ["ROUND(RATE(12,-10,100),6)", 0.029229],
  ["ROUND(XIRR({-100;110},{45000;45365}),6)", 0.1],
  ["LOOKUP(2.5,{1,2,3},{10,20,30})", 20],
  ["XMATCH(3,{1,2,4},-1)", 2],
  ["SUM(OFFSET(B2,1,0,2,2))", 111.9],
  ['SUM(INDIRECT("B"&1+2&":C4"))', 111.9],
  ['INDIRECT("B2 C")', { error: "#REF!" }],
  ['SUM(FILTER(B2:B5,E2:E5="done"))', 12],
  ['TEXTJOIN("",TRUE,SORT(UNIQUE(LEFT(E2:E5,1)),1,-1))', "oD"],
  ["SUM(LARGE(C2:C5,{1,2}))", 119.99],
  ["PERCENTRANK({1,2,3,4},3)", 0.666],
  ["PERCENTRANK({1,2,3,4},3,1)", 0.6],
  ["SUMPRODUCT((MONTH(D2:D5)=1)*C2:C5)", 17.39],
  ['SUM(IF(E2:E5="done",B2:B5))', 12],
  ['VLOOKUP("done",CHOOSE({1,2},E2:E5,A2:A5),2,FALSE)', "Oak"],
  ["LET(net,B2*C2,rate,0.5,net*rate)", 19.99],
  ["IF(B2=2,#N/A,1)", { error: "#N/A" }],
  ["AGGREGATE(9,6,B2:B5)+QUOTIENT(7,2)+MROUND(7,5)", 21.5],
  ['CONVERT(10,"km","mi")&CONVERT(100,"C","F")', "6.21371192237334212"],
  ['DEC2HEX(-2)&HEX2DEC("FF")', "FFFFFFFFFE255"],
  ["ROUND(BINOM.DIST(2,4,0.5,TRUE)+POISSON.DIST(0,1,FALSE),4)", 1.0554],
  ["SUM(TREND({2;4;6},{1;2;3},{4;5}))", 18],
  ["SUM(GROWTH({2,4,8},,{4,5}))", 48],
  ["MOD(5.3,0.1)+MOD(-7,3)", 2],
  ["MOD(1234567890123428,97)", 1],
  ['TEXTJOIN(" ",TRUE,SORT({"Zoe";"Émile";"Ann"}))', "Ann Émile Zoe"],
  ["DATE(1900,2,29)+DATE(1900,1,100)", 160],
  ["SUMPRODUCT(B2:B5,C2:C4)", { error: "#VALUE!" }],
  ['TEXT("Oak","-@-")&TEXT(1.23456789,"General"" m""")', "-Oak-1.23456789 m"],
  ['TEXT(TRUE,"0.0")&TEXT(FALSE,";;;-@-")', "TRUE-FALSE-"],
  ['TEXT("12","0.0")&TEXT("007","@")&TEXT(5,"")', "12.0007"],
  ['ROUND(NORM.S.DIST(1.96,TRUE),6)&""', "0.975002"],
])("%s", (formula, expected) => {
  // Errors are objects, so they are compared by content. Numbers have to agree exactly, which is
  // why several formulas round their own result.
  expect(resultOf(formula)).toEqual(expected);
});

/**
 * Text to be put into formulas as two arguments. Both lists hold nine numbers, as the paired test
 * needs a partner for each.
 */
const samples = "{3,4,5,8,9,1,2,4,5},{6,19,3,2,14,4,5,17,1}";

// Where a function returns several numbers, they are multiplied by different weights before they
// are summed. Two coefficients in the wrong order would then change the sum, which a plain SUM
// wouldn't show.
test.each([
  [`T.TEST(${samples},2,1)`, 0.196015784925],
  [`T.TEST(${samples},2,2)`, 0.19199588676],
  [`T.TEST(${samples},1,3)`, 0.101146961684],
  [`F.TEST(${samples})`, 0.012763404752],
  [`STEYX(${samples})`, 2.768704765439],
  ["CHISQ.TEST({58,35;11,25;10,23},{45.35,47.65;17.56,18.44;16.09,16.91})", 0.000308192017],
  ["Z.TEST({3,6,7,8,6,5,4,2,1,9},4)", 0.090574196851],
  ["CONFIDENCE.T(0.05,1,50)", 0.284196855496],
  ["T.DIST(-1.2,7,TRUE)", 0.134585968414],
  ["T.DIST(1.2,7,FALSE)", 0.18216857419],
  ["TDIST(1.959999998,60,2)", 0.054644929976],
  ["T.INV(0.05,12)", -1.782287555649],
  ["T.INV.2T(0.05,5)", 2.570581835636],
  ["CHISQ.DIST.RT(18.307,10)", 0.050000589091],
  ["CHISQ.DIST(3,4,TRUE)", 0.442174599629],
  ["CHISQ.DIST(3,4,FALSE)", 0.167347620111],
  ["CHISQ.INV(0.3,3)", 1.423652243035],
  ["CHIINV(0.05,10)", 18.307038053275],
  ["F.DIST.RT(15.2068649,6,4)", 0.009999999952],
  ["F.DIST(2,3,9,TRUE)", 0.815392681591],
  ["F.DIST(2,3,9,FALSE)", 0.147819820529],
  ["F.INV(0.2,3,9)", 0.335804264783],
  ["FINV(0.01,6,4)", 15.206864861157],
  // Both slopes, in reverse, and where the plane begins.
  ["SUM(LINEST({9;8;18;24},{1,2;2,1;3,4;5,5})*{1,10,100})", 205.734042553191],
  ["SUM(TREND({9,8,18,24},{1,2,3,5;2,1,4,5},{1,0;1,0}))", 8.159574468085],
  ["SUM(LINEST({1;3;2;5},{1;2;3;4},TRUE,TRUE)*{1,2;3,4;5,6;7,8;9,10})", 147.599828765802],
])("%s is as tables of statistics have it", (formula, expected) => {
  // Allows a difference of less than 0.000000000005, about what the twelve decimals above can
  // tell.
  expect(resultOf(formula)).toBeCloseTo(expected, 11);
});

// These throw instead of giving an error value, since no stored result is there to fall back on.
// 1/2/2026 may be in January or February, unlike 1/15/2026 above, which has only one reading. Each
// SEQUENCE is small enough by itself, but the column times the row would make 10,000,000,000
// cells, and eachOf refuses that before it builds any.
test.each([
  ["A6+1", /refers to itself/],
  ["SUMME(B2:B3)", /SUMME is not known/],
  ["SUM(B2:B3", /missing/],
  ["B2 B3", /out of place/],
  ['DATEVALUE("1/2/2026")', /isn't read alike everywhere/],
  ['COUNTIF(D2:D5,">1/2/2026")', /isn't read alike everywhere/],
  ['SUMIF(D2:D5,"1/2/2026",B2:B5)', /isn't read alike everywhere/],
  ['"1,234"+1', /isn't read alike everywhere/],
  ["SEQUENCE(100000)*SEQUENCE(1,100000)", /too many cells/],
])("why %s has no result", (formula, reason) => {
  // The call is wrapped in a function, so that expect can catch what it throws. The patterns match
  // only a part of the message.
  expect(() => resultOf(formula)).toThrow(reason);
});

test("a subtotal leaves out those that it covers", () => {
  // The formulas land in A3 and A4. A3 is 2 + 3 = 5; the range of A4 includes A3, but has to pass
  // over it, or the result would be 10 instead of 5.
  const formulas = ["SUBTOTAL(9,A1:A2)", "SUBTOTAL(9,A1:A3)"].map((formula) => [{ formula }]);
  expect(new Calculation([[2], [3], ...formulas]).valueAt({ column: 1, row: 4 })).toBe(5);
});

test("each of many cells finds a number, whatever its last digits are", () => {
  // Three cells ask for the same range, so the later ones can be served from what cellsOf has
  // kept, and have to find the same place.
  const formulas = [1, 2, 3].map(() => [{ formula: "MATCH(123456789,A1:B1,0)" }]);
  // The product is reckoned in binary fractions and needn't be exactly 123456789, yet B1 has to
  // match.
  const sheet = new Calculation([[5, 1234567.89 * 100], ...formulas]);
  expect([2, 3, 4].map((row) => sheet.valueAt({ column: 1, row }))).toEqual([2, 2, 2]);
});

test("a text of many digits is soon known not to be a number", () => {
  // To try each part of it takes longer than any test may.
  const sheet = new Calculation([[`${"1".repeat(1_000_000)}x`, { formula: "ISERROR(A1+1)" }]]);
  // Adding 1 to a text that is no number gives an error, which ISERROR makes true. Were the digits
  // read as a number, this would be false.
  expect(sheet.valueAt({ column: 2, row: 1 })).toBe(true);
});

test("cells that refer to each other end", () => {
  const sheet = new Calculation([[{ formula: "B1" }, { formula: "A1" }]]);
  // Computing B1 leads to A1 and back to B1, where the mark that valueAt sets before it computes
  // is found.
  expect(() => sheet.valueAt({ column: 2, row: 1 })).toThrow(/refers to itself/);
  // By now A1 has been tried on the way from B1, so this also checks that the reason is remembered
  // for each cell of the circle.
  expect(() => sheet.valueAt({ column: 1, row: 1 })).toThrow(/refers to itself/);
});

test("a long column in which each cell needs the next one is computed from its end", () => {
  // A1 holds A2+1, and so on down to A20000, which needs the 1 in A20001. The top is therefore 1 +
  // 20,000.
  const rows = Array.from({ length: 20_000 }, (_, row) => [{ formula: `A${row + 2}+1` }]);
  const sheet = new Calculation([...rows, [1]]);
  // From the bottom up, each cell finds the one below it already computed. Starting with A1
  // instead would nest the calls through all 20,000 formulas.
  sheet.computeUpwards();
  expect(sheet.valueAt({ column: 1, row: 1 })).toBe(20_001);
});
