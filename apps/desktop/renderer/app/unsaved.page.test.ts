/*
 * These tests check that words typed into dialogs, settings and new conversations survive detours,
 * restarts and slow answers, and go away when they are discarded. Before each test a fresh core
 * double gets its answers and the application is shown, with the double and the function that
 * removes the application shared through two variables. A test that restarts the application must
 * store the new function there. Slow saving and slow creation are made by holding a call to the
 * core and releasing it after the typing.
 */
import type { UploadSource } from "@orvane/protocol/records/drafts";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { emptyGroup } from "../conversation/rows/group-list.tsx";
import type { CoreDouble } from "../dev/core-double.ts";
import { orchardCore } from "../dev/orchard.ts";
import { showApplication } from "../dev/show.tsx";

let core: CoreDouble;
let remove = () => undefined as unknown;
beforeEach(async () => {
  // Has to come before the application is shown, or something stored by an earlier test could be
  // read at the start.
  localStorage.clear();
  core = orchardCore();
  // One function answers the whole API: a path ending in /models gives the single model, any other
  // POST gives the group that was made, and everything else an empty object.
  core.answers["api.request"] = ({
    method,
    path,
  }: { readonly [Part in "method" | "path"]: string }) =>
    path.endsWith("/models")
      ? { default_model_id: "calm", models: [{ id: "calm", name: "Calm", reasoning: true }] }
      : method === "POST"
        ? { group: { id: "pickers" } }
        : {};
  const conversation = core.answers["conv.open"] as (place: object) => unknown;
  // The group that the tests make gets an empty conversation with loading already over. Other
  // places go to the former answer, which was taken out above because this assignment replaces it.
  core.answers["conv.open"] = (place: { readonly convStreamId: string }) =>
    place.convStreamId === "group:pickers"
      ? {
          ...emptyGroup,
          conv_stream_id: place.convStreamId,
          loading: false,
          meta: { group: { id: "pickers", name: "Pickers", avatar: null, can: {} }, members: [] },
        }
      : conversation(place);
  remove = showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
});

const field = (name: string) => page.getByRole("textbox", { name });
const beginNew = async (what: string) => {
  await page.getByRole("button", { name: "New", exact: true }).click();
  await page.getByRole("menuitem", { name: what }).click();
};
const question = () => page.getByRole("dialog", { name: "Discard what you wrote?" });

test("A name typed in the settings is there after a look at another page, and a restart", async () => {
  const openProfile = async () => {
    await page.getByRole("button", { name: /ada@example.com/ }).click();
    await page.getByRole("menuitem", { name: "Account settings" }).click();
  };
  await openProfile();
  await field("Name").fill("Ada Moreno");
  await page.getByRole("button", { name: "About & Updates" }).click();
  await page.getByRole("button", { name: "Profile", exact: true }).click();
  await expect.element(field("Name")).toHaveValue("Ada Moreno");
  // The browser sends this event when a page is left. It comes before the removal, while the
  // application can still react to it.
  dispatchEvent(new Event("pagehide"));
  remove();
  remove = showApplication(core);
  await openProfile();
  await expect.element(field("Name")).toHaveValue("Ada Moreno");
  // Discarding brings back the saved name, which shows that the typed one had not been sent as a
  // change.
  await page.getByRole("button", { name: "Discard" }).click();
  await expect.element(field("Name")).toHaveValue("Ada");
});

test("A new agent waits while its author looks at ready-made ones, until it is discarded", async () => {
  await beginNew("New agent");
  await field("Name").fill("Scout");
  await page.getByRole("button", { name: "Browse ready-made agents" }).click();
  // Leaving for the ready-made agents closes the dialog without a question, because the text is
  // kept and nothing is about to be lost.
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await beginNew("New agent");
  await expect.element(field("Name")).toHaveValue("Scout");
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "Discard" }).click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await beginNew("New agent");
  // An empty field proves that discarding also removed what had been kept, not just the open
  // dialog.
  await expect.element(field("Name")).toHaveValue("");
});

