// A Wednesday, the fourth of March 2026, 10:15 in Berlin. "?" means that the person is asked,
// and "|" between two times that they choose.

import { wallTimeAt, zonedWallTimeToInstant } from "@orvane/protocol/time-zones";
import { expect, test } from "vitest";
import { readCorrection } from "./correction.ts";
import type { When } from "./reckon.ts";
import { readRequest, timesMeant } from "./request.ts";
import { requestText } from "./wording.ts";

/**
 * Both sides of the checks use this zone: timesMeant reckons in it and short writes the result in
 * it, so an expected "9:00" is nine on a Berlin wall clock whatever zone the machine runs in.
 */
const timeZone = "Europe/Berlin";
/**
 * The expected times below count from this instant, so moving it changes them. "In 90 min" gives
 * 11:45, and a bare "at 8" gives 20:00 today or 8:00 tomorrow because eight this morning is
 * already past. Berlin is at +01:00 here, but "in 400 days" lands in summer time and still reads
 * 10:15: days keep the wall clock.
 */
const now = Date.parse("2026-03-04T10:15:00+01:00");

/**
 * Each key is the locale that readRequest has to report, and each line is a message, " = " and the
 * outcome, so no message may contain " = " itself. A schedule has the five cron fields, minute,
 * hour, day, month and weekday, with L for the last day. Two outcomes can come from two readings:
 * in "tomorrow to call Ines at 4" the day alone gives 3-5 9:00, and the day joined with the later
 * hour gives 3-5 16:00.
 */
