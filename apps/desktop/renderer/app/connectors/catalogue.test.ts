import type { ConnectorAccount } from "@orvane/protocol/records/connectors";
import { expect, test } from "vitest";
import {
  accountDisplayName,
  connectorDisplayName,
  groupConnectorsByCategory,
  mergeConnectorCatalog,
} from "./catalogue.ts";

const account: ConnectorAccount = {
  id: "a1",
  connector: "mcp_linear-tools",
  status: "connected",
  account_name: "ada@example.com",
  name: "ada@example.com",
  display_name: " ada@example.com ",
  workspace_name: " ",
  grants: [],
};

test.each([
  ["mcp_linear-tools", "Linear Tools"],
  ["googleDrive", "GoogleDrive"],
  ["mcp__", "mcp__"],
])("The connector %s is called %s", (id, name) => {
  expect(connectorDisplayName(id)).toBe(name);
});

test("An account is called by what tells more than its login", () => {
  expect(accountDisplayName(account)).toBe("Linear Tools");
  expect(accountDisplayName({ ...account, name: "Tracker" })).toBe("Tracker");
  expect(accountDisplayName({ ...account, workspace_name: "Mill", name: "x" })).toBe("Mill");
});

test("An account whose connector is unknown is listed by itself, once", () => {
  const { connectors } = mergeConnectorCatalog({ configured: true }, [account, account]);
  expect(connectors).toEqual([
    { name: "mcp_linear-tools", title: "Linear Tools", description: "ada@example.com" },
  ]);
  const categories = [{ name: "mail", title: "Mail" }];
  const mail = { name: "gmail", title: "Gmail", category: "mail" };
  const groupTitles = (list: typeof connectors) =>
    groupConnectorsByCategory({ categories, connectors: list }).map(({ title }) => title);
  expect(groupTitles([mail])).toEqual([null]);
  expect(groupTitles([...connectors, mail])).toEqual(["Mail", null]);
});