test("The question whether to discard covers its dialog, and a click beside it means no", async () => {
  await beginNew("New group chat");
  const name = page.getByPlaceholder(/name/i).first();
  await name.fill("Pickers");
  await userEvent.keyboard("{Escape}");
  await expect.element(question()).toBeVisible();
  const { left, top } = name.element().getBoundingClientRect();
  // Takes the topmost element three pixels inside the corner of the name field. If the question
  // covers its dialog, that is an overlay and not the field.
  const covering = document.elementFromPoint(left + 3, top + 3);
  expect(covering?.closest("[data-slot=dialog-overlay]")).not.toBeNull();
  await userEvent.click(covering as Element, { position: { x: 5, y: 5 } });
  await expect.element(question()).not.toBeInTheDocument();
  await expect.element(name).toHaveValue("Pickers");
});

test("The first words in a group made with the menu are its first message", async () => {
  await beginNew("New group chat");
  await userEvent.keyboard("Pickers{Control>}{Enter}{/Control}");
  // The next words are typed without a click, so the dialog has to be gone first or it would
  // receive them.
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());
  await userEvent.keyboard("Welcome all");
  await expect.element(page.getByPlaceholder(/^Message the group/)).toHaveValue("Welcome all");
  // The letters must go to the message box. Focus that returned to the menu button could have
  // opened the menu again.
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
});

/** Its conversation waits for what this returns. */
async function beginScout(): Promise<() => void> {
  // The former answer is kept for requests other than POST, such as the one for the models. A POST
  // now returns the agent.
  const answer = core.answers["api.request"] as (asked: { readonly method: string }) => object;
  const agent = { id: "scout", callsign: "Scout", avatar: null, runtime_kind: "cloud" };
  core.answers["api.request"] = (asked: { readonly method: string }) =>
    asked.method === "POST" ? { agent } : answer(asked);
  core.answers["conv.prepareSession"] = { convStreamId: "session:scout" };
  // Held before the dialog is sent off, so the agent exists while its conversation is still being
  // prepared. The caller decides when that ends.
  const release = core.hold("conv.prepareSession");
  await beginNew("New agent");
  await field("Name").fill("Scout");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());
  return release;
}

test("The first words for a new agent reach nobody else, however long its conversation takes", async () => {
  const release = await beginScout();
  await userEvent.keyboard("Hello Scout{Enter}");
  release();
  // The list must match in length too, so exactly one message went out, and it went to Scout
  // although it was sent before the conversation existed.
  await vi.waitFor(() =>
    expect(core.called("conv.sendMessage")).toMatchObject([
      { convStreamId: "session:scout", content: "Hello Scout" },
    ]),
  );
});

test("A picture that is pasted for a new agent leaves with the words for it", async () => {
  core.answers["conv.stageAttachment"] = [];
  const release = await beginScout();
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File(["A picture"], "oak.png", { type: "image/png" }));
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  // Dispatched where the focus is, as a real paste would be. It bubbles, so a handler further up
  // hears it as well, and can be cancelled.
  document.activeElement?.dispatchEvent(paste);
  await userEvent.keyboard("What is this?{Enter}");
  release();
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  // Files may be staged in one call or in several, so all calls are joined before the count is
  // checked.
  const staged = core
    .called("conv.stageAttachment")
    .flatMap(({ files }) => files as UploadSource[]);
  expect(staged).toMatchObject([{ name: "oak.png" }]);
  // The message refers to the picture by the localId it was staged with, which ties the two calls
  // together.
  expect(core.called("conv.sendMessage")).toMatchObject([
    { content: "What is this?", attachmentIds: staged.map(({ localId }) => localId) },
  ]);
});

test("What is being saved is not asked about, and its dialog stays until it is", async () => {
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
  await page.getByRole("button", { name: "General", exact: true }).click();
  await page.getByRole("button", { name: "Edit space" }).click();
  const dialog = page.getByRole("dialog", { name: "Edit space" });
  await dialog.getByRole("textbox", { name: "Name" }).fill("Old orchard");
  // The hold starts once the dialog is open and filled, so that saving waits and loading the page
  // doesn't.
  const release = core.hold("api.request");
  await userEvent.keyboard("{Enter}");
  await expect.element(dialog.getByRole("button", { name: "Saving" })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  // Escape during the saving must do neither of two things: ask whether to discard, or close the
  // dialog. The dialog goes once the answer is released.
  await expect.element(question()).not.toBeInTheDocument();
  await expect.element(dialog).toBeVisible();
  release();
  await expect.element(dialog).not.toBeInTheDocument();
});
