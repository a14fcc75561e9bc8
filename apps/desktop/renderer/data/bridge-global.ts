import type { DesktopBridge } from "@orvane/protocol/bridge";

declare global {
  interface Window {
    /** Absent when the page was opened outside the shell. */
    orvane?: DesktopBridge;
  }
}
