import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** What a block says in words that the message doesn't hold: how the answer ended, or what came of it. */
export function useNoticeText(): (block: MessageBlock) => string {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  return (block) => {
    if (block.type === "text" && block.billingNotice)
      return t(`settings.threads.billing_notice.${block.billingNotice}`);
    // The agent may call its work done all the same.
    if (block.type === "steps")
      return block.items
        .flatMap(({ status, text, plain }) =>
          status === "failed" || status === "stopped"
            ? t("desktop.message.row", {
                name: t(`desktop.conversation.step_${status}`),
                text: plain ? text : stripPreviewMarkup(text),
              })
            : [],
        )
        .join("\n");
    if (block.type !== "notice") return "";
    switch (block.key) {
      case "turn_error":
        return errorText("", block);
      case "silent_turn":
        return t("settings.threads.silent_turn_notice");
      case "sent_to_agents":
        return t("settings.threads.sent_to_agents_notice", { count: block.targets.length });
      case "sent_to_group":
        return t("settings.threads.sent_to_group_notice", { group: block.post.groupName });
      default:
        return "";
    }
  };
}
