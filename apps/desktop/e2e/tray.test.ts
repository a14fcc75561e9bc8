// A Linux panel that shows icons, and the application whose menu it asks for.

import dbus, { defineInterface } from "dbus-native";
import { expect, test, vi } from "vitest";
import { startTestBus } from "../platform/desktop/test-bus.ts";
import { agreeToShell, press } from "./person.ts";
import { startSignedIn } from "./sign-in.ts";

test.runIf(process.platform === "linux")(
  "the icon's menu tells whether this computer is connected",
  async () => {
    const { address, desktop, end } = await startTestBus();
    let owner = "";
    const watcher = defineInterface({
      name: "org.kde.StatusNotifierWatcher",
      methods: {
        RegisterStatusNotifierItem: {
          in: { service: "s" },
          handler: (_item, { sender }) => {
            owner = sender ?? "";
          },
        },
      },
    });
    await desktop.export("/StatusNotifierWatcher", watcher);
    await desktop.ownName("org.kde.StatusNotifierWatcher");
    const app = await startSignedIn({ DBUS_SESSION_BUS_ADDRESS: address });
    const reads = (text: string) =>
      vi.waitFor(async () => {
        const item = await desktop.getInterface(
          owner,
          "/StatusNotifierItem",
          "org.kde.StatusNotifierItem",
        );
        const menu = await desktop.invoke({
          destination: owner,
          path: dbus.variantValue<string>(await item.$readProp("Menu")),
          interface: "com.canonical.dbusmenu",
          member: "GetLayout",
          ...{ signature: "iias", body: [0, -1, []] },
        });
        expect(JSON.stringify(menu)).toContain(text);
      }, 30_000);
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
