// A desktop's notification service, and the application that speaks to it.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import dbus, { type DefinedInterface, defineInterface } from "dbus-native";
import { expect, test, vi } from "vitest";
import { startSignedIn } from "./sign-in.ts";

test.runIf(process.platform === "linux")(
  "an answer that nobody sees raises one notice, whose click leads to it",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "orvane-bus-"));
    const broker = dbus.createBroker();
    const address = await new Promise<string>((resolve, reject) =>
      broker.listen({ socket: join(folder, "bus") }, (error, at) =>
        error ? reject(error) : resolve(at),
      ),
    );
    const desktop = dbus.createClient({ busAddress: address });
    const shown: { summary: string; body: string }[] = [];
    const daemon: DefinedInterface = defineInterface({
      name: "org.freedesktop.Notifications",
      methods: {
        GetCapabilities: { out: { known: "as" }, handler: () => ["body"] },
        CloseNotification: { in: { id: "u" }, handler: () => undefined },
        Notify: {
          in: {
            ...{ app: "s", replaces: "u", icon: "s", summary: "s", body: "s" },
            ...{ actions: "as", hints: "a{sv}", expires: "i" },
          },
          out: { id: "u" },
          handler: ({ summary, body }) => shown.push({ summary, body }),
        },
      },
      signals: {
        ActionInvoked: { args: { id: "u", key: "s" } },
        NotificationClosed: { args: { id: "u", reason: "u" } },
      },
    });
    await desktop.export("/org/freedesktop/Notifications", daemon);
    await desktop.ownName("org.freedesktop.Notifications");
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    try {
      await app.until("document.activeElement?.matches('textarea')");
      await app.protocol("Input.insertText", { text: "Show me the numbers of last week" });
      const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" };
      await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...enter });
      await app.until("document.querySelector('[role=status][aria-label*=working]')");
      await app.evaluate(`orvane.command("window.toggleQuickAsk")`);
      await vi.waitFor(() => expect(shown).toHaveLength(1), 15_000);
      expect(shown[0]).toMatchObject({ summary: "Orvane", body: expect.stringMatching(/\w/) });

      await app.evaluate(`
        places = [];
        orvane.subscribe(["navigation"], ({ payload }) => places.push(payload)).then(() => 1)`);
      daemon.emit.ActionInvoked?.(1, "default");
      await app.until("places.length === 1 && places[0].convStreamId.startsWith('session:')");
      await vi.waitFor(async () => {
        const [main] = await app.windows();
        expect(main?.isFocused).toBe(true);
      });
    } finally {
      await app.discard();
      await desktop.close();
      broker.close();
      rmSync(folder, { recursive: true, force: true });
    }
  },
);
