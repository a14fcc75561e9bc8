// Simplified and traditional signs, side by side.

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
  unclear,
  week,
  weekday,
} from "../pieces.ts";

/**
 * Spreading the string gives one sign per entry, in counting order. No values go along with the
 * words, so place plus one is the number: 三 sits at index 2 and means 3.
 */
const digits = [..."一二三四五六七八九"];
/**
 * Holds 1 to 19 without gaps, so 十 is at index 9 and 十五 at index 14. Another spelling put in here
 * would shift all that follow; variants such as 两 and 廿 go into the map with explicit values
 * instead.
 */
const ones = [...digits, "十", ...digits.map((digit) => `十${digit}`)];
/**
 * Dropping 一 makes the list start at 二十 for 20, as ten is already among the ones. The joiner given
 * to numberWords adds the digit with no blank: 二十 and 三 make 二十三.
 */
const tens = digits.slice(1).map((digit) => `${digit}十`);
/**
 * The group lets a pattern treat the whole choice as one item. In 周一至五 the second week word is
 * optional, and without the group that ? would bind to the last sign alone.
 */
const weekWord = "(?:周|週|星期|礼拜|禮拜)";
/**
 * Turns a length into a moment: 3小时后 is read as three hours from now, while a bare 3小时 is not,
 * unless 过 leads it.
 */
const later = "(?:之|以)?[后後]";
/** Cantonese counts minutes in fives: "三點九" is a quarter to four. */
const inFives = (hour: number, fives: number) =>
  fives > 0 && fives < 10 ? clock(hour, fives * 5) : unclear;
/**
 * Serves as a key of units and inside the rule for hours with minutes, so a change here moves
 * both. 1小时30分钟后 fills n = 1 and m = 30, hence after(90, "minute").
 */
const minuteWord = "分(?:钟|鐘)?";
/**
 * A bare 钟 or 鐘 counts as an hour only straight after 个 or 個, which the lookbehind checks. That
 * keeps the 钟 of 分钟 and the 鐘 of 三點鐘 from being taken for an hour, while 三個鐘 still fits.
 */
const hourWord = "(?:小[时時]|[钟鐘][头頭]|(?<=[个個])[钟鐘])";

/**
 * Long phrases stand before shorter ones they contain: 下周三 would fit the tail of 下下周三 and land a
 * week early. A weekly list such as 每周一、三、五 is scanned sign by sign; indexOf plus one gives 1, 3
 * and 5, and 日 or 天, not found at -1, becomes 0, the place Sunday has in weekdays. Halves stay
 * fractions, so 两个半小时后 is after(2.5, "hour"). Months need no names, as 3月5日 fills m and n and
 * gives date(5, 3).
 */
