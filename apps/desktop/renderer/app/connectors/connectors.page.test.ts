/*
 * Drives the connectors settings in a real page against a double of the core. Requests are
 * answered by path from a table that is filled anew before each test, and a test changes an entry
 * to play a failure, a grant taken back or an account that is gone. The page sees such a change
 * only when it asks again, so an entry is replaced before the step that causes the next request.
 * Requests recorded by the double then show what was deleted and what was never asked for.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { ConnectorAccount } from "@orvane/protocol/records/connectors";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

/**
 * The one connected account, for "gmail", so exactly one service passes the filter for connected
 * ones.
 */
const account: ConnectorAccount = {
  id: "a1",
  connector: "gmail",
  status: "connected",
  account_name: "ada@example.com",
  name: "",
  display_name: "",
  workspace_name: "",
  grants: [],
};
/**
 * "misc" has no category on purpose: it has to appear in the full list although no tab leads to
 * it.
 */
const catalogue = {
  configured: true,
  categories: [
    { name: "mail", title: "Mail" },
    { name: "files", title: "Files" },
  ],
  connectors: [
    { name: "gmail", title: "Gmail", category: "mail" },
    { name: "drive", title: "Drive", category: "files" },
    { name: "misc", title: "Odds" },
  ],
};

let core: CoreDouble;
let answers: Record<string, unknown>;
beforeEach(() => {
  core = orchardCore();
  answers = {
    "/api/app/connectors": catalogue,
    "/api/app/connector-accounts": { accounts: [account] },
    "/api/app/connector-servers": {
      servers: [{ name: "mcp_linear-tools", title: "", host: "l.example", url: "" }],
    },
  };
  // Looks into `answers` at the time of each request, so tests may replace entries while the page
  // is open. A path without an entry, such as that of a deletion, gets an empty object.
  core.answers["api.request"] = ({ path }: { readonly path: string }) => answers[path] ?? {};
});

async function openConnectors() {
  showApplication(core);
  await page.getByRole("button", { name: "Connect apps" }).click();
}
/**
 * Reads the rows as they are at this moment and does not wait. Right after something loads, call
 * it within `vi.waitFor`.
 */
const titles = () =>
  page
    .getByRole("dialog")
    .getByRole("listitem")
    .elements()
    .map((row) => row.querySelector(".font-medium")?.textContent);

test("Services are found by category and by whether they are connected", async () => {
  await openConnectors();
  // The server has an empty title, so its row is named after "mcp_linear-tools", with the prefix
  // gone and the words capitalised. It comes after the services of the catalogue.
  await vi.waitFor(() => expect(titles()).toEqual(["Gmail", "Drive", "Odds", "Linear Tools"]));
  await page.getByRole("tab", { name: "Files" }).click();
  expect(titles()).toEqual(["Drive"]);
  const status = page.getByRole("combobox", { name: "Connection status" });
  await status.click();
  // The count covers all categories. The connected service is under "Mail", so with "Files" still
  // selected nothing is left to show.
  await page.getByRole("option", { name: "Connected (1)", exact: true }).click();
  await expect.element(page.getByText("No connectors match these filters.")).toBeVisible();
  // Changing the tab keeps the status filter, hence one row and not four.
  await page.getByRole("tab", { name: "All" }).click();
  expect(titles()).toEqual(["Gmail"]);
});

test("A list that could not be read says why, and is read again when asked to", async () => {
  answers["/api/app/connector-accounts"] = coreFailure("internal", "offline", "Offline");
  await openConnectors();
  const alert = page.getByRole("alert");
  await expect.element(alert).toHaveTextContent(/Couldn't load your connectors.*Can't connect/);
  // Mended before the press, because the retry reads the table at once. Four rows are the three
  // services and the one server.
  answers["/api/app/connector-accounts"] = { accounts: [account] };
  await alert.getByRole("button", { name: "Retry" }).click();
  await vi.waitFor(() => expect(titles()).toHaveLength(4));
});

test("What an account was allowed for is told in words, and taken back once", async () => {
  // The slash in the first id shows whether ids are encoded in the path: "g/1" has to arrive as
  // "g%2F1".
  const grants = [
    { id: "g/1", place: "group", place_name: "Team", tool: "gmail.gmail_send_message" },
    { id: "g2", place: "own", place_name: "" },
  ];
  answers["/api/app/connector-accounts"] = { accounts: [{ ...account, grants }] };
  await openConnectors();
  const first = page.getByRole("button", {
    name: "Take back: Send an email without asking · group Team",
  });
  const second = page.getByRole("button", { name: "Take back: your own conversations" });
  await expect.element(first).toBeVisible();
  // Holds back the answer to the deletion, so the time in between can be looked at: the other
  // grant can't be taken back while the first is under way.
  const release = core.hold("api.request");
  await first.click();
  await expect.element(second).toBeDisabled();
  // Set before the release, since the accounts are read again once the deletion is through and
  // must then lack the first grant.
  answers["/api/app/connector-accounts"] = { accounts: [{ ...account, grants: grants.slice(1) }] };
  release();
  await expect.element(first).not.toBeInTheDocument();
  await expect.element(second).toBeEnabled();
  expect(core.called("api.request").filter(({ method }) => method === "DELETE")).toEqual([
    { method: "DELETE", path: "/api/app/connector-grants/g%2F1", workspaceId: "w1" },
  ]);
});

test("An account is disconnected here, after a question", async () => {
  await openConnectors();
  await page.getByRole("button", { name: /^Disconnect: / }).click();
  const deletions = () => core.called("api.request").filter(({ method }) => method === "DELETE");
  // The first press only brings up the question. Nothing may be deleted until it is confirmed.
  expect(deletions()).toEqual([]);
  answers["/api/app/connector-accounts"] = { accounts: [] };
  await page.getByRole("dialog").getByRole("button", { name: "Disconnect" }).click();
  await expect.element(page.getByRole("button", { name: /^Disconnect: / })).not.toBeInTheDocument();
  expect(deletions()).toMatchObject([{ path: `/api/app/connector-accounts/${account.id}` }]);
});

// Both answers have to look the same to the reader: one says plainly that nothing is configured,
// the other is a refusal with the code "forbidden".
test.each([
  ["are not offered", { configured: false }],
  ["are refused by an older service", coreFailure("permission", "forbidden", "Only at home")],
])("Where connectors %s, no accounts are asked for", async (_name, answer) => {
  answers["/api/app/connectors"] = answer;
  showApplication(core);
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
  await page.getByRole("button", { name: "Connectors" }).click();
  await expect.element(page.getByText("Connectors are not available yet.")).toBeVisible();
  const asked = core.called("api.request").map(({ path }) => path);
  // Checked after the text is visible, when the catalogue has been answered and a request for
  // accounts would have had its chance.
  expect(asked).not.toContain("/api/app/connector-accounts");
});
