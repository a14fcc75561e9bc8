// Lists show a message as notices do.

export { stripPreviewMarkup as messagePreviewText } from "@orvane/protocol/preview-text";
