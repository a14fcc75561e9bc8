/*
 * Presses real keys in the running application, over a pretended core, and checks that an Enter
 * does only what it was pressed for. Before every test the core gets its answers, then the
 * application is shown and the message box must have the focus. The tests then move the focus,
 * send Enters with chosen times, and read from the calls that reached the core what was done. The
 * last key pressed outlives a test, so the setup ends it with another key.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import { emptyDraft } from "@orvane/protocol/joined-draft";
import { beforeEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../dev/core-double.ts";
import { orchardCore } from "../dev/orchard.ts";
import { showApplication } from "../dev/show.tsx";
import { bootstrap, message, snapshot } from "../dev/workspace-answers.ts";

/** An Enter, by the clock of its keyboard: the page may be too busy to hear of it at once. */
const enter = (at = performance.now()) =>
  cdp().send("Input.dispatchKeyEvent", {
    type: "keyDown",
    key: "Enter",
    code: "Enter",
    windowsVirtualKeyCode: 13,
    text: "\r",
    timestamp: (performance.timeOrigin + at) / 1000,
  });
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
/**
 * Moves the focus without a click or a key, so that the next Enter is the first press the page
 * hears of.
 */
const focus = (name: string | RegExp) => (button(name).element() as HTMLElement).focus();
const composer = page.getByPlaceholder(/^Reply, or hand a new task/);

const question = { id: "q", tool: "exec", computer: "Oak" };
const asking = { type: "notice", key: "computer_approval", approval: question } as const;
const error = coreFailure("not_found", "file_lost", "Lost").error;
const lost = {
  local_id: "l1",
  content: "See",
  entities: [],
  attachments_preview: [],
  status: "failed",
  error,
};
const entry = { id: "abe", kind: "agent", name: "Abe", description: "", members: [] };

let core: CoreDouble;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  // Taken out before they are replaced below: the new answer to "conv.open" calls the old one and
  // would otherwise call itself.
  const { "agents.get": agents, "conv.open": open } = core.answers as {
    "agents.get": { agents: readonly object[] };
    "conv.open": (asked: object) => object;
  };
  core.answers["agents.get"] = {
    agents: agents.agents.map((agent) => ({ ...agent, starter_prompts: ["Prune the pears"] })),
  };
  // A condition that is false spreads nothing, so conversations other than these two keep their
  // usual answer.
  core.answers["conv.open"] = (asked: { readonly convStreamId: string }) => ({
    ...open(asked),
    ...(asked.convStreamId === "session:reed" && {
      messages: [{ ...message("m1", "agent", ""), blocks: [asking] }],
    }),
    ...(asked.convStreamId === "session:moss" && { outbox: [lost] }),
  });
  // The first match decides: a path that ends in "/use" gets its target even if it also holds
  // "marketplace".
  core.answers["api.request"] = ({ path }: { readonly path: string }) => {
    if (path.endsWith("/use")) return { target: { kind: "group", group_id: "r9" } };
    if (path.includes("-approvals/"))
      return {
        tool: "exec",
        computer_name: "Oak",
        status: "pending",
        input: { command: "rm -r ." },
      };
    if (path.endsWith("/config")) return { tabs: [{ key: "new", names: {} }], default_tab: "new" };
    return path.includes("marketplace") ? { items: [entry], next_cursor: null } : {};
  };
  core.answers["conv.deleteOutbox"] = null;
  core.tellDraft("session:moss", { draft: { ...emptyDraft, text: "Not yet" } });
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  await expect.element(composer).toHaveFocus();
  // The Enter of the test before was another one.
  await userEvent.keyboard("{Shift}");
});

/**
 * All that an Enter could have set off by mistake. The list is empty as long as presses have only
 * moved the focus or opened something.
 */
const deeds = () => [
  ...core.changes(),
  ...["conv.sendMessage", "conv.deleteOutbox"].flatMap((name) => core.called(name)),
];

// Each row has a way to put the focus on something, and the place where the focus must be after
// the first Enter. Another Enter there would act, which is what the quick ones must not do.
test.each([
  [
    "a message with a question in it",
    async () => {
      await button(/^Reed/).click();
      await expect.element(button("Allow once")).toBeEnabled();
      // Shift and Tab go back from the message box, so it must have the focus first.
      await expect.element(composer).toHaveFocus();
      await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
    },
    () => button("Allow once"),
  ],
  ["a prepared question", () => focus("Prune the pears"), () => composer],
  [
    "a message that has lost its file",
    async () => {
      await button(/^Moss/).click();
      await expect.element(button("Failed to send")).toBeVisible();
      focus("Failed to send");
    },
    () => page.getByRole("dialog").getByRole("button", { name: "Delete" }),
  ],
  [
    "an agent to add",
    async () => {
      await button("Explore agents").click();
      await expect.element(button("Add Abe")).toBeVisible();
      focus("Add Abe");
    },
    () => page.getByRole("dialog").getByRole("textbox"),
  ],
  ["a conversation with a draft", () => focus(/^Moss/), () => composer],
])("Enter pressed twice at once on %s does what it does once", async (_name, go, next) => {
  await go();
  const first = performance.now();
  await enter(first);
  await expect.element(next()).toHaveFocus();
  await enter(first + 250);
  // Only 250 ms after the press before it: a press that is held back renews the time, so a row of
  // quick ones stays one press.
  await enter(first + 500);
  expect(deeds()).toEqual([]);
  // The times sent may be ahead of the clock. Even then, 850 ms from here leave at least 350 after
  // the last one, at 500.
  await pause(850);
  await enter();
  await vi.waitFor(() => expect(deeds()).toHaveLength(1));
});

