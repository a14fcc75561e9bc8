// Directions of text in sections and cells. The newer names mean the same as the older
// ones, in the order in which they are listed here.

import type { TextDirection } from "@orvane/core/models/word-section";
import { oneOf } from "../../drawing/measures.ts";

const directions = ["lrTb", "tbRl", "btLr", "lrTbV", "tbRlV", "tbLrV"] as const;
const newerNames: readonly string[] = ["tb", "rl", "lr", "tbV", "rlV", "lrV"];

export function readTextDirection(value: string | undefined): TextDirection | undefined {
  return oneOf(value, directions) ?? directions[newerNames.indexOf(value ?? "")];
}
