// Characters that Unicode has a second time, in the form they take in vertical text.

import { verticalFormPairs } from "./vertical-forms-data.ts";

let forms: ReadonlyMap<number, number> | undefined;

export function verticalFormOf(codePoint: number): number | undefined {
  forms ??= new Map(
    Array.from(verticalFormPairs.match(/../gu) ?? [], (pair) => [
      pair.codePointAt(0)!,
      pair.codePointAt(1)!,
    ]),
  );
  return forms.get(codePoint);
}
