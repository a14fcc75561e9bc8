export {
  type Account,
  type Beginner,
  type Beginning,
  Connectors,
  type ServerChoice,
} from "./connectors.ts";
export { ConnectorFailure, type ConnectorFailureCode } from "./failure.ts";
export { type KnownServer, knownServers } from "./known-servers.ts";
export { Seal } from "./seal.ts";
export { publicAddresses, readServerAddress } from "./server-address.ts";
export type { AnswerFile, ToolAnswer } from "./tool-answer.ts";
export { type GatewayAddress, type ToolDesk, ToolGateway } from "./tool-gateway.ts";
export { type RemoteTool, stableText } from "./tool-list.ts";
