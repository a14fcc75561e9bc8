/*
 * Lists the Japanese wording for times, repeats and reminders and builds it into one language
 * object. There are no blanks to part the words, so lookaheads such as alone and (?!間) tell a time
 * sign from the same sign inside a longer word. Callbacks turn filled slots into pieces, and one
 * word may give two: 明朝 is day(1) with part("morning"). As the verb comes last, the request
 * patterns take in the particles before it, and the rewriting in othersTold carries the matter
 * over through $1.
 */
import { language, numberWords, shifts } from "../language.ts";
import {
  after,
  clock,
  date,
  day,
  every,
  monthEnd,
  nextMonth,
  part,
  week,
  weekday,
} from "../pieces.ts";

/**
 * The signs must stay in counting order, since no values go with them: 一 is first and stands for
 * 1, 九 is ninth and stands for 9.
 */
const digits = [..."一二三四五六七八九"];
/**
 * After the digits come 十 for 10 and the teens, so index 10 holds 十一 and means 11. A missing entry
 * would lower the value of all that follow.
 */
const ones = [...digits, "十", ...digits.map((digit) => `十${digit}`)];
/**
 * Begins with 二十, because 十 is already in ones. Ten and digit are joined directly, so 二十 and 五
 * meet as 二十五, which is 25.
 */
const tens = digits.slice(1).map((digit) => `${digit}十`);
/** Within a longer word, as in 夜行 and 週報, the signs of times belong to the matter. */
const alone = "(?!(?![一二三四五六七八九十])\\p{Script=Han})";
/**
 * A count of months, told apart from a bare 月, which names one: 3か月後 gives after(3, "month"),
 * while 3月5日 gives date(5, 3).
 */
const monthsLong = "(?:[かカヶケヵ]月|箇月)";

/**
 * The weekly list first strips 曜日, as its 日 would count as Sunday: 毎週月曜日と水曜日 shrinks to 月と水, found
 * at places 1 and 3. Sunday is 0 there and in weekdays, so both orders must stay alike. Lengths
 * stand ahead of dates, so 3日後 is after(3, "day") and not the third of the month, and 時(?!間) keeps
 * 3時間 from being three o'clock. 来月末 precedes 来月, which would take its first two signs and lose the
 * month end.
 */