const said: Readonly<Record<string, string>> = {
  en: `
    Remind me in two hours to call Ines = 3-4 12:15
    Remind me in 90 min to call Ines = 3-4 11:45
    Remind me in 2 hours and 30 minutes to call Ines = 3-4 12:45
    Remind me in 400 days to call Ines = 2027-4-8 10:15
    Remind me at the end of the month to call Ines = 3-31 9:00
    Remind me on 24 January to call Ines = 2027-1-24 9:00
    Remind me on the 15th of next month to call Ines = 4-15 9:00
    Remind me next week to call Ines = 3-9 9:00
    Remind me the day after tomorrow to call Ines = 3-6 9:00
    Remind me tomorrow evening at 7 to call Ines = 3-5 19:00
    Remind me this afternoon to call Ines = 3-4 15:00
    Remind me at midnight to call Ines = 3-5 0:00
    Remind me at 11.30 to call Ines = 3-4 11:30
    Remind me at 17h to call Ines = 3-4 17:00
    Remind me tomorrow at nine thirty to call Ines = 3-5 9:30
    Remind me at 8 to call Ines = 3-4 20:00 | 3-5 8:00
    Remind me tomorrow at 6 to call Ines = 3-5 6:00 | 3-5 18:00
    Remind me next Friday to call Ines = 3-6 9:00 | 3-13 9:00
    Remind me on Wednesday to call Ines = 3-11 9:00
    Remind me tomorrow at 9 to call Ines on Friday = 3-5 9:00
    Remind me to call Ines tomorrow at 9. = 3-5 9:00
    Remind me on Mondays and Fridays at 8 to call Ines = 0 8 * * 1,5
    Remind me Monday to Friday at 8 to call Ines = 0 8 * * 1-5
    Remind me every day at 12 am to call Ines = 0 0 * * *
    Remind me on the last day of every month to call Ines = 0 9 L * *
    Remind me on the first Monday of every month to call Ines = ?
    Remind me every year on 28 February to call Ines = 0 9 28 2 *
    Remind me every year on 29 February to call Ines = ?
    Remind me every year on 31 April to call Ines = ?
    Remind me every 3 weeks on Monday to call Ines = ?
    Remind me every day until Friday to call Ines = ?
    Remind me on Monday or Tuesday to call Ines = ?
    Remind me tomorrow to call Ines at 4 = 3-5 9:00 | 3-5 16:00
    Remind me tomorrow at 9 UTC to call Ines = ?
    Remind me on 1/2 to call Ines = ?
    Remind me on 24 January 2025 to call Ines = ?
    Remind me if it rains tomorrow = ?
    Remind me to sit in the sun at 15:00 = 3-4 15:00
    remind me on sun at 9 to call Ines = 3-8 9:00
    remind me tues 9ish call Ines = 3-10 9:00
    remind me at ten to five to call Ines = 3-4 16:50
    Remind me to call Ines = ?`,
  es: `
    Recuérdame dentro de hora y media llamar a Inés = 3-4 11:45
    Recuérdame pasado mañana a las 9 de la mañana llamar a Inés = 3-6 9:00
    Recuérdame mañana por la tarde a las 7 llamar a Inés = 3-5 19:00
    Recuérdame a fin de mes llamar a Inés = 3-31 9:00
    Recuérdame a la una llamar a Inés = 3-4 13:00
    Recuérdame el viernes que viene llamar a Inés = 3-6 9:00 | 3-13 9:00
    Recuérdame los lunes y los viernes llamar a Inés = 0 9 * * 1,5
    Recuérdame a las ocho y media de la tarde llamar a Inés = 3-4 20:30
    Recuérdame de lunes a jueves a las 8 llamar a Inés = ?
    Recuérdame cada dos semanas llamar a Inés = ?
    Recuérdame la reunión de mañana = ?
    Recuérdame más tarde llamar a Inés = ?`,
  pt: `
    Lembra-me daqui a 10 minutos de ligar à Inês = 3-4 10:25
    Me lembre depois de amanhã às 8h30 de ligar para a Inês = 3-6 8:30
    Lembra-me amanhã à noite às 7 de ligar à Inês = 3-5 19:00
    Lembra-me toda sexta às 16h de enviar o relatório = 0 16 * * 5
    Lembra-me todo dia 5 de pagar a renda = 0 9 5 * *
    Lembra-me amanha as 10 de ligar à Inês = 3-5 10:00
    Lembra-me amanhã cedo de ligar à Inês = ?
    Lembra-me até sexta de ligar à Inês = ?`,
  "zh-CN": `
    一个半小时后提醒我开会 = 3-4 11:45
    提醒我明天早上八点给Ines打电话 = 3-5 8:00
    下周五上午10点提醒我开会 = 3-13 10:00
    下下周一提醒我开会 = 3-16 9:00
    月底提醒我付房租 = 3-31 9:00
    每周一、三、五晚上7点提醒我跑步 = 0 19 * * 1,3,5
    八点提醒我开会 = 3-4 20:00 | 3-5 8:00
    北京时间9点提醒我开会 = ?
    晚点提醒我开会 = ?
    周五之前提醒我交报告 = ?
    提醒我明天的会议 = ?`,
  "zh-HK": `
    半個鐘頭後提醒我開會 = 3-4 10:45
    後天下午三點半提醒我開會 = 3-6 15:30
    每個禮拜五下午五點提醒我交報告 = 0 17 * * 5
    每個禮拜一同三下晝6點提醒我跑步 = 0 18 * * 1,3
    兩個鐘後提醒我開會 = 3-4 12:15
    週末提醒我開會 = ?`,
  ja: `
    1時間半後に会議をリマインドして = 3-4 11:45
    明後日の午後3時半に会議をリマインドして = 3-6 15:30
    来週の金曜日の10時に報告をリマインドして = 3-13 10:00
    毎週月・水・金の18時に運動をリマインドして = 0 18 * * 1,3,5
    10分後に教えて = 3-4 10:25
    会議の15分前にリマインドして = ?
    明日の10時と15時に薬をリマインドして = ?
    毎週末に報告をリマインドして = ?
    隔週月曜日に報告をリマインドして = ?`,
  ko: `
    한 시간 반 뒤에 회의 알려줘 = 3-4 11:45
    모레 오후 3시 반에 회의 알려줘 = 3-6 15:30
    매주 월요일과 금요일 8시에 보고서 알려줘 = 0 8 * * 1,5
    금요일까지 보고서 상기시켜 줘 = ?
    나중에 전화 상기시켜 줘 = ?`,
  th: `
    อีกชั่วโมงครึ่งเตือนให้ประชุม = 3-4 11:45
    พรุ่งนี้บ่ายสามโมงครึ่งเตือนให้ประชุม = 3-5 15:30
    คืนนี้ 2 ทุ่มเตือนให้โทรหาแม่ = 3-4 20:00
    วันที่ 5 มีนาคม 2569 เตือนให้จ่ายเงิน = 3-5 9:00
    ทุกวันจันทร์และวันศุกร์ 9 โมงเตือนให้ส่งรายงาน = 0 9 * * 1,5
    ก่อนวันศุกร์เตือนให้ส่งรายงาน = ?`,
};

