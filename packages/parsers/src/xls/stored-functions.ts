// The functions that formulas call by number: those that can be computed. Some always take as
// many operands, which is not stored with them then.

export interface StoredFunction {
  readonly name: string;
  /**
   * Missing where the call itself tells its number of operands. Zero is a count like others, as
   * for TRUE, so test for undefined and not for falsehood.
   */
  readonly count?: number;
}

/**
 * Each entry is a number, a name and perhaps a count, with exactly one space between them; line
 * breaks may stand only behind commas.
 */
const listed = `0 COUNT, 1 IF, 2 ISNA 1, 3 ISERROR 1, 4 SUM, 5 AVERAGE, 6 MIN, 7 MAX, 8 ROW,
9 COLUMN, 12 STDEV, 20 SQRT 1, 24 ABS 1, 25 INT 1, 26 SIGN 1, 27 ROUND 2, 29 INDEX, 31 MID 3,
32 LEN 1, 33 VALUE 1, 34 TRUE 0, 35 FALSE 0, 36 AND, 37 OR, 38 NOT 1, 39 MOD 2, 48 TEXT 2, 59 PMT,
64 MATCH, 65 DATE 3, 67 DAY 1, 68 MONTH 1, 69 YEAR 1, 70 WEEKDAY, 71 HOUR 1, 72 MINUTE 1, 74 NOW 0,
76 ROWS 1, 77 COLUMNS 1, 82 SEARCH, 101 HLOOKUP, 102 VLOOKUP, 112 LOWER 1, 113 UPPER 1, 115 LEFT,
116 RIGHT, 117 EXACT 2, 118 TRIM 1, 120 SUBSTITUTE, 124 FIND, 126 ISERR 1, 127 ISTEXT 1,
128 ISNUMBER 1, 129 ISBLANK 1, 169 COUNTA, 183 PRODUCT, 190 ISNONTEXT 1, 197 TRUNC, 198 ISLOGICAL 1,
212 ROUNDUP 2, 213 ROUNDDOWN 2, 216 RANK, 221 TODAY 0, 227 MEDIAN, 228 SUMPRODUCT, 285 FLOOR 2,
288 CEILING 2, 325 LARGE 2, 326 SMALL 2, 336 CONCATENATE, 337 POWER 2, 344 SUBTOTAL, 345 SUMIF,
346 COUNTIF 2, 347 COUNTBLANK 1, 359 HYPERLINK`;

const functions: ReadonlyMap<number, StoredFunction> = new Map(
  listed.split(/,\s*/).map((entry) => {
    // "27 ROUND 2" becomes 27 with the name ROUND and the count 2, while "4 SUM" gets no count
    // key.
    const [number, name = "", count] = entry.split(" ");
    return [Number(number), { name, ...(count !== undefined && { count: Number(count) }) }];
  }),
);

/**
 * Numbers that are not listed give undefined, which callers have to expect.
 */
export const storedFunction = (number: number): StoredFunction | undefined => functions.get(number);
