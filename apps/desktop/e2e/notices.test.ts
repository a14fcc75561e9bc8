// A desktop's services, and the application that speaks to them.

import { LISTENED_TO } from "@orvane/protocol/bridge";
import { TestService } from "@orvane/service/test-service";
import { defineInterface } from "dbus-native";
import { expect, test, vi } from "vitest";
import { noticeService, type ShownNotice, startTestBus } from "../platform/desktop/test-bus.ts";
import { press, shows } from "./person.ts";
import { openedPage, startSignedIn } from "./sign-in.ts";

test.runIf(process.platform === "linux")(
  "an answer that nobody sees raises one notice, whose click leads to it",
  async () => {
    const { address, desktop, end } = await startTestBus();
    const shown: ShownNotice[] = [];
    const daemon = noticeService(shown);
    // The service is on the bus under its name before the application starts, and the address
    // given to the application leads it to this bus instead of the desktop's own.
    await desktop.export("/org/freedesktop/Notifications", daemon);
    await desktop.ownName("org.freedesktop.Notifications");
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    try {
      const toggleQuickAsk = `orvane.command("window.toggleQuickAsk")`;
      const hasFocus = (window: number) =>
        vi.waitFor(async () => {
          expect((await app.windows())[window]?.isFocused).toBe(true);
        }, 30_000);
      // It takes its time to open once, and then is there before the answer.
      await app.evaluate(toggleQuickAsk);
      // From here the focus goes to the second window, back to the first for typing, and to the
      // second again before the question is sent.
      await hasFocus(1);
      await app.evaluate(toggleQuickAsk);
      await hasFocus(0);
      // Inserted text goes to the element with the focus, so the composer must have it first.
      await app.until("document.activeElement?.matches('textarea')");
      await app.protocol("Input.insertText", { text: "Show me the numbers of last week" });
      // However slow the machine is, nobody looks by the time that the answer comes.
      await app.evaluate(toggleQuickAsk);
      await hasFocus(1);
      // A click made by script leaves the focus with the other window, so the conversation isn't
      // being looked at when the answer comes.
      await app.evaluate(`document.querySelector("button[aria-label='Send']").click()`);
      await vi.waitFor(() => expect(shown).toHaveLength(1), 15_000);
      expect(shown[0]).toMatchObject({ summary: "Orvane", body: expect.stringMatching(/\w/) });

      // Subscribed before the notice is clicked, or the navigation could pass unheard.
      await app.evaluate(`
        places = [];
        orvane.subscribe(["navigation"], ({ payload }) => places.push(payload)).then(() => 1)`);
      // Stands for a click on the notice itself: "default" is the action that desktops send for
      // it, and 1 is the id of the first notice.
      daemon.emit.ActionInvoked?.(1, "default");
      await app.until("places.length === 1 && places[0].convStreamId.startsWith('session:')");
      await hasFocus(0);
    } finally {
      await app.discard();
      await end();
    }
  },
);

test.runIf(process.platform === "linux")(
  "a colleague's words raise a notice unless their group is on the screen, in whichever account",
  async () => {
    const { address, desktop, end } = await startTestBus();
    const shown: ShownNotice[] = [];
    const daemon = noticeService(shown);
    await desktop.export("/org/freedesktop/Notifications", daemon);
    await desktop.ownName("org.freedesktop.Notifications");
    const house = await TestService.open();
    const ann = await house.connect(await house.enter("Ann"));
    const workspaceId = await ann.workspace();
    const group = await ann.group("Harvest");
    // The invitation is tied to the group, so whoever follows it lands in Harvest.
    const { code } = await ann.invite({ group_id: group.id });
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    const say = (words: string) => ann.send(workspaceId, `group:${group.id}`, words);
    // Looks only inside the section of the group, so the same words in a list or a preview don't
    // count.
    const isRead = (words: string) =>
      app.until(`document.querySelector("section[aria-label='Harvest']").innerText
        .includes(${JSON.stringify(words)})`);
    /** The service knows by then what is in sight. */
    const isAllRead = () =>
      app.until(`(await orvane.query("inbox.open", ${JSON.stringify({ workspaceId })}))
        .data.rows.every(({ unread }) => !unread)`);
    const expectTold = async (words: string) => {
      await say(words);
      await vi.waitFor(() => expect(shown.at(-1)?.body).toContain(words), 15_000);
    };
    try {
      const inviteCode = `${house.origin}/app/join/${code}`;
      await app.evaluate(
        `orvane.command("auth.startBrowserSignIn", ${JSON.stringify({ inviteCode })}).then(() => 1)`,
      );
      const body = new URLSearchParams({ name: "Ben", email: "ben@x.y" });
      // The test sends the form of the sign-in page itself, in place of a browser.
      await fetch(await openedPage(app), { method: "POST", body });
      await app.until(shows("Ben joined the group"));
      await isAllRead();
      await say("Welcome");
      await isRead("Welcome");
      // Checked only once the words are on the screen; before that, an empty list would prove
      // little.
      expect(shown).toEqual([]);

      await press(app, "Members");
      // Ann may write only after the group has left the screen, or her words could still count as
      // seen.
      await app.until("!document.querySelector(`section[aria-label='Harvest']`)");
      await expectTold("Where are you?");
      await app.evaluate("location.reload()");
      await isRead("Where are you?");
      await isAllRead();
      await say("There you are");
      await isRead("There you are");
      // The one notice is that of "Where are you?". After the reload the group is in sight again,
      // and "There you are" has added none.
      expect(shown).toHaveLength(1);

      // The key of the account that is marked as here. Switching to it puts the account that
      // joined Harvest out of use, and "Wren" shows that the switch is done.
      const home = `orvane.query("auth.getAccounts", {}).then(({ data }) =>
        data.find(({ here }) => here).account_key)`;
      await app.evaluate(`${home}.then((accountKey) =>
        orvane.command("auth.useAccount", { accountKey })).then(() => 1)`);
      await app.until(shows("Wren"));
      await expectTold("Gone again?");
      // The ids count up from 1, so the number of notices is the id of the latest. Its click has
      // to bring back both the other account and the group, since isRead looks for the section of
      // Harvest.
      daemon.emit.ActionInvoked?.(shown.length, "default");
      await isRead("There you are");
    } finally {
      // The application goes first, while the service and the bus it speaks to are still there.
      await app.discard();
      await house.discard();
      await end();
    }
  },
);

test.runIf(process.platform === "linux")(
  "a window knows whether anybody listens to it",
  async () => {
    const { address, desktop, end } = await startTestBus();
    // The service says from the start that somebody is listening, and the application has to carry
    // that over to the root element of its page.
    const properties = { IsEnabled: { type: "b", get: () => true } };
    await desktop.export("/org/a11y/bus", defineInterface({ name: "org.a11y.Status", properties }));
    await desktop.ownName("org.a11y.Bus");
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    try {
      await app.until(`document.documentElement.hasAttribute("${LISTENED_TO}")`);
    } finally {
      await app.discard();
      await end();
    }
  },
);
