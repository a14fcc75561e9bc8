/*
 * Runs a signed-in application against a session bus and a panel of the test's own, and reads the
 * icon's menu through that panel while the page is clicked through to a connected computer. The
 * bus comes first, since the application needs its address at the start, and ends last.
 */
import { expect, test, vi } from "vitest";
import { startTestBus, startTestPanel } from "../platform/desktop/test-bus.ts";
import { agreeToShell, press } from "./person.ts";
import { startSignedIn } from "./sign-in.ts";

test.runIf(process.platform === "linux")(
  "the icon's menu tells whether this computer is connected",
  async () => {
    const { address, desktop, end } = await startTestBus();
    const panel = await startTestPanel(desktop);
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    const reads = (text: string) =>
      vi.waitFor(async () => expect(await panel.menu()).toContain(text), 30_000);
    try {
      await reads("Open Orvane");
      await press(app, "Explore agents");
      await press(app, "Local agents");
      await press(app, "Manage computers");
      await press(app, "Connect this computer");
      await agreeToShell(app);
      await reads("Ada's workspace: Connected");
    } finally {
      await app.discard();
      await end();
    }
  },
);
