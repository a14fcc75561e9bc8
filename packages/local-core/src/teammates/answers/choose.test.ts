import { expect, test } from "vitest";
import { asksOf, personas } from "../personas.ts";
import { languageOf } from "../spoken/language-of.ts";
import { say, spokenLocales } from "../spoken/spoken.ts";
import { replyTo } from "./choose.ts";
import { isOtherAnswer } from "./small-talk.ts";

const ask = (content: string, script = personas[0]?.script ?? "guide", more = {}) =>
  replyTo({
    content,
    script,
    locale: "en",
    firstName: "Ada",
    timeZone: "UTC",
    files: [],
    ...more,
    hasComputer: false,
    tools: [],
  });

test.each(
  spokenLocales.flatMap((locale) =>
    personas.flatMap(({ callsign, script }) =>
      asksOf(script, locale).map((one) => [locale, callsign, one, script] as const),
    ),
  ),
)("in %s, %s can do what it offers: %s", (locale, _callsign, content, script) => {
  const reply = ask(content, script);
  const other = say(locale, "other.better", { name: "" }).trim().slice(0, 12);
  expect(reply.text).not.toContain(other);
  expect(isOtherAnswer(reply.text)).toBe(false);
  expect(languageOf(reply.text.replace(/```.*```/s, ""), "")).toBe(locale);
});

test.each([
  ["Necesito diapositivas para el lunes", "slides"],
  ["Você pode fazer uma planilha da semana?", "spreadsheet"],
  ["做一个发布的网页", "page"],
  ["怎樣連接模型？", "way.scripted_here"],
  ["プレゼンを作って、月曜の会議で使います", "slides"],
  ["안녕하세요!", "hello.guide"],
  ["ขอบคุณมาก", "thanks.guide"],
  ["¿Qué tiempo hace en Lisboa?", "other.unknown"],
  ["Qual é a capital da Mongólia?", "other.unknown"],
  ["蒙古的首都是哪里", "other.unknown"],
  ["モンゴルの首都は？", "other.unknown"],
] as const)("%s is answered in its own language", (content, key) => {
  const locale = languageOf(content, "en");
  const said = say(locale, key, { name: "Ada", help: say(locale, "ask.help") });
  expect(locale).not.toBe("en");
  expect(ask(content).text).toContain(said);
});

test.each([
  ["No", "en"],
  ["no problem", "en"],
  ["files e1", "en"],
  ["Do not send", "pt"],
  ["Hola", "en"],
])("%s tells its language by more than one small word that others have, too", (content, locale) => {
  expect(languageOf(content, locale)).toBe(content === "Hola" ? "es" : "en");
});

test.each([
  ["Where do I connect an account?", "settings=connectors"],
  ["Where are my scheduled jobs?", "/app/scheduled"],
  ["¿Dónde están los demás agentes?", "/app/agent-marketplace"],
  ["怎么连接其他服务？", "settings=connectors"],
  ["コンピューターはどこで設定しますか", "settings=my-computer"],
])("%s is told with a link", (content, link) => {
  expect(ask(content).text).toContain(link);
});

test.each([
  "Make a spreadsheet of my expenses",
  "Announce our bakery",
  "Plan my holidays",
  "Haz una presentación sobre los volcanes",
  "経費のスプレッドシートを作って",
])("%s is not answered with the matters of others", (content) => {
  const reply = ask(content);
  expect(reply).toEqual({ text: expect.any(String), card: expect.anything() });
  expect(reply.text).toBe(say(languageOf(content, "en"), "other.again"));
});

test("a second question beyond the script gets one line, and what can be pressed", () => {
  const again = ask("Book me a flight", "guide", { isStuck: true });
  expect(again).toMatchObject({
    text: "I'd need a model for that. Without one, I can do this:",
    card: { children: [{ label: "What can you all do?" }, {}, {}, { action: "send" }] },
  });
  const pressed = ask("[ui-submit ref=a rev=1] How do I connect a model?");
  expect(pressed.blocks).toMatchObject([{ request: { kind: "model" } }]);
  expect(ask("hello all, could somebody look at the venue contract?").text).toMatch(/in my script/);
});

test.each([
  ["What does this say about the notice period?", {}],
  ["", {}],
  ["", { inGroup: true }],
  ["@Wren", { inGroup: true }],
  ["and?", { inGroup: true, isStuck: true, files: [] }],
])("no teammate seems to have read a file: %j %j", (content, more) => {
  const files = [{ name: "lease.docx", mime_type: "application/msword" }];
  expect(ask(content, "writer", { files, ...more })).toMatchObject({
    text: expect.stringContaining("need a model for that"),
    card: {},
  });
});

test.each([
  ["Write a retry helper in TypeScript", { text: /```ts/ }],
  ["Show me the numbers of last week", { figures: {} }],
  ["Put launch week in a spreadsheet", { files: [{ name: "launch-week.xlsx" }] }],
  ["I need slides on Monday", { files: [{ name: "monday-meeting.pptx" }] }],
  ["Could you build me a web page for the launch?", { files: [{ name: "launch-page.html" }] }],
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
