// A desktop's notification service, and the application that speaks to it.

import { expect, test, vi } from "vitest";
import { noticeService, type ShownNotice, startTestBus } from "../platform/desktop/test-bus.ts";
import { startSignedIn } from "./sign-in.ts";

test.runIf(process.platform === "linux")(
  "an answer that nobody sees raises one notice, whose click leads to it",
  async () => {
    const { address, desktop, end } = await startTestBus();
    const shown: ShownNotice[] = [];
    const daemon = noticeService(shown);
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
      await hasFocus(1);
      await app.evaluate(toggleQuickAsk);
      await hasFocus(0);
      await app.until("document.activeElement?.matches('textarea')");
      await app.protocol("Input.insertText", { text: "Show me the numbers of last week" });
      // However slow the machine is, nobody looks by the time that the answer comes.
      await app.evaluate(toggleQuickAsk);
      await hasFocus(1);
      await app.evaluate(`document.querySelector("button[aria-label='Send']").click()`);
      await vi.waitFor(() => expect(shown).toHaveLength(1), 15_000);
      expect(shown[0]).toMatchObject({ summary: "Orvane", body: expect.stringMatching(/\w/) });

      await app.evaluate(`
        places = [];
        orvane.subscribe(["navigation"], ({ payload }) => places.push(payload)).then(() => 1)`);
      daemon.emit.ActionInvoked?.(1, "default");
      await app.until("places.length === 1 && places[0].convStreamId.startsWith('session:')");
      await hasFocus(0);
    } finally {
      await app.discard();
      await end();
    }
  },
);