/**
 * Trimming the whole block first matters: the line break after the opening backtick would
 * otherwise become an empty row. The cast only promises the compiler three strings, so a line
 * without " = " would arrive with its expectation undefined.
 */
const rows = Object.entries(said).flatMap(([locale, lines]) =>
  lines
    .trim()
    .split("\n")
    .map((line) => [locale, ...line.trim().split(" = ")] as [string, string, string]),
);

/**
 * Turns a result into the notation of the tables. The year is written only when it isn't 2026, and
 * only the minutes are padded, so 9:00 on 24 January 2027 becomes "2027-1-24 9:00".
 */
function short(when: When): string {
  if (when.kind === "often") return when.schedule;
  const { year, month, day, hour, minute } = wallTimeAt(when.at, timeZone);
  const date = `${month}-${day} ${hour}:${String(minute).padStart(2, "0")}`;
  return year === 2026 ? date : `${year}-${date}`;
}

test.each(rows)("%s: %s", (locale, content, expected) => {
  const request = readRequest(content);
  // This comes before the times on purpose. A message that isn't read at all has no locale and
  // fails here, so a "?" below can only stand for a request that was recognised but has no time to
  // book.
  expect(request?.locale).toBe(locale);
  const found = request ? timesMeant(request, now, timeZone) : [];
  // An empty list joins to "", which becomes "?". The order counts too: "at 8" must offer 20:00
  // before 8:00 of the next day.
  expect(found.map(short).join(" | ") || "?").toBe(expected);
});

// Words that merely look like a request or a rhythm. A weak request such as "tell me" needs an
// hour beside it or a time marked as one, and 내일 in "내일 날씨 알려줘" is neither. "Every day" in the
// last message is a rhythm, but the question mark at the end keeps it from being taken for a wish.
test.each([
  "내일 날씨 알려줘",
  "来週の予定を教えて",
  "月曜に何を決めたか教えて",
  "Avísame cuando llegue el correo",
  "Você lembra o que fizemos ontem?",
  "I do this every day, can you review my code?",
])("“%s” asks for no reminder", (content) => {
  // Undefined is not the same as empty readings: undefined leaves the message to be something
  // else, while empty readings make it a reminder whose time has to be asked for.
  expect(readRequest(content)).toBeUndefined();
});

// "Don't remind me" contains "remind me", so readRequest has to look for a refusal before it looks
// for a request. Asking which reminders there are takes the same way out, with no readings even
// where a day or an hour was named.
test.each([
  "Don't remind me tomorrow at 9",
  "No me recuerdes nada mañana",
  "Não me lembre amanhã",
  "明天有什么提醒？",
  "明日リマインドしないで",
  "내일 알려주지 마",
  "พรุ่งนี้ไม่ต้องเตือน",
])("“%s” books nothing", (content) => {
  expect(readRequest(content)).toMatchObject({ isRefusal: true, readings: [] });
});

// In the second message "at 15" follows "and" with only glue between, so it starts a reminder of
// its own. In the last one "Bob about the meeting" stands between "and" and "at 15", so that hour
// belongs to the matter. The third is several because the request itself occurs twice.
test.each([
  ["Remind me at 9 and at 17 to rest", true],
  ["Remind me tomorrow at 9 to call Ines and at 15 to call Bob", true],
  ["Remind me tomorrow at 9 to call Ines. Remind me on Friday to rest", true],
  ["明天9点提醒我给小李打电话，周五10点交房租", true],
  ["明日9時に電話、15時に会議をリマインドして", true],
  ["Remind me tomorrow at 9 to call Ines and Bob about the meeting at 15", false],
])("“%s” wishes for several reminders: %s", (content, isSeveral) => {
  // The flag has to be looked at separately: neither the readings nor timesMeant take it into
  // account, so times can be found even when it is true.
  expect(readRequest(content)).toMatchObject({ isSeveral });
});

