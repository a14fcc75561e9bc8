// Plain sentences in all eight languages, and what stands on the card that answers them.

import { restoreUiState } from "@orvane/protocol/cards/form-fields";
import { parseUiSubmit } from "@orvane/protocol/cards/form-submission";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pressed } from "../../test-reminders.ts";
import type { When } from "../task-times.ts";
import { replyTo } from "./choose.ts";
import type { Question, Reply } from "./reply.ts";

/**
 * In early March Berlin is one hour ahead of UTC, so the frozen clock, written with +01:00, reads
 * 10:15 there. The expected times below are wall times of this zone.
 */
const timeZone = "Europe/Berlin";
/**
 * The locale stays English although many rows are in other languages: those requests have to be
 * recognised by their own words.
 */
const question: Question = {
  content: "",
  locale: "en",
  script: "guide",
  firstName: "Ada",
  timeZone,
  files: [],
  hasComputer: false,
  tools: [],
};
/**
 * No card goes along, so the words are answered as a new request and not as a choice.
 */
const ask = (content: string) => replyTo({ ...question, content });

/**
 * `Reply.card` is typed as unknown; this names just the part that the table reads.
 */
interface Card {
  readonly state: Readonly<Record<string, string>>;
}

// A Wednesday.
beforeEach(() =>
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-03-04T10:15:00+01:00") }),
);
afterEach(() => void vi.useRealTimers());

