// Linking this computer to a workspace lets agents work on it, so a person has to
// say yes in a dialog that no page can answer.

import { coreFailure } from "@orvane/protocol/core-protocol";
import type { DesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import type { RestOf } from "@orvane/protocol/i18n/message-types";
import { nameFrom } from "@orvane/protocol/names";
import type { ConnectPrompt } from "@orvane/protocol/records/computers";
import { LONGEST_WORKSPACE_NAME } from "@orvane/protocol/records/workspace";
import type { Dialogs, HostWindow, MessageOptions } from "../platform/host.ts";
import type { CoreHost } from "./core/core-host.ts";
import type { PageCommands } from "./page-command.ts";
import { shellText } from "./texts.ts";

/**
 * The place of the yes button in the `buttons` of connectDialog. The two must change together, or
 * another button would count as consent.
 */
const CONNECT = 0;

/**
 * Stands between the page and the core for this one command: it asks the core what there is to
 * confirm, asks the person, and only then passes the command on.
 */
export function connectCommands(
  core: Pick<CoreHost, "query" | "command">,
  dialogs: Dialogs,
): PageCommands {
  return {
    async "host.connectSpace"({ window, params, newContext }) {
      const { workspaceId } = params;
      const asked = await core.query(newContext(), "host.getConnectPrompt", { workspaceId });
      // A failed question goes back to the page as it is, before any dialog is shown.
      if (!asked.ok) return asked;
      const prompt = asked.data as ConnectPrompt;
      // With nothing to ask, no dialog opens and both facts are false, whatever the page sent.
      // Otherwise the answer of the person decides, and undefined means no.
      const consent =
        prompt.kind === "none"
          ? { confirmedByMain: false, computerUse: false }
          : await ask(dialogs, window, prompt, params.computerUse === true);
      if (!consent) {
        const message = "connecting this computer was cancelled";
        return coreFailure("permission", "HOST_CONNECT_CANCELLED", message, true);
      }
      // The consent is spread last so that it overwrites confirmedByMain and computerUse from the
      // page. In the other order a page could confirm for itself.
      return core.command(newContext(), "host.connectSpace", { ...params, ...consent });
    },
  };
}

async function ask(
  dialogs: Dialogs,
  window: HostWindow | null,
  prompt: ConnectPrompt,
  wantsComputerUse: boolean,
) {
  // Another service may have named it, and must not turn or push away what stands behind it.
  const workspace = nameFrom(prompt.workspace_name ?? "", LONGEST_WORKSPACE_NAME);
  // A person can't agree to a workspace that the question can't name, so a missing name, or one of
  // which nameFrom leaves nothing, ends like a refusal without a dialog.
  if (workspace === "") return undefined;
  const options = connectDialog({ ...prompt, workspace }, wantsComputerUse);
  const { button, checked } = await dialogs.message(window, options);
  return button === CONNECT ? { confirmedByMain: true, computerUse: checked } : undefined;
}

/**
 * Only the end of a text key, so that `text` below can put the prefix back and a misspelt key
 * fails to compile.
 */
type ConfirmKey = RestOf<DesktopTextKey, "desktop.host_confirm.">;

function connectDialog(
  { kind, site, computer_use, workspace }: ConnectPrompt & { readonly workspace: string },
  wantsComputerUse: boolean,
): MessageOptions {
  // An existing link is confirmed again with its own texts, and its box starts from the setting in
  // the prompt rather than from the page's wish.
  const isLinked = kind === "confirm";
  // Only people at this computer ask its agents if there is no service.
  const here = site === "" ? "_here" : "";
  // Picks one of two keys by whether the link exists. For kind "new" and an empty site the message
  // comes from "message_here"; for "confirm" it is "confirm_message", whatever the site.
  const text = (linked: ConfirmKey, first: ConfirmKey) =>
    shellText(`desktop.host_confirm.${isLinked ? linked : first}`, { workspace, site });
  // If computer_use is null the dialog has no check box at all. False still shows one, which is
  // why the test is against null.
  return {
    title: text("title", "title"),
    message: text("confirm_message", `message${here}`),
    detail: text("confirm_detail", site === "" ? "detail_here" : "detail_shared"),
    ...(computer_use !== null && {
      checkbox: isLinked
        ? { label: shellText("desktop.computer.computer_use_title"), checked: computer_use }
        : { label: text("computer_use", "computer_use"), checked: wantsComputerUse },
    }),
    buttons: [text("confirm", "connect"), text("cancel", "cancel")],
  };
}