// These are still read, but each misses one condition of isSure. The first has a rhythm and no
// request, the second names two weekdays without "every", and the train and the reunión are facts
// told after the request. The colon in 17:05 doesn't mark a named matter, because a digit follows
// it.
test.each([
  "Every Monday at 9 I have a meeting",
  "Remind me on Monday and Tuesday to rest",
  "Remind me that the train leaves at 17:05",
  "Remind me what we decided on Monday",
  "Recuérdame que tengo reunión a las 4",
])("whether “%s” is meant like that is asked", (content) => {
  expect(readRequest(content)).toMatchObject({ isSure: false });
});

// The politeness around the request must not be left over as a matter. An empty matter stays
// exactly "", as the sign for a cut text is added only to one that has words.
test.each(["Wake me at 7", "Can you wake me tomorrow at 7?", "Could you remind me at 7?"])(
  "“%s” names no matter",
  (content) => expect(readRequest(content)).toMatchObject({ what: "" }),
);

test("after midnight, tomorrow is asked about, and the answer is understood", () => {
  const late = Date.parse("2026-03-04T00:10:00+01:00");
  // Reads with the late instant instead of the shared one. A message that isn't read gives an
  // empty list, which fails the comparison rather than throwing.
  const meant = (content: string) => {
    const request = readRequest(content);
    return request ? timesMeant(request, late, timeZone) : [];
  };
  // At 0:10 "tomorrow" can be the morning after this night, 3-4, or the day the calendar calls
  // tomorrow, 3-5.
  const choices = meant("Remind me tomorrow at 9 am to rest");
  expect(choices.map(short)).toEqual(["3-4 9:00", "3-5 9:00"]);
  // Each choice is put into words and read again at the same instant. It must come back as that
  // one time, or picking an answer would only bring up the same question again.
  for (const choice of choices)
    expect(meant(requestText(choice, "rest", { locale: "en", timeZone }, late))).toEqual([choice]);
});

// Where a time word stands decides whose it is. In "9시에 밤 기차" the hour has ended, so 밤 stays with
// the train, while in "밤 9시에" it comes first and makes the hour 21:00. "3일 뒤에 7일 체험" keeps its
// seven days in the matter for the same reason. A rhythm is the exception: 毎日 after 9時に still
// belongs to the time and gives "0 9 * * *".
test.each([
  ["明日9時に夜行バスの予約をリマインドして", "3-5 9:00", "夜行バスの予約"],
  ["明日10時に晩餐会の予約をリマインドして", "3-5 10:00", "晩餐会の予約"],
  ["平日の9時に朝会をリマインドして", "0 9 * * 1-5", "朝会"],
  ["金曜日の17時に週報をリマインドして", "3-6 17:00", "週報"],
  ["明日の15時半に会議があることをリマインドして", "3-5 15:30", "会議がある"],
  ["明日の朝9時に薬を飲むのをリマインドして", "3-5 9:00", "薬を飲む"],
  ["내일 9시에 밤 기차 예약 알려줘", "3-5 9:00", "밤 기차 예약"],
  ["내일 10시에 저녁 약속 알려줘", "3-5 10:00", "저녁 약속"],
  ["내일 밤 9시에 기차 예약 알려줘", "3-5 21:00", "기차 예약"],
  ["18시에 내일 저녁 해동하라고 알려줘", "3-4 18:00", "내일 저녁 해동"],
  ["3일 뒤에 7일 체험 해지하라고 알려줘", "3-7 10:15", "7일 체험 해지"],
  ["매주 월요일 9시에 근무 시간 제출하라고 알려줘", "0 9 * * 1", "근무 시간 제출"],
  ["정오에 어젯밤 남은 음식 알려줘", "3-4 12:00", "어젯밤 남은 음식"],
  ["9時に毎日薬を飲むようリマインドして", "0 9 * * *", "薬を飲む"],
  ["15時に16時の電話の変更をリマインドして", "3-4 15:00", "16時の電話の変更"],
  ["明日20時に夜食を買うのを忘れないようにリマインドして", "3-5 20:00", "夜食を買う"],
  ["聽晚7點提醒我買早餐麵包", "3-5 19:00", "買早餐麵包"],
  ["Remind me in 3 days to return the 7 day trial", "3-7 10:15", "return the 7 day trial"],
  [
    "Recuérdame en 3 días devolver la prueba de 7 días",
    "3-7 10:15",
    "devolver la prueba de 7 días",
  ],
  ["Me lembra todos os dias às 8 de tomar o remédio", "0 8 * * *", "tomar o remédio"],
  ["Cria um lembrete amanhã às 8 para a reunião das 9", "3-5 8:00", "a reunião das 9"],
])("%s: the words of the matter say nothing of its time", (content, when, what) => {
  const request = readRequest(content)!;
  // Exactly one time may be found. Once the chosen words name an hour, as in "amanhã às 8", a
  // later "das 9" adds no second reading.
  expect(timesMeant(request, now, timeZone).map(short)).toEqual([when]);
  expect(request.what).toBe(what);
});

