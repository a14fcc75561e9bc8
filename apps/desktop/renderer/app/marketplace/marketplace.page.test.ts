/*
 * Drives the marketplace in the whole application, in a real browser page, against a double of the
 * core. Before each test the double is made afresh and answers requests from the variables
 * `config`, `computers`, `answer` and `change`. A test sets these, calls `open` to reach the
 * marketplace, and then checks what is shown and what the core was asked. Where data changes while
 * the page is open, the variable is replaced first and `list_changed` is emitted after it, so that
 * the renewed request finds the new value.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import type {
  MarketplaceConfig,
  MarketplaceEntry,
  MarketplacePage,
} from "@orvane/protocol/records/marketplace";
import type { ApiRequest } from "@orvane/protocol/web-routes";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore, orchardShell } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";
import { computer, program } from "../computers/computer-double.ts";

const LIST = "/api/app/agent-marketplace";

/**
 * The name is the id with a capital, so `abe` gives Abe and a tile found as "Add Abe". `fields` is
 * spread last and can replace any of the defaults.
 */
function entry(id: string, fields: Partial<MarketplaceEntry> = {}): MarketplaceEntry {
  const name = id.charAt(0).toUpperCase() + id.slice(1);
  const about = { description: `${name} helps`, avatar: null, model: null, featured: false };
  return { id, kind: "agent", name, ...about, members: [], ...fields };
}

let core: CoreDouble;
let config: MarketplaceConfig;
let computers: readonly ComputerRecord[];
/** What a list answers, by its question. */
let answer: (question: URLSearchParams) => MarketplacePage | object;
/** What a change answers. */
let change: () => unknown;
beforeEach(async () => {
  // The size is set each time because one test makes the window narrow.
  await page.viewport(1320, 840);
  config = {
    tabs: [
      { key: "new", icon: "sparkles", names: { en: "New" } },
      { key: "work", icon: "briefcase", names: { en: "Work" } },
    ],
    default_tab: "new",
  };
  computers = [];
  answer = () => ({ items: [], next_cursor: null });
  change = () => ({});
  core = orchardCore();
  // The variables are read when a request comes, not when this function is made, so a test can
  // replace them while the page is open.
  core.answers["api.request"] = ({ method, path, query }: ApiRequest) => {
    // Every request that is not a GET counts as a change, whatever its path.
    if (method !== "GET") return change();
    if (path === `${LIST}/config`) return config;
    if (path === LIST) return answer(new URLSearchParams(query as Record<string, string>));
    // Other paths get an empty object, so parts of the application that a test is not about still
    // have an answer.
    return path === "/api/app/computers" ? { computers } : {};
  };
});

const open = async () => {
  showApplication(core);
  // The conversation has to stand before the marketplace is opened from the window around it.
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  await page.getByRole("button", { name: "Explore agents" }).click();
};
const search = page.getByRole("textbox", { name: "Search agents" });
const tab = (name: string) =>
  page.getByRole("navigation", { name: "Browse agents" }).getByRole("button", { name });
/**
 * The match is exact, as "Add Agent 3" would otherwise also find "Add Agent 39".
 */
const tile = (name: string) => page.getByRole("button", { name: `Add ${name}`, exact: true });
const dialog = page.getByRole("dialog");
const addAndOpen = dialog.getByRole("button", { name: "Add and open" });
/**
 * Requests without a cursor fall to an empty list, which `flatMap` drops. What remains is one
 * cursor for each further page asked for, in order.
 */
const cursors = () =>
  core
    .called("api.request")
    .flatMap(({ query }) => (query as { readonly cursor?: string } | undefined)?.cursor ?? []);

