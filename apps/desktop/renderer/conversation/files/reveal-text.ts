import { platformName } from "../../design/keys.ts";

/** What the system's file manager is called in the entry that shows a file there. */
export const revealText =
  platformName === "macos"
    ? "desktop.message.reveal_in_finder"
    : "desktop.message.reveal_in_folder";