// The words for the others are rewritten into "remind me" before anything else is read, so every
// row has to end in the same schedule. A telling that matches othersTold is rewritten only if an
// hour is named, since without one it is meant for now.
test.each([
  "Remind all of us here every Monday at 9 to rest",
  "Recuérdanos a todos cada lunes a las 9 descansar",
  "Lembre todos nós toda segunda às 9 de descansar",
  "提醒我们大家每周一9点休息",
  "みんなに毎週月曜9時に休憩をリマインドして",
  "우리 모두에게 매주 월요일 9시에 휴식 알려줘",
  "เตือนพวกเราทุกคนทุกวันจันทร์ 9 โมงให้พัก",
  "Tell all of us here every Monday at 9 to rest",
  "Avisa a todos aquí cada lunes a las 9 de descansar",
  "Avisa todo mundo aqui toda segunda às 9 de descansar",
  "每周一9点告诉大家休息",
  "毎週月曜9時にみんなに休憩を伝えて",
  "บอกทุกคนที่นี่ทุกวันจันทร์ 9 โมงให้พัก",
])("%s: whom it is for is no part of the matter", (content) => {
  const request = readRequest(content)!;
  expect(timesMeant(request, now, timeZone).map(short)).toEqual(["0 9 * * 1"]);
  // The length shows that no leftover of the address remains: 休息 has two characters and
  // "descansar" nine, while "de descansar" would already have twelve.
  expect(request).toMatchObject({ isForOthers: true, what: expect.stringMatching(/^.{2,9}$/) });
});

/**
 * A Thursday afternoon, one day after the shared instant, so that "today" and "Friday" both move
 * it.
 */
const atThree: When = { kind: "once", at: Date.parse("2026-03-05T15:00:00+01:00") };
const onMondays: When = { kind: "often", schedule: "0 9 * * 1" };

// After the message come the outcome for the single reminder and the one for the weekly reminder.
// What isn't named is kept: "Make that Friday" leaves 15:00 and 9:00 alone. A bare hour depends on
// what was booked, so "at 8" becomes 20:00 for the one at 15:00 and 8:00 for the one at 9:00.
// "Today" can't be said of a weekly schedule and is asked about.
test.each([
  ["Sorry, make that 4", "3-5 16:00", "0 16 * * 1"],
  ["no, at 8 please", "3-5 20:00", "0 8 * * 1"],
  ["Make that Friday", "3-6 15:00", "0 9 * * 5"],
  ["actually today", "3-4 15:00", "?"],
  ["Perdón, mejor a las 4", "3-5 16:00", "0 16 * * 1"],
  ["Desculpa, melhor às 4", "3-5 16:00", "0 16 * * 1"],
  ["改到4点吧", "3-5 16:00", "0 16 * * 1"],
  ["ごめん、4時にして", "3-5 16:00", "0 16 * * 1"],
  ["미안, 4시로 바꿔줘", "3-5 16:00", "0 16 * * 1"],
  ["ขอโทษ เปลี่ยนเป็นบ่าย 4 โมง", "3-5 16:00", "0 16 * * 1"],
  ["Push it back an hour", "3-5 16:00", "0 10 * * 1"],
  ["Media hora antes", "3-5 14:30", "30 8 * * 1"],
  ["推迟一小时", "3-5 16:00", "0 10 * * 1"],
  ["1時間遅らせて", "3-5 16:00", "0 10 * * 1"],
  ["한 시간 늦춰줘", "3-5 16:00", "0 10 * * 1"],
  ["เลื่อนไปอีก 1 ชั่วโมง", "3-5 16:00", "0 10 * * 1"],
  ["and again on Friday", "-", "-"],
  ["I have a meeting at 4", "-", "-"],
  ["Forget the milk", "-", "-"],
])("“%s” changes only what it names", (content, once, often) => {
  const found = [atThree, onMondays].map((booked) => {
    const correction = readCorrection(content, booked, now, timeZone);
    // Any other kind is returned by its own name, so a message wrongly taken as calling off shows
    // up as "off" and not as "-". "?" is left for a move whose new time isn't plain.
    if (correction?.kind !== "move") return correction?.kind ?? "-";
    return correction.when ? short(correction.when) : "?";
  });
  expect(found).toEqual([once, often]);
});