export const chinese = language({
  hasBlanks: false,
  numbers: numberWords(ones, tens, (ten, one) => ten + one, {
    两: 2,
    兩: 2,
    零: 0,
    廿: 20,
  }),
  units: {
    [minuteWord]: "minute",
    [`[个個]?${hourWord}`]: "hour",
    天: "day",
    [`[个個]?${weekWord}`]: "week",
    "[个個]月": "month",
    年: "year",
  },
  weekdays: ["[日天]", "一", "二", "三", "四", "五", "六"],
  months: [],
  parts: {
    凌晨: "dawn",
    "早上|早晨|清晨|上午|朝早|早(?![餐饭飯点點])": "morning",
    "中午|正午": "noon",
    "下午|下晝|晏晝": "afternoon",
    "傍晚|晚上|夜晚|夜[里裡]|晚(?![餐饭飯会會点點])": "evening",
    "半夜|午夜": "midnight",
  },
  rules: [
    // A weekly report is no week.
    ["[周週月年][报報刊会會]", () => []],
    [`<n>[个個]?半(?:小[时時]|[钟鐘])${later}`, ({ n }) => after(n + 0.5, "hour")],
    [`[过過]?半[个個]?${hourWord}${later}|[过過]半[个個]?${hourWord}`, () => after(30, "minute")],
    [
      `(?<![\\d一二两兩三四五六七八九十])[个個]半(?:小[时時]|[钟鐘])${later}`,
      () => after(90, "minute"),
    ],
    [`<n>[个個]?${hourWord}<m>${minuteWord}${later}`, ({ n, m }) => after(n * 60 + m, "minute")],
    [`<n>刻[钟鐘]${later}`, ({ n }) => after(n * 15, "minute")],
    [`[过過]?<n> ?<unit>${later}|[过過]<n2> ?<unit2>`, ({ n, unit }) => after(n, unit)],

    ["每(?:[个個])?月(?:的)?(?:月底|最[后後]一天|底|尾)", () => [every("month"), monthEnd]],
    ["下[个個]?月(?:月?底|末|尾|的?最[后後]一天)", () => [nextMonth, monthEnd]],
    ["(?:本|[这這][个個]?)?月(?:底|末|尾|的?最[后後]一天)", () => monthEnd],
    ["下[个個]?月", () => nextMonth],
    ["每[个個]?月的? ?<n> ?[日号號]", ({ n }) => [every("month"), date(n)]],
    ["(?:<y> ?年 ?)?<m> ?月 ?<n> ?[日号號]?", ({ n, m, y }) => date(n, m, y)],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:(?:本|[这這][个個]?)月的?)?<n> ?[日号號]", ({ n }) => date(n)],

    [`每?(?:[个個])?工作日|${weekWord}一(?:到|至)${weekWord}?五`, () => every("weekday")],
    [
      `(?:每逢?|逢)[个個]?${weekWord}[一二三四五六日天](?:[、和,及跟同]?${weekWord}?[一二三四五六日天])*`,
      ({ text }) => [
        every("week"),
        ...[...text.matchAll(/[一二三四五六日天]/g)].map(([sign]) =>
          weekday("一二三四五六".indexOf(sign) + 1),
        ),
      ],
    ],
    ["每天|每日|天天", () => every("day")],
    ["每(?:天)?(早上|早晨|早)", () => [every("day"), part("morning")]],
    ["每(?:天)?晚上?", () => [every("day"), part("evening")]],
    [`每[个個]?${hourWord}`, () => every("hour")],
    [`每隔? ?半[个個]?${hourWord}`, () => every("minute", 30)],
    ["每隔? ?<n> ?<unit>", ({ n, unit }) => every(unit, n)],
    [`隔${weekWord}|每?隔一[个個]?${weekWord}`, () => every("week", 2)],
    [`每[个個]?${weekWord}(?!末)`, () => every("week")],
    ["每[个個]?月", () => every("month")],
    ["每年", () => every("year")],

    ["大[后後]天", () => day(3)],
    ["[后後](?:天|日(?!程))", () => day(2)],
    [
      "明[天日]?(?=早|晚)|[聽听](?=[早晚朝](?:上|[头頭]早)?(?:\\d|[一二三四五六七八九十兩两]|提醒))|[明聽听][天日]",
      () => day(1),
    ],
    ["今[天日]?(?=早|晚)|今[天日]", () => day(0)],
    [`下下[个個]?${weekWord}<weekday>`, ({ weekday: found }) => [week(2), weekday(found)]],
    [`下[个個]?${weekWord}<weekday>`, ({ weekday: found }) => [week(1), weekday(found)]],
    [`(?:[这這本][个個]?)${weekWord}<weekday>`, ({ weekday: found }) => [week(0), weekday(found)]],
    [`下[个個]?${weekWord}`, () => week(1)],
    [`${weekWord}<weekday>`, ({ weekday: found }) => weekday(found)],

    ["<h>:<mm>", ({ h, mm }) => clock(h, mm)],
    ["<h>[点點时時]半(?:左右)?", ({ h }) => clock(h, 30)],
    ["<h>[点點时時]一刻", ({ h }) => clock(h, 15)],
    ["<h>[点點时時]三刻", ({ h }) => clock(h, 45)],
    ["<h>[點点][搭踏]?<m>[個个]字", ({ h, m }) => inFives(h, m)],
    ["<h>點[搭踏]?<m>(?!\\p{N}|分)(?<!點0\\d|\\d\\d|十.)", ({ h, m }) => inFives(h, m)],
    ["<h>[点點时時]<m>分?", ({ h, m }) => clock(h, m)],
    ["<h>[点點时時][钟鐘整正]?(?:左右)?", ({ h }) => clock(h)],
    // "Late at night, at one" is no midnight.
    ["(?:半夜|深夜|夜[里裡])(?=的? ?[\\d一二两兩三四十])", () => part("night")],
    ["<part>", ({ part: found }) => part(found)],
  ],
  others: `(?:完\\p{Script=Han}{0,2}|[之以]?[前后後]|(?<!到)[时時]候?)(?=[,，]?[请請再]?(?:提醒|提我))|(?:放工|收工|[上下]班|放[学學]|[吃食][饭飯]|睡[觉覺]|瞓覺|起床|出[门門])(?:[之以])?[前后後时時]|[明今去后後]年|${minuteWord}|${hourWord}|${weekWord}末?|[昨前]天|每|月底|稍[后後]|晚[点點]|待[会會]|等[会會]|一[会會]儿?|[点點][钟鐘]|[一二三四五六两兩几幾\\d]次`,
  glue: "大[约約概]|[\\s,，的在於于和及跟]",
  othersPeople: "提醒(?:我[们們]|大家|所有人|各位|全[组組]|[团團][队隊])+",
  remindMe: "提醒我",
  othersTold: [
    "(?:告[诉訴]|通知)(?:我[们們]|大家|所有人|各位)+|[话話][俾畀給给](?:大家|所有人)[听聽知]",
    "提醒我",
  ],
  request:
    "(?:[请請]|麻[烦煩]你?|能不能|可以|可不可以|你|[帮幫]我|[记記]得|[别別]忘[了記记]?|到[时時]候?)*(?:提醒(?:一下|下)?(?:我[们們]?)?(?:一下)?|提(?:返|下)?我)",
  weakRequest: "[叫喊](?:醒我|我(?=起床|起身))",
  refusal:
    "(?:[别別]|不用|不要|不必|唔好|唔使|停止|取消.{0,8}|[删刪]除.{0,8})再?提醒|(?:[什甚][么麼]|哪些|多少|[几幾](?:多)?[个個])提醒|(?:怎[么麼]|[为為]什[么麼]|[為为]甚麼|[點点]解).{0,6}提醒|[没沒冇]有?提醒",
  callsOff:
    "算了|不用(?:提醒)?了|取消(?:[它吧掉啦喇]|[这這那][个個])?|忘了(?:它|吧)|不需要了|唔使(?:提我)?(?:[喇啦了])?|当我没说|當我沒說",
  corrects:
    "不好意思|唔好意思|[对對]不起|抱歉|不[对對是]?|[还還都]是|都係|啦|改[成到為为做]?|[换換]成|[应應][该該]是|是|我是[说說]|那就|等等|吧|哦|啊|[请請]",
  shifts: shifts(
    "(?:晚|[遲迟]|推[迟遲]|延[后後]|押後)#|#[之以]?[后後]",
    "(?:早|提[早前])#",
    "半[个個]?(?:小[时時]|[钟鐘][头頭]?)",
  ),
  polite: "麻[烦煩][你您]?|再次?|[请請]|[谢謝]{2}|吧|好[吗嗎]",
  again: "[每隔]|天天|工作日",
  joints: "要|[关關][于於]",
  pointing: "[这這那]件?[事个個]|此事",
  limitsBefore: "除了|不是|唔係|[从從]|上|下|[时時][间間]|到|至|[一二两兩三四五六七八九]",
  limitsAfter: "之?前|之?[间間]|以前|之?[后後]|以[后後]|或|到|至|起|[开開]始",
  owning: "的",
  facts: "^有|什[么麼]|[谁誰]|哪|怎[么麼样樣]",
  joining: "和|同|及|跟|并|再|然[后後]|[还還]有",
});
