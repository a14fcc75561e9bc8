/*
 * Gives reasonIn the output of three failed starts and expects the single line that tells why.
 */
import { expect, test } from "vitest";
import { reasonIn } from "./last-words.ts";

// In the first case four of six lines are noise, and the script's complaint yields to the logged
// error that remains. In the second, the stack is noise and the prefix is cut off. The third has
// no logged line, so the plain text is the reason, without its line break.
test.each([
  [
    "a display that is gone",
    `/usr/bin/chromium: 9: [: 25274667008: unexpected operator
[7:8:1224/113846.279921:ERROR:dbus/bus.cc:405] Failed to connect to the bus: no such file
[7:7:1224/113846.297010:ERROR:ui/ozone/platform/x11/ozone_platform_x11.cc:257] Missing X server or $DISPLAY
[7:7:1224/113846.297051:ERROR:ui/aura/env.cc:253] The platform failed to initialize.  Exiting.
[7:8:1224/113846.297999:ERROR:dbus/bus.cc:405] Failed to connect to the bus: no address
[9:9:0100/000000.335496:ERROR:content/zygote/zygote_linux.cc:662] write: Broken pipe (32)
`,
    "Missing X server or $DISPLAY",
  ],
  [
    "a sandbox that isn't allowed, before its stack",
    `[7:7:1224/113846.279921:FATAL:content/browser/zygote_host/zygote_host_impl_linux.cc:128] No usable sandbox!
#0 0x55d0c8d7e4a2 (/usr/lib/chromium/chromium+0x1)
[end of stack trace]
`,
    "No usable sandbox!",
  ],
  [
    "a library that isn't there",
    "chromium: error while loading shared libraries: libnss3.so: cannot open shared object file\n",
    "chromium: error while loading shared libraries: libnss3.so: cannot open shared object file",
  ],
])("the reason is told: %s", (_name, said, reason) => {
  expect(reasonIn(said)).toBe(reason);
});