/**
 * With a preview the conversation is being answered, with null it is at rest. The answer is
 * changed before the event, which makes the page ask again.
 */
const working = (preview: object | null) => {
  core.answers["conv.open"] = snapshot([message("m1", "agent", "Ripe")], {
    conv_stream_id: "session:fern",
    streaming_preview: preview as never,
  });
  core.emit("conv:session:fern", "conversation_changed");
};

test.each([
  [
    "a button",
    async () => {
      working({ message_id: "m2", sender_name: "Fern", ui: null, stage: "", content: "The" });
      await expect.element(button("Stop")).toBeVisible();
      focus("Stop");
    },
    () => working(null),
  ],
  [
    "a question",
    async () => {
      const pending_invite_code = "https://orchard.example/app/join/apples";
      core.answers["auth.getBootstrap"] = { ...bootstrap, pending_invite_code };
      core.emit("auth", "invite_code_changed");
      await expect.element(page.getByRole("dialog")).toBeVisible();
    },
    () => core.emit("auth", "auth_state_changed", { state: "signed_in" }),
  ],
])("An Enter for %s that has just gone is none for the draft", async (_name, show, end) => {
  // The draft is there before anything else shows, so an Enter that slips through would send it.
  await userEvent.keyboard("Not yet");
  await show();
  const before = document.activeElement;
  end();
  // The time is taken only once the focus has left what went away, since the Enters are to come
  // right after that.
  await vi.waitFor(() => expect(document.activeElement).not.toBe(before));
  const gone = performance.now();
  await enter(gone);
  await expect.element(composer).toHaveFocus();
  await enter(gone + 250);
  expect(deeds()).toEqual([]);
  await pause(600);
  await enter();
  // The text shows that the held back Enters neither sent the draft nor changed it.
  await vi.waitFor(() => expect(deeds()).toMatchObject([{ content: "Not yet" }]));
});

test("An Enter counts right behind another window, unless one has just been pressed there", async () => {
  // Stands for a visit to another window. The blur makes the last press count nowhere, but that
  // was a letter, so the Enter after it is a new one.
  const leave = () => {
    dispatchEvent(new Event("blur"));
    dispatchEvent(new Event("focus"));
  };
  await userEvent.keyboard("Done");
  leave();
  await enter();
  await vi.waitFor(() => expect(deeds()).toHaveLength(1));
  await userEvent.keyboard("Not yet");
  // A channel doesn't hear its own messages, so a second one of the same name speaks for the other
  // window. It does so after the typing, which would make the page forget that Enter.
  new BroadcastChannel("enters").postMessage("");
  leave();
  // Long enough for the message to arrive, and short enough for the next Enter to pass as its
  // repetition.
  await pause(50);
  await enter();
  await pause(50);
  expect(deeds()).toHaveLength(1);
});

test("Whoever is quick is heard", async () => {
  const said = () => core.called("conv.sendMessage").map(({ content }) => content);
  await userEvent.keyboard("ok{Enter}ok{Enter}go{Enter}");
  await vi.waitFor(() => expect(said()).toEqual(["ok", "ok", "go"]));
  // Words that come without keys, as somebody speaks them.
  await cdp().send("Input.insertText", { text: "now" });
  // The inserted text has set the time of the last Enter back to minus infinity, so this one is a
  // press of its own.
  await enter();
  await vi.waitFor(() => expect(said()).toHaveLength(4));
  await userEvent.keyboard("a  b");
  core.emit("navigation", "navigate_to", { panel: "command_palette" });
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // The first Enter picks the conversation, whose draft is "Not yet". The "!" is another key and
  // ends that press, so the second Enter sends.
  await userEvent.keyboard("Moss{Enter}!{Enter}");
  await vi.waitFor(() => expect(said().at(-1)).toBe("Not yet!"));
  // A screen reader presses buttons without keys.
  await userEvent.keyboard("so");
  (button("Send").element() as HTMLElement).click();
  await vi.waitFor(() => expect(said().at(-1)).toBe("so"));
});