// A row is what was said, " = ", and what the card then holds: the text and, after " | ", the
// time. "+10" is minutes from now, "+1 9:0" is tomorrow at nine, and "* * 1-5 17:30" is a
// repeating day in cron's order with its clock. Minutes are not padded. A time that is not taken
// over stays in the text: at 10:15, "at 8" stays there, while "at 11" is still ahead and becomes
// "+0 11:0".
test.each(
  `
  Remind me to call the bank = call the bank
  Remind me in 10 minutes to drink water = drink water | +10
  remind me in 2 hours to move the car = move the car | +120
  remind me in one minute to call = call | +1
  Remind me in an hour to buy two tickets = buy two tickets | +60
  Recuérdame en una hora llamar = llamar | +60
  Lembre-me daqui a dois minutos de ligar = ligar | +2
  十分钟后提醒我开会 = 开会 | +10
  四十分钟后提醒我开会 = 四十分钟后 开会
  一時間後に会議をリマインドして = 会議 | +60
  한 시간 후에 회의하라고 알려줘 = 회의하라고 | +60
  열한 시간 후에 회의하라고 알려줘 = 열한 시간 후에 회의하라고
  เตือนฉันอีกหนึ่งชั่วโมงให้โทร = โทร | +60
  Please remind me tomorrow at 9:00 to call the bank. = call the bank | +1 9:0
  Remind me every day at 9:00: stretch = stretch | * * * 9:0
  remind me at 4pm to get milk = get milk | +0 16:0
  Remind me every weekday at 17:30 to log my hours = log my hours | * * 1-5 17:30
  Remind me every Monday to send the update = send the update | * * 1
  remind me the day after tomorrow to pack = the day after tomorrow to pack
  Remind me to call mum at 17:00 and dad at 18:00 = call mum at 17:00 and dad at 18:00
  remind me tonight at 8:30 to call = tonight at 8:30 to call
  Recuérdame dentro de 10 minutos beber agua = beber agua | +10
  Recuérdame en 2 horas mover el coche = mover el coche | +120
  Recuérdame mañana a las 14:30 llamar al banco = llamar al banco | +1 14:30
  recuérdame el lunes por la mañana regar = el lunes por la mañana regar
  Lembre-me amanhã às 9:00 de ligar para o banco = ligar para o banco | +1 9:0
  Lembre-me daqui a 10 minutos de beber água = beber água | +10
  明天9:30提醒我开会 = 开会 | +1 9:30
  大后天提醒我交房租 = 大后天 交房租
  每天晚上9:30提醒我吃藥 = 晚上9:30 吃藥 | * * *
  10分後に水を飲むのをリマインドして = 水を飲む | +10
  明日15:00に銀行に電話するのをリマインドして = 銀行に電話する | +1 15:0
  １０分後に電話をリマインドして = 電話 | +10
  10분 후에 물 마시라고 알려줘 = 물 마시라고 | +10
  10분 뒤에 회의하라고 알려줘 = 회의하라고 | +10
  내일 15:00에 은행에 전화하라고 알려줘 = 은행에 전화하라고 | +1 15:0
  เตือนฉันอีก 10 นาทีให้ดื่มน้ำ = ดื่มน้ำ | +10
  เตือนฉันพรุ่งนี้เวลา 14:00 ให้โทรหาธนาคาร = โทรหาธนาคาร | +1 14:0
  Can you remind me about the meeting at 3:00 PM? = the meeting | +0 15:0
  Could you please remind me tomorrow to call Bo? = call Bo | +1
  Remind me to ask Bo: are you coming? = ask Bo: are you coming?
  ¿Puedes recordarme mañana llamar al banco? = llamar al banco | +1
  ¿Me recuerdas llamar al banco, por favor? = llamar al banco
  Você pode me lembrar amanhã de ligar para o banco? = ligar para o banco | +1
  你能明天提醒我开会吗？ = 开会 | +1
  可以提醒我開會嗎？ = 開會
  明日の会議をリマインドしてくれますか？ = 会議 | +1
  内容をリマインドお願いします = 内容
  내일 회의하라고 알려줄래요? = 회의하라고 | +1
  ช่วยเตือนฉันพรุ่งนี้ให้โทรหาธนาคารได้ไหมครับ = โทรหาธนาคาร | +1
  remind me tomorrow at 8 to call the bank = call the bank | +1 8:0
  Remind me to call the bank tomorrow at 3 = call the bank | +1 15:0
  Remind me at 5 in the morning tomorrow to fly = fly | +1 5:0
  Remind me at 8 to call = at 8 to call
  Remind me at 11 to call = call | +0 11:0
  Remind me tomorrow at 8th Street to turn = at 8th Street to turn | +1
  Remind me tomorrow to look at 8 pictures = look at 8 pictures | +1
  remind me tomorrow at 8 in the evening to call = at 8 in the evening to call | +1
  Recuérdame mañana a las 8 llamar al banco = llamar al banco | +1 8:0
  Lembre-me amanhã às 8h de ligar para o banco = ligar para o banco | +1 8:0
  明天早上8点提醒我开会 = 开会 | +1 8:0
  明天下午3点提醒我开会 = 开会 | +1 15:0
  提醒我明天3點開會 = 開會 | +1 15:0
  明日8時に銀行に電話するのをリマインドして = 銀行に電話する | +1 8:0
  내일 오전 8시에 은행에 전화하라고 알려줘 = 은행에 전화하라고 | +1 8:0
  เตือนฉันพรุ่งนี้ 8 โมงเช้าให้โทรหาธนาคาร = โทรหาธนาคาร | +1 8:0
`
    .trim()
    .split("\n")
    .map((line) => line.trim().split(" = ") as [string, string]),
)("%s", (said, expected) => {
  const { card, tasks } = ask(said);
  // Asking books nothing. A task comes from the pressed card.
  expect(tasks).toBeUndefined();
  const { what, soon, day, hour, minute } = (card as Card).state;
  // The minute can hold "0" before an hour is chosen, so an empty hour has to empty the whole
  // clock. Otherwise a row with a day alone would end in ":0".
  const clock = hour === "" ? "" : `${hour}:${minute}`;
  // "other" says that the day and the clock hold the time; any other value is the time itself, or
  // empty when none was read.
  const time = soon === "other" ? [day, clock].filter(Boolean).join(" ") : soon;
  expect([what, time].filter(Boolean).join(" | ")).toBe(expected);
});

/** Asks, changes the card, and presses its button. */
function choose(said: string, changes: object = {}, more: Partial<Question> = {}): Reply {
  const { card } = ask(said);
  // The changes are typed loosely, hence the cast: the rows mix strings with numbers, such as
  // `date: 3`.
  const content = pressed(card, "m:card", changes as Card["state"]);
  // An empty submission means that the button sent nothing, so the reply has no words and no
  // tasks.
  return content === "" ? { text: "" } : answer(card, content, more);
}

function answer(card: unknown, content: string, more: Partial<Question> = {}): Reply {
  const { spec } = validateUiSpec(card);
  const { state: initial = {}, children = [] } = spec ?? {};
  // The submitted fields are laid over the state that the card began with, so `chosen` holds the
  // untouched fields too.
  const chosen = restoreUiState(parseUiSubmit(content)?.fields ?? [], children, initial);
  // `more.card` comes last, so a test can replace `isBooked` by itself and keep the rest.
  const filled = { messageId: "m", initial, chosen, isBooked: false, ...more.card };
  // `card` has to follow `...more`, whose own card may be a mere part and would replace the filled
  // one.
  return replyTo({ ...question, ...more, content, card: filled });
}