test("A tab and a search find entries, or say that there are none", async () => {
  answer = (question) => ({
    items: question.get("q") === "ab" ? [entry("abe")] : [],
    next_cursor: null,
  });
  await open();
  await expect.element(page.getByText("No agents here yet.")).toBeVisible();
  // Blanks alone already turn the text for an empty tab into the one for a search without a match.
  await search.fill("  ");
  await expect.element(page.getByText("No matches. Try another search.")).toBeVisible();
  await tab("Work").click();
  // The double answers to "ab" without blanks, so the tile appears only if the text is trimmed
  // before it is sent.
  await search.fill(" ab ");
  await expect.element(tile("Abe")).toBeVisible();
  expect(core.called("api.request").at(-1)).toMatchObject({
    path: LIST,
    query: { locale: "en", filter: "work", q: "ab" },
  });

  // The tab that is open at this moment is taken away, and the page has to fall back to the one
  // that is left, which is also the default.
  config = { ...config, tabs: config.tabs.slice(0, 1) };
  core.emit(`list:${LIST}/config`, "list_changed");
  await expect.element(tab("Work")).not.toBeInTheDocument();
  await expect.element(tab("New")).toHaveAttribute("aria-pressed", "true");
});

test("An agent whose name somebody has already is offered under the one that it will get", async () => {
  // The workspace has a Fern already and no Abe, so one name gets a number and the other stays as
  // it is.
  answer = () => ({ items: [entry("fern"), entry("abe")], next_cursor: null });
  await open();
  await tile("Fern").click();
  await expect.element(dialog.getByRole("textbox")).toHaveValue("Fern 2");
  await page.getByRole("button", { name: "Cancel" }).click();
  await tile("Abe").click();
  await expect.element(dialog.getByRole("textbox")).toHaveValue("Abe");
});

test("Further pages come as they are needed, each entry once", async () => {
  // The first page holds agents 0 to 39 and the second 39 to 78. Agent 39 comes twice, which shows
  // whether an entry known already is left out.
  const many = (from: number) =>
    Array.from({ length: 40 }, (_, index) => entry(`agent ${from + index}`));
  answer = (question) =>
    question.has("cursor")
      ? { items: many(39), next_cursor: null }
      : { items: many(0), next_cursor: "a&b" };
  await open();
  await expect.element(tile("Agent 0")).toBeVisible();
  // The end of forty tiles lies further down than the margin for asking ahead, so nothing more is
  // fetched until the page is scrolled.
  expect(cursors()).toEqual([]);
  (tile("Agent 39").element() as HTMLElement).scrollIntoView();
  await expect.element(tile("Agent 78")).toBeInTheDocument();
  expect(tile("Agent 39").elements()).toHaveLength(1);
  // The cursor has a character with a meaning in addresses and must arrive unchanged, and once
  // only, since the second page names no further one.
  expect(cursors()).toEqual(["a&b"]);
});

