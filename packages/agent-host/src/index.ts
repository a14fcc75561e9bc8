export { AgentHost, type OwnProgram } from "./agent-host.ts";
export { isInside } from "./folder.ts";
export { knownPrograms } from "./known-programs.ts";
export type { Surroundings } from "./surroundings.ts";
export * from "./talk.ts";
