// What agents may do on this computer without asking: what the person set for all of it,
// and what they allowed in this conversation. Some places are asked about every time.

import { homedir } from "node:os";
import { posix } from "node:path";
import type { CoreBase } from "../core-base.ts";
import { type Asking, isAllowed } from "../teammates/grants.ts";
import type { ComputerWish } from "../teammates/minds/mind.ts";
import { accessOf } from "./access.ts";
import { linkOf } from "./links.ts";

const readingTools: readonly string[] = ["read", "list_dir", "search_files"];

export function isAllowedAhead(core: CoreBase, asking: Asking, wish: ComputerWish): boolean {
  if (isProtected(wish, core.config.v2DataDir)) return false;
  const link = linkOf(core.store, asking.conversation.workspace_id);
  const access = link ? accessOf(core.store, link.account_id) : "ask";
  return (
    access === "all" ||
    (access === "read" && readingTools.includes(wish.tool)) ||
    isAllowed(core.store, asking, wish)
  );
}

/** Of the system, and where people keep their keys. */
const protectedPlaces =
  /(?:^|[\s"'=:(.])(?:\/private)?\/(?:etc|boot|usr|bin|sbin|lib|dev|proc|sys|System|Library)\b|(?:^|[\s"'=:(~/])\.(?:ssh|gnupg|aws|kube|docker|netrc|config|local\/share\/keyrings|bashrc|zshrc|profile|bash_profile)\b|[A-Z]:\\Windows\b|\bsudo\b/i;

/** Looked for where something is done, and not in what is written. */
export function isProtected({ input }: Pick<ComputerWish, "input">, ownFolder: string): boolean {
  const { path, paths, command, cwd, stdin } = input;
  return [path, paths, command, cwd, stdin].flat().some((value) => {
    const place = withoutDetours(String(value ?? ""));
    return place.includes(ownFolder) || protectedPlaces.test(place.replace(homedir(), "~"));
  });
}

/** "/srv//x/../key" is "/srv/key". */
const withoutDetours = (text: string) =>
  text.replace(/[^\s"'=:()]+/g, (word) => posix.normalize(word));
