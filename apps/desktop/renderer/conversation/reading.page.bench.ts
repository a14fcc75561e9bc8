// What the page's thread does for one change of a long conversation: everything from
// the core's event to finished layout.

import { flushSync } from "react-dom";
import { bench, describe } from "vitest";
import { CoreDouble } from "../dev/core-double.ts";
import { code, longAnswer, paragraph } from "../dev/long-answer.ts";
import { agentRow, inboxOf } from "../dev/orchard.ts";
import { drawApplication } from "../dev/show.tsx";
import { message, snapshot, workspaceAnswers } from "../dev/workspace-answers.ts";

/**
 * Gives the thread back to the page for at least one task, so that timers and promises there can
 * run.
 */
const turn = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms));

function messagesOf(count: number) {
  return Array.from({ length: count }, (_, index) => {
    // Lengths vary from one to seven paragraphs, and every eleventh message ends in code. Message
    // 11, for example, has 1 + 4 = 5 paragraphs and code, message 12 has six and none.
    const text = paragraph.repeat(1 + (index % 7)) + (index % 11 ? "" : code);
    return message(`m${index}`, index % 3 ? "agent" : "human", text);
  });
}

/**
 * The setups fill these and the measured functions read them when they run, so they are variables
 * of the module and hold mere placeholders until then.
 */
let close = () => undefined as unknown;
let core = new CoreDouble({});
let messages = messagesOf(0);
let list = document.body;

/** The options of a benchmark in a conversation of so many messages. */
function reading(count: number, iterations: number) {
  const setup = async () => {
    // Takes down what an earlier setup drew, so that two applications never share the document and
    // the query below can't find the old list.
    close();
    messages = messagesOf(count);
    core = new CoreDouble(workspaceAnswers(messages));
    close = drawApplication(core);
    while (!document.querySelector("[data-message-list]")) await turn(20);
    // Leaves time for work that follows the first drawing, which would otherwise fall into the
    // measurement.
    await turn(500);
    list = document.querySelector("[data-message-list]") as HTMLElement;
  };
  // With the time at 0, the number of iterations alone decides how long a benchmark runs.
  return { setup, iterations, time: 0, warmupTime: 0, warmupIterations: 0 };
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

describe("a long conversation", () => {
  let step = 0;
  bench(
    "one of 200 steps of a 20 KB answer, with 300 messages above",
    () => {
      step += 1;
      // Step 1 sends 100 characters and step 199 sends 19,900; step 200 starts again from an empty
      // answer.
      const content = longAnswer.slice(0, (step % 200) * 100);
      const preview = { message_id: "n1", sender_name: "Fern", content, ui: null, stage: "" };
      const payload = { convStreamId: "session:s1", preview };
      // Makes React render the update before the call returns, so that its work counts in this
      // iteration.
      flushSync(() => core.emit("conv:session:s1", "preview_snapshot", payload));
      // Reading the height forces the layout that the browser would otherwise put off until after
      // the measurement.
      void list.scrollHeight;
    },
    reading(300, 200),
  );

  let emoji = "🎉";
  bench(
    "a reaction among 2,000 messages, from event to layout",
    async () => {
      // Alternates so that each event brings a real change, and so that the wait below can't be
      // satisfied by the chip of the round before.
      emoji = emoji === "🎉" ? "👍" : "🎉";
      const reactions = [{ emoji, by: [{ id: "u2", name: "Moss" }] }];
      const last = { ...(messages.at(-1) as (typeof messages)[0]), reactions };
      // The new answer must be in place before the event, which itself carries no messages.
      core.answers["conv.open"] = snapshot([...messages.slice(0, -1), last]);
      core.emit("conv:session:s1", "conversation_changed");
      // Ends the wait after two seconds, so a reaction that never appears can't hang the run.
      const until = performance.now() + 2000;
      while (!list.querySelector(`[aria-label^="${emoji}"]`) && performance.now() < until)
        await turn();
    },
    reading(2000, 20),
  );

  bench(
    "a frame while scrolling through 5,000 messages",
    async () => {
      // An event made by script doesn't scroll by itself; it informs the listeners, and the next
      // line moves the list.
      list.dispatchEvent(new WheelEvent("wheel", { deltaY: -120, bubbles: true }));
      list.scrollTop -= 120;
      await nextFrame();
    },
    reading(5000, 1000),
  );
});

describe("a workspace with 200 conversations", () => {
  const names = Array.from({ length: 200 }, (_, index) => `Fern${index}`);
  let next = 0;
  /** The options of a benchmark in which every conversation holds these messages. */
  const open = (all: typeof messages, iterations: number) => ({
    setup: async () => {
      close();
      next = 0;
      // Pages get their answers as text.
      const text = JSON.stringify(snapshot(all));
      // Parsing the text on every request gives the page new objects each time, as a real answer
      // would, and puts the cost of parsing into the measurement.
      core = new CoreDouble({
        ...workspaceAnswers(all),
        "inbox.open": inboxOf(names.map((name) => agentRow(name))),
        "conv.open": ({ convStreamId }: { readonly convStreamId: string }) => ({
          ok: true,
          rev: core.rev,
          data: { ...JSON.parse(text), conv_stream_id: convStreamId },
        }),
      });
      close = drawApplication(core);
      while (!document.querySelector("[data-message-list]")) await turn(20);
      await turn(500);
    },
    iterations,
    time: 0,
    warmupTime: 0,
    warmupIterations: 4,
  });
  const clickNext = async () => {
    // Goes round the first five conversations: 1, 2, 3, 4, 0 and again.
    next = (next + 1) % 5;
    const name = `Fern${next}`;
    // "Fern1" also begins "Fern10", so this relies on the shorter name's row coming first.
    const row = [...document.querySelectorAll<HTMLElement>("aside button")].find((button) =>
      button.textContent?.startsWith(name),
    );
    // The switch is recognised by a different list element. A moment with no list at all counts as
    // not yet switched.
    const before = document.querySelector("[data-message-list]");
    row?.click();
    const until = performance.now() + 2000;
    while (
      (document.querySelector("[data-message-list]") ?? before) === before &&
      performance.now() < until
    )
      await turn();
    void document.body.scrollHeight;
  };

  const few = messagesOf(100);
  const long = message("long", "agent", (paragraph.repeat(3) + code).repeat(680));
  bench("a click on another conversation, until it is laid out", clickNext, open(few, 40));
  bench("the same with 10,000 messages", clickNext, open(messagesOf(10_000), 20));
  bench("the same with a message of 300 KB", clickNext, open([...few, long], 20));

  let typed = "";
  bench(
    "a letter in the composer, until it is laid out",
    () => {
      // Grows to 81 letters and then starts again from empty, so the field stays short.
      typed = typed.length > 80 ? "" : `${typed}a`;
      const field = document.querySelector("textarea[data-composer]") as HTMLTextAreaElement;
      // React keeps its own setter on the element to track the value. Using the prototype's setter
      // goes past it, so that React sees the input event as a change.
      const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value") ?? {};
      set?.call(field, typed);
      flushSync(() => field.dispatchEvent(new InputEvent("input", { bubbles: true })));
      void document.body.scrollHeight;
    },
    open(few, 200),
  );
});
