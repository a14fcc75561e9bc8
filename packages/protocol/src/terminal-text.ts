// What programs write for a terminal, as plain text: without colours, titles and links. Node's
// own function for it takes minutes over a text that is made for that.

const title = "\\u001b\\][^\\u0007\\u001b\\u009c\\n]*(?:\\u0007|\\u001b\\\\|\\u009c)";
const order = "(?:\\u001b\\[|\\u009b)[0-?]*[ -/]*[@-~]";
const shortOrder = "\\u001b[ -/]*[0-~]";
const codes = new RegExp([title, order, shortOrder].join("|"), "g");

export const plainOutput = (text: string): string => text.replace(codes, "");
