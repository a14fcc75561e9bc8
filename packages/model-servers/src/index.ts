export { UnreadableSettings } from "./change-settings.ts";
export { mostUsageOfSpeech } from "./judged-usage.ts";
export { type LentServer, ModelServers } from "./model-servers.ts";
export { canBeSeen, pictureParts } from "./pictures.ts";
export * from "./talk.ts";
export { ThinkingAloud } from "./thinking-aloud.ts";