test.each([
  "Forget it",
  "olvídalo",
  "deixa pra lá",
  "算了",
  "唔使喇",
  "やっぱりいらない",
  "취소해줘",
  "ช่างมันเถอะ",
])("“%s” calls off what was booked", (content) =>
  expect(readCorrection(content, atThree, now, timeZone)).toEqual({ kind: "off" }),
);

test("a long row of signs takes no longer than words do", () => {
  // The message has 823 characters, below the 1000 that are read, so the "x at 5" behind the
  // commas still counts. A pattern that backtracks over the row would show as a run that doesn't
  // end.
  const request = readRequest(`Remind me to buy ${", ".repeat(400)}x at 5`);
  expect(request?.what).toMatch(/^buy .*x$/);
});

test("a matter that is too long to be read shows where it ends", () => {
  // 26 characters stand before the first "pears", so the cut at 1000 falls inside a word and the
  // matter ends in "pears pe…". The sign is added after the reading, where no pattern can trim it
  // off.
  const request = readRequest(`Remind me tomorrow to buy ${"pears ".repeat(300)}`);
  expect(request?.what).toMatch(/^buy pears .*…$/);
});

const matters = {
  en: "call Ines",
  es: "llamar a Inés",
  pt: "ligar para a Inês",
  "zh-CN": "给李娜打电话",
  "zh-HK": "打電話給李娜",
  ja: "イネスに電話",
  ko: "이네스에게 전화하기",
  th: "โทรหาอิเนส",
};

/** Questions sound like wishes to be told something at once. */
const questions = {
  "zh-CN": "问他什么时候来",
  ja: "何を買うか決める",
  ko: "언제 오는지 묻기",
  th: "ถามว่าใครจะมา",
};

// The entries are joined as lists because both objects share locales; merged into one object, the
// questions would replace the matters of the same keys.
test.each([...Object.entries(matters), ...Object.entries(questions)])(
  "what is offered in %s is understood: %s",
  (locale, what) => {
    // Six in the morning is here because a bare "tomorrow at 6" has two readings, so the offered
    // words have to say which half of the day is meant. The thirteenth is a Friday beyond the
    // nearest one, which "next Friday" alone would leave open.
    const moments = [
      { month: 3, day: 4, hour: 20, minute: 0 },
      { month: 3, day: 5, hour: 6, minute: 0 },
      { month: 3, day: 13, hour: 18, minute: 30 },
    ].map((wall) => zonedWallTimeToInstant({ year: 2026, ...wall }, timeZone)?.getTime() ?? 0);
    // One schedule for each shape that has to survive: a run of weekdays, separate weekdays, a day
    // of the month, its last day, and a rhythm of minutes without any hour.
    const schedules = ["30 6 * * 1-5", "0 18 * * 1,5", "0 6 5 * *", "0 9 L * *", "*/30 * * * *"];
    for (const when of [
      ...moments.map((at): When => ({ kind: "once", at })),
      ...schedules.map((schedule): When => ({ kind: "often", schedule })),
    ]) {
      const offered = requestText(when, what, { locale, timeZone }, now);
      const request = readRequest(offered);
      // The offered sentence stands on both sides so that a failure shows which words were
      // misread. The single time in the list means that an offer, once sent back, must never lead
      // to another question.
      expect([offered, request?.what, request && timesMeant(request, now, timeZone)]).toEqual([
        offered,
        what,
        [when],
      ]);
    }
  },
);
