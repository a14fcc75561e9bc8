// The texts that an agent reads at the start of every conversation.

export const MEMORY_INDEX = "memory/MEMORY.md";

/** The files that make an agent who it is, with the text that explains each. */
export const identityFiles = [
  { path: "SOUL.md", help: "settings_files_help_soul", asset: "soul" },
  { path: "USER.md", help: "settings_files_help_user", asset: "user" },
  { path: "AGENTS.md", help: "settings_files_help_agents", asset: "agents" },
  { path: "TOOLS.md", help: "settings_files_help_tools", asset: "tools" },
  { path: MEMORY_INDEX, help: "settings_files_help_memory", asset: "memory" },
] as const;

export type IdentityPath = (typeof identityFiles)[number]["path"];

export function isMemoryEntry(path: string): boolean {
  return path.startsWith("memory/") && path !== MEMORY_INDEX;
}
