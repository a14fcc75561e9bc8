export { ModelServers } from "./model-servers.ts";
export * from "./talk.ts";
