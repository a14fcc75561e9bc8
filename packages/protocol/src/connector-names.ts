/** Apps that can be connected without an address. Other names with "mcp_" are of people's own servers. */
export const appConnectors = ["mcp_linear", "mcp_notion", "mcp_sentry", "mcp_stripe"] as const;
