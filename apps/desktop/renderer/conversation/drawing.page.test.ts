/*
 * Runs the whole application in a browser against a CoreDouble and checks what is drawn, said
 * aloud and kept in place. A test puts an answer into the core, emits an event on the
 * conversation's stream and waits for the page to show it. Where drawing is counted, the page must
 * come to rest before the step that is measured, or draws from opening the conversation would be
 * counted too. Fake timers are set up for the tests that depend on time, and are put back when the
 * test finishes, also when it fails.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../dev/core-double.ts";
import { takeDrawn, untilNothingIsDrawn } from "../dev/drawn.ts";
import { longAnswer } from "../dev/long-answer.ts";
import { orchardCore, orchardShell } from "../dev/orchard.ts";
import { showApplication } from "../dev/show.tsx";
import { message, snapshot, workspaceAnswers } from "../dev/workspace-answers.ts";

async function openConversation(count: number) {
  // Every third message is a person's: of 300, the indexes 0, 3, 6 and so on make 100 human
  // messages and 200 of the agent.
  const messages = Array.from({ length: count }, (_, index) =>
    message(`m${index}`, index % 3 ? "agent" : "human", `Message **${index}**`),
  );
  const core = new CoreDouble(workspaceAnswers(messages));
  showApplication(core);
  // The last message is the one to wait for: with a count of 300 that is "Message 299".
  await expect.element(page.getByText(`Message ${count - 1}`)).toBeVisible();
  await untilNothingIsDrawn();
  return { core, messages };
}

test("While an answer streams in, nothing but the answer is drawn", async () => {
  const { core } = await openConversation(300);
  // Each preview carries the whole text so far and the same message id, so a later one replaces
  // the earlier. Waiting for the text makes sure that it is drawn before anything is counted.
  const say = async (content: string) => {
    const preview = { message_id: "n1", sender_name: "Fern", content, ui: null, stage: "" };
    core.emit("conv:session:s1", "preview_snapshot", { convStreamId: "session:s1", preview });
    await expect.element(page.getByText(content)).toBeVisible();
  };
  await say("Once");
  // Throws away what the first part drew. That part brings a new row into the list, while the next
  // one only makes its text longer, which is the case to measure.
  takeDrawn();
  await say("Once upon a time");
  const drawn = takeDrawn();
  // One draw of one row. The 200 agent messages in the history use the same component, so a single
  // one of them drawn again would make this 2.
  expect(drawn.get("AgentMessageRow")).toBe(1);
  const others = ["StreamingPreviewTail", "OwnMessageRow", "MessageTimeline"];
  expect(drawn.has("AgentConversationPane")).toBe(false);
  // Comparing the filtered names with an empty list makes a failure say which component was drawn.
  expect(others.filter((name) => drawn.has(name))).toEqual([]);
  expect([...drawn.keys()].filter((name) => /Sidebar|Composer|Header/.test(name))).toEqual([]);
});

test("Those who listen hear what an agent does once, and nothing that passes at once", async () => {
  const core = new CoreDouble(workspaceAnswers());
  const question = message("q1", "human", "Are they ripe?");
  core.answers["conv.open"] = snapshot([question], { pending: {} });
  // Has to come before the application is shown, so that the timeouts it sets run on the fake
  // clock. Frames and intervals stay real, and the page goes on drawing.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  showApplication(core);
  const seen = (text: string) => expect.element(page.getByText(text).first()).toBeVisible();
  // Reads the paragraphs of the live regions directly under the body, which is what a screen
  // reader is given. With nothing to say the list is empty.
  const heard = () =>
    [...document.querySelectorAll("body > [aria-live] > p")].map(({ textContent }) => textContent);
  // The changes are laid over an empty preview and not over the last one, so a call with a stage
  // alone also takes the earlier content away.
  const show = (changes: object) => {
    const preview = { message_id: "n1", sender_name: "Fern", content: "", ui: null, stage: "" };
    core.emit("conv:session:s1", "preview_snapshot", {
      convStreamId: "session:s1",
      preview: { ...preview, ...changes },
    });
  };
  await seen("Working");
  vi.advanceTimersByTime(1000);
  expect(heard()).toContain("Working");
  // Gives "Working" the time to leave the live region again. Otherwise the empty list expected
  // after the next step would still hold it.
  vi.advanceTimersByTime(5000);
  show({ screen: [{ action: "step", text: "Opening notes" }] });
  await seen("Opening notes");
  vi.advanceTimersByTime(1000);
  expect(heard()).toEqual([]);
  show({ content: "They are" });
  await seen("Writing a reply");
  // Half a second is too short for "Writing a reply" to be said. The stage that follows takes its
  // place, and a second later that one alone is heard.
  vi.advanceTimersByTime(500);
  show({ stage: "reading" });
  await seen("Reading");
  vi.advanceTimersByTime(1000);
  expect(heard()).toEqual(["Reading the conversation"]);
});

test("Keys enter the messages at the latest, also after a dialog took the focus out", async () => {
  await openConversation(3);
  const composer = document.querySelector<HTMLElement>("textarea[data-composer]")!;
  const chosen = () => document.querySelector("[data-key-chosen]")?.textContent;
  composer.focus();
  // Shift and Tab lead from the composer to the latest message, "Message 2" of 0 to 2, and the
  // arrow goes one up to "Message 1".
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{ArrowUp}");
  await expect.poll(chosen).toContain("Message 1");
  // For this one move of the focus the document claims not to have it, as when a dialog outside
  // the page took it. The real answer is back before the next keys are pressed.
  const elsewhere = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  composer.focus();
  elsewhere.mockRestore();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.poll(chosen).toContain("Message 2");
});

test("Only an answer of which nothing is heard any more is said to stand still", async () => {
  const { core } = await openConversation(2);
  // The date is faked together with the interval, so that a step of 20 seconds moves both the
  // ticks and the time they compare.
  vi.useFakeTimers({ toFake: ["setInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const standsStill = page.getByText("No recent progress");
  const say = async (content: string) => {
    const preview = { message_id: "n1", sender_name: "Fern", content, ui: null, stage: "" };
    core.emit("conv:session:s1", "preview_snapshot", { convStreamId: "session:s1", preview });
    await expect.element(page.getByText(content)).toBeVisible();
  };
  // Four parts, each with 20 seconds after it, make 80 seconds without a notice, so the time must
  // be counted from the latest part and not from the start of the answer.
  for (let part = 0; part < 4; part += 1) {
    await say(`Part ${part}`);
    vi.advanceTimersByTime(20_000);
    // A check that something is absent would pass before the page had drawn. A real frame gives
    // the notice its chance to appear.
    await new Promise(requestAnimationFrame);
    await expect.element(standsStill).not.toBeInTheDocument();
  }
  // Now 40 seconds have passed since "Part 3", and that is long enough.
  vi.advanceTimersByTime(20_000);
  await expect.element(standsStill).toBeVisible();
});

test("When an answer ends, the line that is read and what is selected stay", async () => {
  const { core, messages } = await openConversation(60);
  // Called without content it sends null as the preview, which ends the stream.
  const say = (content?: string) =>
    core.emit("conv:session:s1", "preview_snapshot", {
      convStreamId: "session:s1",
      preview:
        content === undefined
          ? null
          : { message_id: "n1", sender_name: "Fern", content, ui: null, stage: "" },
    });
  const text = (length: number) => longAnswer.slice(0, length);
  const list = document.querySelector("[data-message-list]") as HTMLElement;
  const row = () => document.querySelector('[data-message-id="n1"]');
  // Twenty parts, from 60 to 5760 characters, with a frame after each, so that the list grows step
  // by step as it does with a real answer.
  for (let length = 60; length < 6000; length += 300) {
    say(text(length));
    await new Promise(requestAnimationFrame);
  }
  await untilNothingIsDrawn();
  // Setting scrollTop sends no wheel event, and an event made by a script doesn't scroll. Both
  // together look like a person who scrolls up.
  list.dispatchEvent(new WheelEvent("wheel", { deltaY: -800, bubbles: true }));
  list.scrollTop -= 800;
  await untilNothingIsDrawn();

  const isInSight = (one: Element) => one.getBoundingClientRect().top > 300;
  // The element itself is kept and not looked up again later. If the row were built anew, this
  // paragraph would be detached, its top would be 0 instead of more than 300, and the test would
  // fail.
  const read = [...(row()?.querySelectorAll("p") ?? [])].find(isInSight) as Element;
  const { top } = read.getBoundingClientRect();
  getSelection()?.selectAllChildren(read);
  const selected = String(getSelection());
  say(text(8000));
  // The finished message has the id of the preview, and is in place before the event that makes
  // the page ask for it. The preview ends right after, with no wait between.
  core.answers["conv.open"] = snapshot([...messages, message("n1", "agent", text(8000))]);
  core.emit("conv:session:s1", "conversation_changed", { convStreamId: "session:s1" });
  say();
  await vi.waitFor(() => expect(document.body.textContent).not.toContain("Writing a reply"));
  await untilNothingIsDrawn();
  // With 0 digits the two may differ by less than half a pixel.
  expect(read.getBoundingClientRect().top).toBeCloseTo(top, 0);
  // Without this, a selection that was empty from the start would pass as one that stayed.
  expect(selected).not.toBe("");
  expect(String(getSelection())).toBe(selected);
});

test("A click on another conversation draws that one, then its messages, and the rows that change", async () => {
  showApplication(orchardCore());
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  await untilNothingIsDrawn();
  await page.getByRole("button", { name: /^Moss / }).click();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
  const drawn = takeDrawn();
  expect(drawn.get("AgentConversationPane")).toBe(2);
  // The row that was chosen before and the one that is chosen now. The other rows of the sidebar
  // have nothing to change.
  expect(drawn.get("ConversationRow")).toBe(2);
  const others = ["WorkbenchShell", "NavRail", "SidebarHeader", "SidebarFooter", "SettingsDialog"];
  expect(others.filter((name) => drawn.has(name))).toEqual([]);
  // Whoever listens hears which one it is, and nothing of the one before.
  const heard = () => document.querySelector("body > [aria-live] > p")?.textContent;
  await vi.waitFor(() => expect(heard()).toMatch(/^Moss/));
});

test("A reaction draws one row again, however long the conversation", async () => {
  const { core, messages } = await openConversation(2000);
  const reaction = { emoji: "👍", by: [{ id: "u2", name: "Moss" }] };
  // The last of 2000 has the index 1999, which is not divisible by 3, so the reaction lands on a
  // message of the agent. The other 1999 stay as they were.
  core.answers["conv.open"] = snapshot([
    ...messages.slice(0, -1),
    { ...messages.at(-1)!, reactions: [reaction] },
  ]);
  core.emit("conv:session:s1", "conversation_changed");
  await vi.waitFor(() => expect(document.body.textContent).toContain("👍"));
  const drawn = takeDrawn();
  // A component that wasn't drawn has no entry, hence the zeros. The sum covers both kinds of row,
  // so one draw too many in either shows.
  expect((drawn.get("AgentMessageRow") ?? 0) + (drawn.get("OwnMessageRow") ?? 0)).toBe(1);
});

test("A message that cannot be drawn says so, and the others stay", async () => {
  const silence = vi.spyOn(console, "error").mockImplementation(() => undefined);
  // A table block without its contents breaks the drawing of its row. The types don't allow such a
  // block, which is why it is cast below.
  const broken = { ...message("m2", "agent", ""), blocks: [{ type: "table" }] };
  const core = new CoreDouble(
    workspaceAnswers([
      message("m1", "human", "Before"),
      broken as unknown as ReturnType<typeof message>,
      message("m3", "human", "After"),
    ]),
  );
  showApplication(core);
  await expect.element(page.getByText("After")).toBeVisible();
  await expect.element(page.getByText("Before").first()).toBeVisible();
  const row = document.querySelector('[data-message-id="m2"]');
  // The whole text of the row is compared, so nothing half drawn may stand beside the sentence.
  expect(row?.textContent).toBe("This content couldn't be displayed.");
  silence.mockRestore();
});

test("Who listens hears all of a long answer, what came with it, and that it broke off", async () => {
  const { core, messages } = await openConversation(3);
  // A hundred sentences of 16 characters come before the ending. Hearing "Up 37.9 %" after 1600
  // characters shows that nothing was cut off.
  const answer = message("m9", "agent", `${"So many apples. ".repeat(100)}Up 37.9 %`);
  const failure = { type: "notice", key: "turn_error", code: "model_error" } as const;
  const file = { type: "attachment", name: "apples.xlsx", size: "" } as const;
  const blocks = [...answer.blocks, file, failure];
  core.answers["conv.open"] = snapshot([...messages, { ...answer, blocks }]);
  core.emit("conv:session:s1", "outbox_changed");
  const heard = page.getByText(/^Fern: So many apples/);
  await expect
    .element(heard)
    .toHaveTextContent(/^Fern: So many .* Up 37.9 % File: apples.xlsx The model call failed/);
});

test.each([
  ["At one's own computer, the way to a new key", false, "Lend a model"],
  ["At a service, where its new key belongs,", true, "models.json"],
])("%s stands below a failure, with one way to try again", async (_name, isAtService, way) => {
  const failure = { type: "notice", key: "turn_error", code: "model_key_refused" } as const;
  const answer = { ...message("m1", "agent", ""), blocks: [failure] };
  const core = new CoreDouble(workspaceAnswers([message("m0", "human", "Are they ripe?"), answer]));
  const identity = { ...orchardShell.identity, at_service: isAtService };
  // The shell's answer must be set before the application starts and asks for it. Only at_service
  // differs between the two cases.
  core.answers["workspace.getShell"] = { ...orchardShell, identity };
  showApplication(core);
  await expect.element(page.getByText(way)).toBeVisible();
  // The click needs exactly one match, so a second "Try again" on the page would fail here.
  await page.getByRole("button", { name: "Try again" }).click();
  await expect.poll(() => core.called("conv.answerAgain")).toHaveLength(1);
});

test("Who listens hears of answers that hold no words of their own", async () => {
  const { core, messages } = await openConversation(3);
  const answer = message("m9", "agent", "");
  // A locator looks anew each time it is used, so this one serves for both answers below.
  const heard = page.getByText(/^Fern: /).last();
  // What is heard begins with the notice about the limit, and not with the text "Paused" that the
  // block carries.
  const limit = { type: "text", text: "Paused", billingNotice: "agent_limit" } as const;
  core.answers["conv.open"] = snapshot([...messages, { ...answer, blocks: [limit] }]);
  core.emit("conv:session:s1", "outbox_changed");
  await expect.element(heard).toHaveTextContent(/^Fern: This agent has reached its monthly/);
  // The new id makes this a message of its own. It takes the place of m9 in the snapshot, which
  // holds just one of the two at a time.
  const silence = {
    ...message("m10", "agent", ""),
    blocks: [{ type: "notice", key: "silent_turn" } as const],
  };
  core.answers["conv.open"] = snapshot([...messages, silence]);
  core.emit("conv:session:s1", "outbox_changed");
  await expect.element(heard).toHaveTextContent(/^Fern: The agent finished this turn without/);
});
