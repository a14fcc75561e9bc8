import { expect, test } from "vitest";
import { personas } from "../personas.ts";
import { replyTo } from "./choose.ts";

const ask = (content: string, script = personas[0]?.script ?? "guide") =>
  replyTo({
    ...{ content, script, firstName: "Ada", timeZone: "UTC" },
    ...{ files: [], hasComputer: false, tools: [] },
  });

test.each(
  personas.flatMap(({ callsign, script, asks }) =>
    asks.map((one) => [callsign, one, script] as const),
  ),
)("%s can do what it offers: %s", (_callsign, content, script) => {
  const reply = ask(content, script);
  expect(reply.text).not.toContain("does this better");
  expect(reply.text).not.toMatch(/in my script/);
});

test.each([
  ["Write a retry helper in TypeScript", { text: /```ts/ }],
  ["Show me the numbers of last week", { figures: {} }],
  ["make a spreadsheet of it", { files: [{ name: "launch-week.xlsx" }] }],
  ["I need slides", { files: [{ name: "monday-meeting.pptx" }] }],
  ["Announce our bakery", { text: /written beforehand/ }],
  ["Could you build me a web page?", { files: [{ name: "launch-page.html" }] }],
  ["Could you design a trophy?", { files: [{ name: "bug-cup.glb" }] }],
  ["connect my browser", { blocks: [{ key: "setup_request", request: { kind: "browser" } }] }],
  [
    "connect https://tools.example/mcp",
    { wish: { ask: "add_server", title: "tools.example", address: "https://tools.example/mcp" } },
  ],
  ["connect http://tools.example/mcp", { text: /can't connect that/ }],
  ["How do I invite a colleague?", { text: /this computer only/ }],
  ["Change the theme to dark", { text: /Preferences/ }],
  ["Find the contract", { text: /search above/ }],
  ["Book me a flight", { text: /isn't in my script/ }],
  ["Please fail on purpose", { error: "internal" }],
  ["[ui-submit ref=a rev=1] Go with $18\nPrice a month: 18", { text: /\*\*Go with \$18\.\*\*/ }],
  ["@Milo thank you!", { text: /Any time/ }],
])("%s", (content, expected) => {
  const { text, ...others } = expected as { text?: RegExp };
  const reply = ask(content);
  if (text) expect(reply.text).toMatch(text);
  expect(reply).toMatchObject(others);
});
