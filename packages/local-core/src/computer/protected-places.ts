// Where agents are asked about every time, whatever was allowed ahead: all that lies outside
// homes and temporary folders, what homes hide, and what tells programs how to behave. That is
// where keys lie, and where things are written that run later. Commands are read word by word.
// They can be written so that nobody sees where they lead: a question is the only sure way, and
// this only a second look.

import { readdirSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { posix } from "node:path";
import { programSettings } from "@orvane/agent-host";

const homes = /^(?:\/home\/[^/]+|\/Users\/[^/]+|\/root|[a-z]:\/Users\/[^/]+)(?=\/|$)/i;
const hidden = /^\/(?:\.[^/]|(?:Library|AppData)(?:\/|$))/i;
const temporary = /^(?:\/private)?\/(?:tmp|var\/tmp|var\/folders)(?:\/|$)/;
/** Devices that keep nothing and have nothing to tell. */
const harmless = /^\/dev\/(?:null|zero|tty|std(?:in|out|err))$/;

export function isProtectedPlace(path: string, ownFolder: string): boolean {
  const place = posix.normalize(slashed(path));
  const isIn = (folder: string) => place === folder || place.startsWith(`${folder}/`);
  if (isIn(slashed(ownFolder))) return true;
  if (place.split("/").some((name) => programSettings.has(name.toLowerCase()))) return true;
  const [own, temporaryFolder] = [slashed(homedir()), slashed(tmpdir())];
  // Some systems have it within the home, and hide it there.
  if (temporaryFolder.startsWith(`${own}/`) && isIn(temporaryFolder)) return false;
  const home = isIn(own) ? own : homes.exec(place)?.[0];
  if (home !== undefined) return hidden.test(place.slice(home.length));
  return !(temporary.test(place) || isIn(temporaryFolder) || harmless.test(place));
}

/** Longer ones are read by nobody, and so aren't allowed ahead. */
const LONGEST_COMMAND = 100_000;
/** They act with other rights, or when the agent is gone. */
const farReaching =
  /^(?:sudo|doas|pkexec|runas|crontab|systemctl|launchctl|schtasks|secret-tool)$/i;
/** Those are words of people, too. */
const farReachingFirst = /^(?:su|at|batch|reg|security)$/i;

/**
 * A part of the path is known to the shell alone. A last part such as in "out/$file" leads
 * nowhere else.
 */
const unknownPath =
  /\$[\w{(][^\s/]{0,200}\/|(?:^|[\s<>=:;,@&|(])(?:[~/\\]|\.)\S{0,200}\$|[)`]\/|%[\w()]{1,99}%[\\/]|\$env:\w{1,99}\\/i;
/** If there are several names in braces, one of them is hidden where they lie. */
const hiddenInBraces = /\/\{(?:[^\s}]{0,200}[,{])?(?:\.|Library|AppData)/i;
/** It names a program, as its mere name would. */
const programFolder =
  /(^|[\n;&|(`]\s{0,9})\/(?:usr\/|usr\/local\/|opt\/homebrew\/)?bin\/(?=[\w.-]+(?:\s|$))/g;
const goesTo = /^(?:cd|pushd|chdir|Set-Location)$/i;
/** They tell no more than names. */
const looksAround =
  /^(?:ls|dir|tree|du|find|fd|stat|echo|open|xdg-open)\s(?!.*\s-(?:delete|exec|ok|f))/;

/** It tells how much room disks have, and nothing of what lies on them. */
const asksForRoom = /^\s*df(?:[ \t]+[-\w./~=]+)*\s*$/;

/** Signs of the shell end a word as blanks do. */
const betweenWords = /[\s<>|;,@{}()&=`]+/;

/** A text that came without a folder stands beside a command, and is none itself. */
export function reachesProtected(
  command: string,
  folder: string | undefined,
  ownFolder: string,
): boolean {
  if (command.length > LONGEST_COMMAND) return true;
  if (asksForRoom.test(command)) return false;
  const text = command
    .replace(/["']/g, "")
    .replace(/(?:\$HOME|\$\{HOME\}|%USERPROFILE%|\$env:USERPROFILE)(?=[\\/\s;&|]|$)/gi, "~")
    .replace(programFolder, "$1");
  if (unknownPath.test(text) || hiddenInBraces.test(text)) return true;
  const first = text.split(/[\n;&|(`{]/).map((part) => part.trim().split(/\s/, 1)[0] ?? "");
  if (first.some((word) => farReachingFirst.test(nameOf(word)))) return true;
  // A stroke to the left parts folders on some systems, and on others means nothing.
  return [slashed(text), text.replaceAll("\\", "")].some((one) => {
    const words = withoutAddresses(one).split(betweenWords);
    const isFarReaching = words.some((word) => farReaching.test(nameOf(word)));
    return (
      isFarReaching ||
      leadsOut(words, folder ?? homedir(), ownFolder) ||
      (folder !== undefined && reachesHome(one, folder, ownFolder))
    );
  });
}

/** Tells whether the path is a whole home folder. */
export function isHome(path: string): boolean {
  const place = posix.normalize(slashed(path)).replace(/\/\**$/, "");
  return place === slashed(homedir()) || homes.exec(place)?.[0] === place;
}

/** Whoever deletes, copies or reads a whole home does so with all that it hides. */
function reachesHome(text: string, folder: string, ownFolder: string): boolean {
  const home = slashed(homedir());
  let from = slashed(folder);
  for (const part of text.split(/[\n;&|(`]/)) {
    const words = part.split(betweenWords).filter(Boolean);
    const [verb = "", ...others] = words;
    const placeOf = (word: string) => {
      const path = word.replace(/^~(?=\/|$)/, home);
      return posix.normalize(path.startsWith("/") ? path : `${from}/${path}`).replace(/\/\**$/, "");
    };
    if (goesTo.test(verb)) {
      from = placeOf(others[0] ?? home);
      continue;
    }
    if (!looksAround.test(`${part.trim()} `) && words.map(placeOf).some(isHome)) return true;
    // What lies hidden there is named without its home.
    if (from === home && others.some((word) => isProtectedPlace(placeOf(word), ownFolder)))
      return true;
  }
  return false;
}

/** "file:" addresses are places, and all others are not. */
const withoutAddresses = (text: string) =>
  text
    .replace(/\bfile:\/{2,3}/gi, " /")
    .replace(/\b[a-z][\w+.-]{1,20}:\/\/[^\s<>|;,@{}()`]*/gi, " ");

function leadsOut(words: readonly string[], folder: string, ownFolder: string): boolean {
  const isProtected = (place: string) => isProtectedPlace(place, ownFolder);
  const [from, home] = [slashed(folder), slashed(homedir())];
  const tops = new Set(readdirSync("/").map((name) => name.toLowerCase()));
  // Only the system makes anything at the very top: what isn't there names no place.
  const isThere = (place: string) => {
    const [, top = ""] = posix.normalize(place).split("/");
    return top === "" || /[*?[\]]/.test(top) || tops.has(top.toLowerCase());
  };
  const moves = words.some((word) => goesTo.test(word));
  let ups = 0;
  for (const word of words) {
    const drive = /(?:^|:)([a-z]:\/.*)$/i.exec(word)?.[1];
    if (drive && isProtected(drive)) return true;
    for (const part of drive ? [] : word.split(":")) {
      // An option may hold its path without a blank between.
      const path = part.replace(/^~(?=\/|$)/, home).replace(/^-[^/]*(?=\/)/, "");
      // The home of somebody else.
      if (path.startsWith("~")) return true;
      ups += path.split("/").filter((step) => step === "..").length;
      if (
        path.startsWith("/")
          ? isThere(path) && isProtected(path)
          : isProtected(posix.join(from, path))
      )
        return true;
      // After a step elsewhere, what is hidden may be the home's.
      if (moves && /^(?:\.\/)*\.[^./]/.test(path)) return true;
    }
  }
  // Each step up may be taken after the others.
  return isProtected(posix.join(from, "../".repeat(ups)));
}

const nameOf = (word: string) => word.slice(word.lastIndexOf("/") + 1);
const slashed = (path: string) => path.replaceAll("\\", "/");
