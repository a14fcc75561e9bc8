// What a person chose on a card is said as a message. It begins with a mark that names the
// card, which is left out wherever people read the words alone.

const mark = /^\[ui-submit\b[^\]]*\]\s*/;

export const isCardAnswer = (text: string): boolean => text.startsWith("[ui-submit ");

export const withoutCardMark = (text: string): string => text.replace(mark, "");
