// Whether a text is written in the script for which a font substitution was made.
// Decided grapheme cluster by grapheme cluster, so that the spaces, digits and
// marks around the letters of a script neither prove nor hide it.

import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";

export const substitutionScripts: readonly string[] = Object.freeze(["arabic"]);

/**
 * "proof" shows the script, "extension" is shared with other scripts, "neutral"
 * says nothing, "other" belongs to another script.
 */
export type ScriptClusterClass = "proof" | "extension" | "neutral" | "other";

export interface ScriptCluster {
  readonly start: number;
  readonly end: number;
  readonly cls: ScriptClusterClass;
  /** Whether a substitute for the script may draw this cluster. */
  readonly inScope: boolean;
}

/** "any": the script occurs; any other value: and no other script does. */
export type ScriptConditionMode = "any" | "exclusive";

export function substitutionApplies(
  rule: { readonly script?: string | undefined },
  text: string,
  mode: ScriptConditionMode,
): boolean {
  return rule.script === undefined || scriptConditionHolds(rule.script, text, mode);
}

export function scriptConditionHolds(
  script: string,
  text: string,
  mode: ScriptConditionMode,
): boolean {
  const classes = classifyScriptClusters(script, text).map(({ cls }) => cls);
  return classes.includes("proof") && (mode === "any" || !classes.includes("other"));
}

/** `test` may refuse a cluster of the script, for instance when a face cannot draw it. */
export function classifyScriptClusters(
  script: string,
  text: string,
  test?: (start: number, end: number) => boolean,
): ScriptCluster[] {
  if (text === "") return [];
  const boundaries = [0, ...graphemeClusterOffsets(text), text.length];
  const clusters = boundaries.slice(1).map((end, index) => {
    const start = boundaries[index]!;
    const own = classOfCluster(script, text.slice(start, end));
    const isRefused = (own === "proof" || own === "extension") && test?.(start, end) === false;
    return { start, end, cls: isRefused ? ("other" as const) : own };
  });
  return withScope(clusters);
}

/** A substitution covers the runs between other scripts that hold a proof. */
function withScope(clusters: readonly Omit<ScriptCluster, "inScope">[]): ScriptCluster[] {
  const scoped: ScriptCluster[] = [];
  for (let start = 0; start < clusters.length; start = scoped.length) {
    let end = start;
    while (end < clusters.length && clusters[end]!.cls !== "other") end += 1;
    const run = clusters.slice(start, end);
    const hasProof = run.some(({ cls }) => cls === "proof");
    let inScope = false;
    for (const cluster of run) {
      inScope = hasProof && (cluster.cls !== "neutral" || inScope);
      scoped.push({ ...cluster, inScope });
    }
    const other = clusters[end];
    if (other) scoped.push({ ...other, inScope: false });
  }
  return scoped;
}

const unseen = /[\p{White_Space}\p{Cf}]/u;
const arabicLetter = /(?=\p{L})\p{Script=Arabic}/u;
const sharedWithArabic = /\p{Script_Extensions=Arabic}/u;
const mark = /\p{M}/u;

function classOfCluster(script: string, cluster: string): ScriptClusterClass {
  if (script !== "arabic") return "neutral";
  for (const character of cluster) {
    if (unseen.test(character)) continue;
    if (arabicLetter.test(character)) return "proof";
    if (sharedWithArabic.test(character)) return mark.test(character) ? "proof" : "extension";
    return mark.test(character) ? "neutral" : "other";
  }
  return "neutral";
}
