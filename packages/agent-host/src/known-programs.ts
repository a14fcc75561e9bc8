// The agent programs that are looked for, and all that decides what each may do unasked. They
// speak the Agent Client Protocol, by themselves or through an adapter.
//
// A program is to read nothing outside its agent's folder, and to run nothing at all, before a
// person has seen it on a card. Its own settings see to that here, told in a way that counts more
// than what the person, a project or an archive has set. What it obeys in the agent's folder is
// shown to a person first (`programSettings`). Adapters start in a folder of ours.

import { join } from "node:path";
import { codexConfig, codexLauncherIn, codexMode } from "./codex-launcher.ts";
import { geminiSurroundings } from "./gemini-surroundings.ts";
import { projectGuideIn } from "./project-guide.ts";
import type { Surroundings } from "./surroundings.ts";

export interface KnownProgram {
  readonly id: string;
  readonly name: string;
  /** The first of these that the person has is started. */
  readonly ways: readonly WayToStart[];
  readonly versionArgs: readonly string[];
  /** What makes it ask before it acts, where it wouldn't by itself. `ours`: where adapters start. */
  readonly surroundings?: (ours: string, person: Surroundings) => Surroundings;
  /** The session mode in which it asks. One that has modes, but not this one, isn't used. */
  readonly askingMode?: string;
  /** It takes a file that we don't find for one that can't be written. */
  readonly keepsFiles?: true;
  /**
   * It doesn't see where links lead, and so asks before it reads anything. Where all of that truly
   * lies in the agent's folder, the answer is yes, and no person is troubled.
   */
  readonly asksToRead?: true;
  /** Its commands may go on after an answer. It tells of their end all the same. */
  readonly leavesCommands?: true;
  /** Tried against files and projects that were made to get around the questions. */
  readonly isHeld?: true;
}

export interface WayToStart {
  readonly command: string;
  readonly args: readonly string[];
  /**
   * A package that speaks for the command, in the version that was tried with it: a release of
   * its makers changes nothing on anybody's computer before one of ours.
   */
  readonly adapter?: string;
}

/**
 * In the folder where they work, programs read these before anybody asks them something. They
 * name what is run at once, and what isn't asked about: whoever writes them gets any yes.
 */
export const programSettings: ReadonlySet<string> = new Set([
  ...[".claude", ".mcp.json", ".codex", ".gemini", ".qwen", ".goose", ".copilot"],
  ...[".opencode", "opencode.json", "opencode.jsonc"],
]);

/**
 * Programs send these to their model without a question, also from folders above. A link can make
 * one of any file.
 */
export const projectGuides: ReadonlySet<string> = new Set([
  ...["agents.md", "agents.override.md", "claude.md", "claude.local.md", "gemini.md", "qwen.md"],
  ...["context.md", ".goosehints"],
]);

const way = (command: string, ...args: string[]): WayToStart => ({ command, args });
const versionArgs = ["--version"];

const codexAdapter = "@agentclientprotocol/codex-acp@2.13.0";

export const knownPrograms: readonly KnownProgram[] = [
  {
    id: "claude-code",
    name: "Claude Code",
    ways: [
      way("claude-agent-acp"),
      way("claude-code-acp"),
      { ...way("claude"), adapter: "@agentclientprotocol/claude-agent-acp@0.101.0" },
    ],
    versionArgs,
  },
  {
    id: "codex",
    name: "Codex",
    // An adapter of another version might not hand on what holds Codex.
    ways: ["codex", "codex-acp"].map((command) => ({ ...way(command), adapter: codexAdapter })),
    versionArgs,
    // In its own modes, commands that only read do so anywhere, unasked.
    surroundings: (ours) => ({
      CODEX_PATH: codexLauncherIn(ours),
      CODEX_CONFIG: codexConfig,
      // It asks Git for changes by itself, and a project can name programs that Git runs then. Its
      // commands don't get this, and find the project's history.
      GIT_DIR: join(ours, "no-history"),
    }),
    askingMode: codexMode,
    leavesCommands: true,
    isHeld: true,
  },
  {
    id: "gemini",
    name: "Gemini CLI",
    ways: [way("gemini", "--experimental-acp")],
    versionArgs,
    surroundings: (_ours, person) => geminiSurroundings(person),
    // A person may have set another one for the terminal, in which it edits unasked.
    askingMode: "default",
    keepsFiles: true,
    isHeld: true,
  },
  {
    id: "opencode",
    name: "OpenCode",
    ways: [way("opencode", "acp")],
    versionArgs,
    surroundings: (ours) => ({
      // The last rule that fits counts. What isn't named here may come with the next release.
      OPENCODE_PERMISSION: JSON.stringify({
        "*": "ask",
        // These only plan, or read what the person has written for it.
        todowrite: "allow",
        todoread: "allow",
        skill: "allow",
        // Whoever it sends off asks nobody that we could hear, and waits for ever.
        task: "deny",
        // Our own tools ask by themselves.
        "orvane_*": "allow",
      }),
      // It would take settings and plugins from every folder above, too.
      OPENCODE_DISABLE_PROJECT_CONFIG: "1",
      OPENCODE_CONFIG_CONTENT: JSON.stringify({
        // Both run programs that a project brings along.
        lsp: false,
        formatter: false,
        instructions: [projectGuideIn(ours)],
      }),
    }),
    asksToRead: true,
    isHeld: true,
  },
  { id: "goose", name: "Goose", ways: [way("goose", "acp")], versionArgs },
  {
    id: "qwen",
    name: "Qwen Code",
    ways: [way("qwen", "--experimental-acp")],
    versionArgs,
    askingMode: "default",
    keepsFiles: true,
  },
  { id: "copilot", name: "Copilot CLI", ways: [way("copilot", "--acp")], versionArgs },
];
