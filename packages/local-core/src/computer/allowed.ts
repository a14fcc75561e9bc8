// What agents may do on this computer without asking: what the person set for all of it,
// and what they allowed in this conversation. Some places are asked about every time.

import { posix, win32 } from "node:path";
import type { CoreBase } from "../core-base.ts";
import { type Asking, isAllowed } from "../teammates/grants.ts";
import type { ComputerWish } from "../teammates/wish.ts";
import { accessOf } from "./access.ts";
import { linkOf } from "./linked-computers.ts";
import { isHome, isProtectedPlace, reachesProtected } from "./protected-places.ts";

export const readingTools: readonly string[] = ["read", "list_dir", "search_files"];

/** Undefined where the person has yet to say. */
export function answerAhead(
  { store, config }: Pick<CoreBase, "store" | "config">,
  asking: Asking,
  wish: ComputerWish,
): boolean | undefined {
  const { conversation, ownerId } = asking;
  // Nobody but its owner says what happens on a computer.
  if (linkOf(store, conversation.workspace_id)?.account_id !== ownerId) return false;
  const access = accessOf(store, ownerId);
  const isAhead =
    access === "all" ||
    (access === "read" && readingTools.includes(wish.tool)) ||
    isAllowed(store, asking, wish);
  return isAhead && !isProtected(wish, config.v2DataDir) ? true : undefined;
}

/** Looked for where something is done, and not in what is written. */
export function isProtected({ input }: Pick<ComputerWish, "input">, ownFolder: string): boolean {
  const { path, paths, folder, cwd, content: _, old_text: _old, new_text: _new, ...rest } = input;
  const places = textsIn([path, paths, folder, cwd])
    .flatMap((text) => text.split("\n"))
    .map(placeOf);
  const from = typeof cwd === "string" ? cwd : undefined;
  return (
    places.some((place) => isProtectedPlace(place, ownFolder)) ||
    // Whoever searches a whole home finds what it hides.
    (rest.pattern !== undefined && places.some(isHome)) ||
    textsIn(rest).some((text) => reachesProtected(text, from, ownFolder))
  );
}

/** Others lie in the folder of the agent, wherever that is. */
function placeOf(told: string): string {
  const path = told.trim();
  // Only the tool knows where such a path begins.
  if (/^(?:[~$%]|file:)/i.test(path)) return "/";
  return posix.isAbsolute(path) || win32.isAbsolute(path) ? path : `/tmp/${path}`;
}

/** Finds all texts in a value, however deep they lie. */
function textsIn(value: unknown): readonly string[] {
  const texts: string[] = [];
  const left = [value];
  while (left.length > 0) {
    const one = left.pop();
    if (typeof one === "string") texts.push(one);
    else if (typeof one === "object" && one !== null)
      for (const part of Object.values(one)) left.push(part);
  }
  return texts;
}
