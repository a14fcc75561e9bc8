export { AgentHost, type OwnProgram } from "./agent-host.ts";
export { type Deed, deedOf } from "./deed.ts";
export { isInside, readPlainFile, truePath, wholePath, writeWhole } from "./folder.ts";
export { knownPrograms, programSettings, projectGuides } from "./known-programs.ts";
export { startCommand } from "./lifeline.ts";
export { findCommand, isOpenToOthers, type Surroundings } from "./surroundings.ts";
export * from "./talk.ts";
