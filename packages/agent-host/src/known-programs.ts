// The agent programs that are looked for. All of them speak the Agent Client Protocol,
// by themselves or through the adapter that their makers or others publish for them.

export interface KnownProgram {
  readonly id: string;
  readonly name: string;
  /** The first of these that the person has is started. */
  readonly ways: readonly WayToStart[];
  readonly versionArgs: readonly string[];
  /** What makes it ask before it acts, where it wouldn't by itself. */
  readonly surroundings?: Readonly<Record<string, string>>;
  /** The session mode in which it asks. */
  readonly askingMode?: string;
  /** It takes a file that we don't find for one that can't be written. */
  readonly keepsFiles?: true;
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

const way = (command: string, ...args: string[]): WayToStart => ({ command, args });
const versionArgs = ["--version"];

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
    ways: [way("codex-acp"), { ...way("codex"), adapter: "@agentclientprotocol/codex-acp@2.13.0" }],
    versionArgs,
    askingMode: "read-only",
  },
  {
    id: "gemini",
    name: "Gemini CLI",
    ways: [way("gemini", "--experimental-acp")],
    versionArgs,
    keepsFiles: true,
  },
  {
    id: "opencode",
    name: "OpenCode",
    ways: [way("opencode", "acp")],
    versionArgs,
    surroundings: {
      OPENCODE_PERMISSION: JSON.stringify({
        edit: "ask",
        bash: "ask",
        webfetch: "ask",
        external_directory: "ask",
      }),
    },
  },
  { id: "goose", name: "Goose", ways: [way("goose", "acp")], versionArgs },
  {
    id: "qwen",
    name: "Qwen Code",
    ways: [way("qwen", "--experimental-acp")],
    versionArgs,
    keepsFiles: true,
  },
  { id: "copilot", name: "Copilot CLI", ways: [way("copilot", "--acp")], versionArgs },
];
