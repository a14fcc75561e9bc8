import type { DesktopBridge } from "../../shared/bridge.ts";

declare global {
  interface Window {
    /** Absent when the page was opened outside the shell. */
    orvane?: DesktopBridge;
  }
}