export const japanese = language({
  hasBlanks: false,
  isVerbLast: true,
  numbers: numberWords(ones, tens, (ten, one) => ten + one),
  units: { 分: "minute", 時間: "hour", 日: "day", 週間: "week", [monthsLong]: "month", 年: "year" },
  weekdays: [..."日月火水木金土"],
  months: [],
  parts: {
    "早朝|未明|明け方": "dawn",
    [`朝${alone}(?!ご[飯は]|イチ|一)|午前中?`]: "morning",
    [`正午|お?昼${alone}(?!ご[飯は])`]: "noon",
    "午後(?!イチ)": "afternoon",
    [`夕方|夜${alone}|晩${alone}(?!ご[飯は])`]: "evening",
  },
  rules: [
    ["半時間後", () => after(30, "minute")],
    ["<n>時間半後", ({ n }) => after(n + 0.5, "hour")],
    ["<n>時間<m>分後", ({ n, m }) => after(n * 60 + m, "minute")],
    [
      "<n> ?<unit>(?:くらい|ぐらい|ほど)?後|あと<n2> ?<unit2>(?:したら|で)",
      ({ n, unit }) => after(n, unit),
    ],

    ["毎月末日?|毎月の?(?:最終日|最後の日)", () => [every("month"), monthEnd]],
    ["来月末|来月の?(?:最終日|最後の日)", () => [nextMonth, monthEnd]],
    ["(?:今)?月末日?|今月の?(?:最終日|最後の日)", () => monthEnd],
    ["毎月", () => every("month")],
    ["来月", () => nextMonth],
    ["(?:<y>年)?<m>月<n>日", ({ n, m, y }) => date(n, m, y)],
    ["<m>/<n>", ({ n, m }) => date(n, m)],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:今月の?)?<n>日(?!間)", ({ n }) => date(n)],

    [
      "毎週[日月火水木金土](?:曜日?)?(?:[、と・]?[日月火水木金土](?:曜日?)?)*",
      ({ text }) => [
        every("week"),
        ...[
          ...text
            .replace(/曜日?/g, "")
            .slice(2)
            .matchAll(/[日月火水木金土]/g),
        ].map(([sign]) => weekday("日月火水木金土".indexOf(sign))),
      ],
    ],
    ["(?:毎)?平日(?:毎日)?", () => every("weekday")],
    ["毎朝", () => [every("day"), part("morning")]],
    ["毎晩|毎夜", () => [every("day"), part("evening")]],
    ["毎日", () => every("day")],
    ["毎時(?:間)?", () => every("hour")],
    ["<n> ?<unit>(?:ごと|毎|おき)", ({ n, unit }) => every(unit, n)],
    ["隔週", () => every("week", 2)],
    ["毎週(?!末)", () => every("week")],
    ["毎年", () => every("year")],

    ["明後日|あさって", () => day(2)],
    ["明日|あした|あす|翌日", () => day(1)],
    ["明朝", () => [day(1), part("morning")]],
    ["明晩", () => [day(1), part("evening")]],
    ["今日|きょう|本日", () => day(0)],
    ["今朝", () => [day(0), part("morning")]],
    ["今[晩夜]", () => [day(0), part("evening")]],
    ["再来週", () => week(2)],
    ["来週", () => week(1)],
    ["今週", () => week(0)],
    ["次の<weekday>曜日?", ({ weekday: found }) => weekday(found, true)],
    ["<weekday>曜日?", ({ weekday: found }) => weekday(found)],

    ["<h>:<mm>", ({ h, mm }) => clock(h, mm)],
    ["<h>時半", ({ h }) => clock(h, 30)],
    ["<h>時<m>分", ({ h, m }) => clock(h, m)],
    ["<h>時(?!間)", ({ h }) => clock(h)],
    ["(?:深夜|真?夜中)(?=の? ?[\\d一二三四十])", () => part("night")],
    ["<part>", ({ part: found }) => part(found)],
  ],
  others:
    "午後イチ|朝(?:イチ|一番?)|毎?週末|[来今去]年|\\d分|時間|週(?:間末?|末)|週(?!(?![一二三四五六七八九十])\\p{Script=Han})|昨日|一昨日|毎|後で|あとで|深夜|真夜中|曜日|ごと|おきに",
  glue: "[\\s,、の]|に|と|頃|ごろ|ちょうど",
  othersPeople: "(?:みんな|みなさん|皆さん|皆|全員|チーム(?:全員)?|グループ)(?:に|へ)、?",
  remindMe: "",
  othersTold: [
    "(?:ここの)?(?:みんな|みなさん|皆さん|皆|全員|チーム|グループ)(?:に|へ)、?(.*)伝えて(?:ください|ね)?",
    "$1リマインドして",
  ],
  request:
    "(?:ことを|のを|の|を|と|って|ように|よう|、)*(?:忘れないよう(?:に)?|忘れずに)?(?:リマインド|リマインダー|思い出させ|忘れないよう)(?:に|を)?(?:して|する|て|セットして|設定して|お願い|よろしく)?(?:します|いたします|できますか|ください|下さい|くれる|くれますか|ほしい|もらえますか)?",
  weakRequest:
    "(?:ことを|のを|の|を|と|って|ように)*(?:教え|知らせ|通知し|声をかけ|起こし)て(?:ください|下さい|くれる|くれますか)?",
  refusal:
    "(?:リマインド|リマインダー|通知)[はを]?(?:しないで|不要|いら|いりません|やめ|止め|取り消|キャンセル|削除|解除)|リマインダー.{0,6}(?:何|なに|いくつ|ある|あります|見せ|一覧)|リマインドし(?:た|てくれ(?:た(?!ら)|なかった))",
  callsOff:
    "(?:やっぱり|やっぱ|もう)?(?:取り消して|取り消し|キャンセル(?:して|で)?|いい(?:です|よ)(?!か)|いらない|いりません|なしで|忘れて|やめて)",
  corrects:
    "ごめん(?:なさい|ね)?|すみません|やっぱり|やっぱ|いや|いえ|あ|変更|変えて|ずらして|て|して|で|です|に|お願いします|お願い|ください|それを?|を",
  shifts: shifts(
    "#(?:後ろに(?:ずらし)?|遅らせ|遅く|あと)",
    "#(?:前に(?:ずらし)?|早め|早く)",
    "半時間|30分",
  ),
  polite: "もう一度|お願いします|お願い|ください|ね",
  again: "毎|平日|ごと|おき|隔週",
  joints: "(?:する)?(?:ように|よう)|ことを|のを|を|と|って|について|のこと",
  pointing: "(?:その|この)(?:こと|件)|[そこ]れ",
  limitsBefore: "再|先|時間|[一二三四五六七八九]",
  limitsAfter: "以内|のうち|まで|前|以降|から|か(?!ら)|より|じゃな|ではな|以外",
  behindHours: "に",
  owning: "の",
  asides: "ので|から|けど",
  facts: "何(?!か)|誰|どこ|いつ|どう|なぜ|どれ|どの|か$",
  joining: "と|それから|そして|また",
});