/**
 * With the day "date", the fields `month` and `date` name the day. Rows spread this and add them.
 */
const date = { soon: "other", day: "date", hour: "9" };

// The second value is undefined when the button sends nothing, "not ahead" when the choice is sent
// but answered with a new card, and otherwise the booked time. At 10:15, "+10" gives 10:25, and
// today at nine has passed. A day that no month has, such as 99 or 30 February, counts as not
// ahead as well.
test.each([
  [{}, undefined],
  [{ soon: "+10" }, "3-4 10:25"],
  [{ soon: "tomorrow" }, "3-5 9:00"],
  [{ soon: "tomorrow", what: "" }, undefined],
  [{ soon: "other", day: "2026-03-07", hour: "14", minute: "5" }, "3-7 14:05"],
  [{ soon: "other", day: "+0", hour: "9" }, "not ahead"],
  [{ soon: "other", day: "* * 1-5" }, undefined],
  [{ soon: "other", day: "* * 1-5", hour: "0" }, "0 0 * * 1-5"],
  [{ ...date, month: "2026-05", date: 3 }, "5-3 9:00"],
  [{ ...date, month: "*", date: 3 }, "0 9 3 * *"],
  [{ ...date, month: "*", date: 99 }, "not ahead"],
  [{ ...date, month: "2027-02", date: 30 }, "not ahead"],
  [{ ...date, month: "2027-02" }, undefined],
])("%j is booked as it was chosen, and nothing else: %s", (changes, expected) => {
  // The same choice has to give the same time whatever language the card is in.
  for (const said of ["Remind me to rest", "Recuérdame descansar", "休むのをリマインドして"]) {
    const { tasks, text, card } = choose(said, changes);
    const [task] = tasks ?? [];
    // The empty text shows that the card was not sent at all. In the next case it was sent, and
    // the new card has no time chosen, so it cannot be pressed as it stands.
    if (expected === undefined) expect([task, text]).toEqual([undefined, ""]);
    else if (expected === "not ahead") expect([task, pressed(card, "n")]).toEqual([undefined, ""]);
    else expect(task && toldTime(task)).toBe(expected);
  }
});

/**
 * A repeating reminder is compared by its cron line, a single one by its wall time, such as "3-7
 * 14:05".
 */
function toldTime(when: When): string {
  if (when.kind === "often") return when.schedule;
  const { month, day, hour, minute } = wallTimeAt(when.at, timeZone);
  return `${month}-${day} ${hour}:${String(minute).padStart(2, "0")}`;
}

test("what was booked moves or ends by the card below it, and is booked anew once it is gone", () => {
  // The text runs to well over 200 characters, to show that the prompt keeps it whole although the
  // title is shortened.
  const { card, tasks } = choose(`Remind me tomorrow at 9:00 to ${"call Ines, ".repeat(20)}and Bo`);
  expect(tasks).toMatchObject([{ prompt: expect.stringMatching(/^call.{200,}and Bo$/) }]);
  // The card below a booked reminder cannot be sent until something is chosen on it.
  expect(pressed(card, "m:card")).toBe("");
  // `isOpen` is set because this card is drawn closed. Only `isBooked` is passed on, hence the
  // cast; `answer` fills in the rest.
  const after = (soon: string, isBooked = true) =>
    answer(card, pressed(card, "m:card", { isOpen: true, soon }), { card: { isBooked } as never });
  expect(after("+10").corrects).toMatchObject({ toldIn: "m", to: { kind: "once" } });
  expect(after("off").corrects).toEqual({ toldIn: "m", to: "off" });
  // Once the reminder is gone there is nothing to correct, so the same choice books a new task
  // with the same prompt.
  expect(after("+10", false)).toMatchObject({ tasks: [{ prompt: tasks?.[0]?.prompt }] });
});

test("nothing is booked in a group, nor beyond what one person may have", () => {
  // The group is checked before the request is read, so not even a card is offered.
  expect(replyTo({ ...question, content: "Remind us to rest, remind me", inGroup: true })).toEqual({
    text: expect.stringContaining("conversation of our own"),
  });
  // The same choice is booked in the table above; here the full book alone prevents it.
  expect(choose("Remind me to rest", { soon: "+10" }, { isBookFull: true }).tasks).toBeUndefined();
});
