/*
 * Follows the tray's status line from the signed-out start through sign-in to four reports of the
 * host program. The line is found as the first disabled item of the menu, which the in-memory host
 * keeps.
 */
import { expect, test } from "vitest";
import { createTestShell } from "./test-shell.ts";

const linked = (state: string, install_state = "running", workspace_id = "w") => ({
  install_state,
  workspace_link: { workspace_id, state },
});

test("the tray tells how this computer is linked to a workspace that people know", async () => {
  const answers = {
    "auth.getBootstrap": {
      accounts: [{ account_key: "a", user_id: "u" }],
      active_account_key: "a",
      shell: { workspaces: [{ id: "w", name: "Studio", unread: true }] },
    },
  };
  const { emit, host } = createTestShell({ answers });
  const shown = () => host.trayMenu?.find(({ enabled }) => enabled === false)?.label;
  expect(shown()).toBe("Local Computer Settings…");
  // The bootstrap answer arrives through promises, so the menu changes a turn later. Then the
  // settings item is enabled, and no status has come yet.
  await new Promise(setImmediate);
  expect(shown()).toBeUndefined();
  const lines = [
    linked("linked"),
    linked("connecting"),
    linked("linked", "stopped"),
    linked("linked", "running", "foreign"),
  ].map((status) => {
    emit("host", "host_status_changed", status);
    return shown();
  });
  expect(lines).toEqual([
    "Studio: Connected",
    "Studio: Connecting…",
    "Studio: Not connected",
    undefined,
  ]);
});
