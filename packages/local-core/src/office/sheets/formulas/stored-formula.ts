// Formulas as files hold them: with commas, in English, and with a prefix before functions
// that came after the format.

const later =
  /\b(?<!\.)(?:IFS|SWITCH|CONCAT|TEXTJOIN|MAXIFS|MINIFS|XLOOKUP|XMATCH|DAYS|IFNA|XOR|ISOWEEKNUM|NUMBERVALUE|FORMULATEXT|SEQUENCE|UNIQUE|SORTBY|LET|RANDARRAY|STDEV\.[SP]|VAR\.[SP]|RANK\.(?:EQ|AVG)|PERCENTILE\.(?:INC|EXC)|QUARTILE\.(?:INC|EXC)|MODE\.(?:SNGL|MULT)|CEILING\.MATH|FLOOR\.MATH|NETWORKDAYS\.INTL|WORKDAY\.INTL)(?=\()/gi;
const laterWithSheets = /\b(?:FILTER|SORT)(?=\()/gi;

/** Outside of texts, which may hold anything. */
export function outsideTexts(formula: string, change: (part: string) => string): string {
  return formula
    .split(/("(?:[^"]|"")*")/)
    .map((part, index) => (index % 2 === 0 ? change(part) : part))
    .join("");
}

/** Takes the sign of equality away, and the semicolons of countries with decimal commas. */
export function writtenFormula(text: string): string {
  return outsideTexts(text.trim().replace(/^=/, ""), (part) =>
    part.includes("{") ? part : part.replaceAll(";", ","),
  );
}

/** Some write the name of the only sheet before its cells. */
export const withoutSheetName = (formula: string, sheetName: string): string =>
  outsideTexts(formula, (part) =>
    part.replace(
      /'([^']{1,99})'!|(?<![\p{L}\p{N}_])([\p{L}_][\p{L}\p{N}_]{0,40})!/gu,
      (all, ...names) => {
        const name = String(names[0] ?? names[1]).toLowerCase();
        return name === sheetName.toLowerCase() || name === "sheet1" ? "" : all;
      },
    ),
  );

const outside =
  /\b(?:WEBSERVICE|IMAGE|STOCKHISTORY|INDIRECT|DDE|RTD|CALL|REGISTER(?:\.ID)?|IMPORT(?:DATA|FEED|HTML|RANGE|XML))\s*\(|[|[\]\\]/i;

/**
 * It asks other computers, files or programs once the sheet opens. What a model has read may
 * have told it to send something away like that. INDIRECT makes addresses of texts, and some
 * programs take those of other files and servers.
 */
export function reachesOutside(formula: string): boolean {
  let isOutside = false;
  // What counts is the formula as it will stand in the file.
  outsideTexts(storedFormula(formula), (part) => {
    isOutside ||= outside.test(part);
    return part;
  });
  return isOutside;
}

export const storedFormula = (formula: string): string =>
  outsideTexts(formula, (part) =>
    part
      .replace(/_xlfn\.(?:_xlws\.)?/gi, "")
      .replace(later, (name) => `_xlfn.${name.toUpperCase()}`)
      .replace(laterWithSheets, (name) => `_xlfn._xlws.${name.toUpperCase()}`),
  );