test("A service that fails is not asked for the next page without a pause", async () => {
  answer = (question) =>
    question.has("cursor")
      ? coreFailure("internal", "broken", "Broken")
      : { items: [entry("abe")], next_cursor: "more" };
  // Just the timers that the pause uses are replaced. Other sources of time, such as idle
  // callbacks, go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await open();
  // A single tile leaves the list's end in view, so the next page is asked for without scrolling.
  await vi.waitFor(() => expect(cursors()).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(1500);
  expect(cursors()).toHaveLength(1);
  // While timers are faked, `vi.waitFor` moves them on with each check. That carries the clock
  // past the 2000 ms of the pause, and the second request follows.
  await vi.waitFor(() => expect(cursors()).toHaveLength(2));
});

test("A team joins under the name that was given, and its group opens", async () => {
  const members = [{ id: "m", name: "June", avatar: null, model: "gpt-5" }];
  answer = () => ({ items: [entry("crew", { kind: "group", members })], next_cursor: null });
  await open();
  await tile("Crew").click();
  await expect.element(dialog).toHaveTextContent(/June.*gpt-5/);
  const name = dialog.getByRole("textbox", { name: "Group name in this space" });
  // A name of blanks comes out empty, so there is nothing to add under. The next one is given with
  // blanks around it and has to arrive as "Pickers".
  await name.fill("  ");
  await expect.element(addAndOpen).toBeDisabled();
  await name.fill(" Pickers ");

  // The first try fails and the second succeeds in the same dialog, which shows that a failure
  // neither closes it nor loses the name.
  change = () => coreFailure("not_found", "gone", "Gone");
  await addAndOpen.click();
  await expect.element(page.getByText("This agent is no longer available.")).toBeVisible();
  // That never helps.
  await expect.element(page.getByText(/try again/)).not.toBeInTheDocument();
  change = () => ({ target: { kind: "group", group_id: "r9" } });
  await addAndOpen.click();
  await expect.element(dialog).not.toBeInTheDocument();
  // The failed try is among the changes as well, so the last one is looked at.
  expect(core.changes().at(-1)).toMatchObject({
    path: `${LIST}/crew/use`,
    workspaceId: "w1",
    body: { locale: "en", name: "Pickers" },
  });
  // The conversation opens some time after the dialog has gone, so this is polled instead of
  // checked once.
  await vi.waitFor(() =>
    expect(core.called("conv.open").at(-1)).toMatchObject({ convStreamId: "group:r9" }),
  );
});

test("A program on two computers is one agent to add, with a name that is free", async () => {
  const codex = { agents: [program("Fern", { default_model_id: "__default__" })] };
  // Alder is offline, Birch answers, and Cedar may not get agents. Cedar drops out and Birch moves
  // to the front, hence two computers, one program, and "Birch and 1 other computer" on the tile.
  computers = [
    computer("Alder", { ...codex, state: "offline" }),
    computer("Birch", codex),
    computer("Cedar", { ...codex, can: { ...computer("", {}).can, bind_agent: false } }),
  ];
  await open();
  await tab("Local agents").click();
  await expect.element(page.getByText(/2 computers connected, 1 local agent found/)).toBeVisible();
  await expect
    .element(tile("Fern"))
    .toHaveAccessibleDescription(/Use Fern on Birch and 1 other computer/);
  await tile("Fern").click();
  await expect.element(dialog.getByRole("textbox")).toHaveValue("Fern 2");
  await expect.element(dialog).toHaveTextContent("Use local default model");
  await expect.element(dialog.getByRole("combobox", { name: "Computer" })).toHaveFocus();
  await expect.element(addAndOpen).toBeEnabled();

  // Now the chosen computer goes offline while the dialog is open. The dialog must follow the new
  // list, say why nothing can be added, and disable the button.
  computers = computers.map((known) => ({ ...known, state: "offline" }));
  core.emit("list:/api/app/computers", "list_changed");
  await expect.element(dialog).toHaveTextContent("This computer is offline.");
  await expect.element(addAndOpen).toBeDisabled();
});

test("Where no program was found, the computers that are there can be scanned again", async () => {
  computers = [computer("Alder", { state: "offline" }), computer("Birch", {})];
  // The scan itself changes what the list will answer. The tile can therefore appear only if the
  // list is asked for again after the event.
  change = () => {
    computers = [computer("Birch", { agents: [program("Fern")] })];
    core.emit("list:/api/app/computers", "list_changed");
    return { computer: computers[0] };
  };
  await open();
  await tab("Local agents").click();
  await expect.element(page.getByText(/then scan again/)).toBeVisible();
  await page.getByRole("button", { name: "Scan again" }).click();
  await expect.element(tile("Fern")).toBeVisible();
  // Alder is offline and is left out: the one request goes to Birch.
  expect(core.changes().map(({ path }) => path)).toEqual(["/api/app/computers/Birch/refresh"]);
});

test("Who may not create agents is not offered those of the computers", async () => {
  // The shell is copied down to the permission that changes, as the other tests share the
  // original. It has to be set before the application starts.
  core.answers["workspace.getShell"] = {
    ...orchardShell,
    workspaces: orchardShell.workspaces.map((workspace) => ({
      ...workspace,
      can: { ...workspace.can, create_agent: false },
    })),
  };
  await open();
  // `query` looks once and does not wait. Without first waiting for a tab that must be there, the
  // next check would also pass on a page not drawn yet.
  await expect.element(tab("Work")).toBeVisible();
  expect(tab("Local agents").query()).toBeNull();
});

test("Where it is narrow, an agent can still be searched for and created", async () => {
  await open();
  // The window shrinks after the marketplace is open, so the layout has to adapt in place.
  await page.viewport(480, 427);
  const options = page.getByRole("button", { name: "More creation options" });
  // A ratio of 1 asks for the whole button to be in view, so one cut off at the edge fails.
  await expect.element(options).toBeInViewport({ ratio: 1 });
  expect(search.element().clientWidth).toBeGreaterThan(80);
});
