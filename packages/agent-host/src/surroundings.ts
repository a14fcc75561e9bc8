// The environment in which a person's own programs run. A desktop starts applications
// with a short PATH, so the login shell is asked for the real one. Nothing that is this
// application's business goes along.

import { spawn } from "node:child_process";
import { accessSync, constants, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

export type Surroundings = Readonly<Record<string, string>>;

/** These may belong to whoever has set up the computer. */
const sharedFolders = ["/usr/local/bin", "/opt/homebrew/bin", "/home/linuxbrew/.linuxbrew/bin"];

const SHELL_LIMIT_MS = 8000;
const MARK = "\u001e";
/** Names that belong to this application, and to the package manager that may have started it. */
const OWN_NAMES = /^(?:ORVANE_|npm_|NODE_(?:OPTIONS|CHANNEL_FD|ENV)$|INIT_CWD$)/i;

/** Where installers put programs without telling every shell. */
const usualFolders = [
  ".local/bin",
  ".npm-global/bin",
  ".bun/bin",
  ".cargo/bin",
  ".opencode/bin",
  ".claude/local",
].map((folder) => join(homedir(), folder));

export async function personSurroundings(own = process.env): Promise<Surroundings> {
  const given = withoutOwnNames(own);
  const asked = process.platform === "win32" ? {} : await askLoginShell(given);
  const folders = [asked.PATH, given.PATH, ...usualFolders, ...sharedFolders]
    .flatMap((path) => path?.split(delimiter) ?? [])
    .filter((folder) => folder !== "" && !folder.includes("node_modules"));
  return {
    ...given,
    ...withoutOwnNames(asked),
    PATH: [...new Set(folders)].join(delimiter),
  };
}

function withoutOwnNames(environment: NodeJS.ProcessEnv): Record<string, string> {
  const kept = Object.entries(environment).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !OWN_NAMES.test(entry[0]),
  );
  return Object.fromEntries(kept);
}

/** Whatever the shell's start-up files print stands outside the marks. */
function askLoginShell(environment: Surroundings): Promise<NodeJS.ProcessEnv> {
  const shell = environment.SHELL ?? "/bin/sh";
  const tell = `"${process.execPath}" -p 'const mark = "\\u001e"; mark + JSON.stringify(process.env) + mark'`;
  const child = spawn(shell, ["-ilc", tell], {
    env: environment,
    stdio: ["ignore", "pipe", "ignore"],
    // An interactive shell that has a session of its own can't take the terminal away.
    detached: true,
    timeout: SHELL_LIMIT_MS,
    killSignal: "SIGKILL",
  });
  let printed = "";
  child.stdout.on("data", (text) => {
    printed += text;
  });
  return new Promise((resolve) => {
    child.on("error", () => resolve({}));
    child.on("close", () => {
      try {
        resolve(JSON.parse(printed.split(MARK)[1] ?? "{}") as NodeJS.ProcessEnv);
      } catch {
        resolve({});
      }
    });
  });
}

/**
 * The first file of this name that the person's shell would run. Nobody has to ask for a program
 * before we look at it, so that none counts which another person of the computer has put there.
 */
export function findCommand({ PATH = "" }: Surroundings, name: string): string | undefined {
  const endings = process.platform === "win32" ? [".exe", ".cmd", ".bat"] : [""];
  return PATH.split(delimiter)
    .filter((folder) => !isOpenToOthers(folder))
    .flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
    .find(isExecutable);
}

const WRITABLE_BY_ALL = 0o002;

/**
 * Whether a folder is another person's or everybody's, or can't be looked at. Administrators write
 * where they like. In a container, the home may have another owner: what they put there runs with
 * each login shell anyway.
 */
export function isOpenToOthers(folder: string): boolean {
  const own = process.getuid?.();
  if (own === undefined) return false;
  try {
    const { uid, mode } = statSync(folder);
    if ((mode & WRITABLE_BY_ALL) !== 0) return true;
    const isTrusted = uid === own || uid === 0 || sharedFolders.includes(folder);
    return !isTrusted && uid !== statSync(homedir()).uid;
  } catch {
    return true;
  }
}

export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
