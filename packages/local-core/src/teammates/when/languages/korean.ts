/*
 * Gathers Korean phrases for moments, repeats and reminder requests, with callbacks that turn
 * their numbers and names into pieces. Two counting series share one number map, because hours use
 * words of their own: 세 시 삼십 분 fills h = 3 and m = 30. A single syllable can carry several
 * meanings, 일 being one, day and Sunday, so the patterns lean on the syllables next to it. Many
 * blanks are optional, so 3시간 뒤 and 3시간뒤 both fit.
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
  unclear,
  week,
  weekday,
} from "../pieces.ts";

/**
 * Place plus one is the value, so the order must hold: 삼 is third and means 3.
 */
const digits = [..."일이삼사오육칠팔구"];
/**
 * 십 fills the tenth place and 십일 the eleventh, so place and value agree up to 십구 for 19. The hour
 * words would break that order; the export adds them by explicit value, from 1 for 한 to 12 for 열두.
 */
const ones = [...digits, "십", ...digits.map((digit) => `십${digit}`)];
/**
 * Starts at 이십 for 20, since 십 by itself is in ones. With a digit joined on, 삼십 and 오 become 삼십오,
 * which is 35.
 */
const tens = digits.slice(1).map((digit) => `${digit}십`);
/** Hours are counted in words of their own. */
const hours = "한 두 세 네 다섯 여섯 일곱 여덟 아홉 열 열한 열두";
/**
 * Follows each <weekday> slot in the rules, since the sign alone is ambiguous: 월 is also the month
 * in 3월 5일, and 일 also closes a date.
 */
const dayWord = "(?:요일|욜)";
/**
 * Makes a length a point in time: 3시간 뒤 gives after(3, "hour"). The optional 쯤 and blank let 30분쯤
 * 후 pass too.
 */
const later = "쯤? ?(?:뒤|후|있다가|이따가)";

/**
 * Vague counts come first, as the 두 in 한두 시간 could otherwise be read as 2. Day words are looked up
 * by their first two syllables: 사흘 뒤 is found at index 2, plus one, so three days. In a weekly
 * list the pattern takes 요일 along with its sign, so the 일 in it is not counted as Sunday: 매주 월요일,
 * 수요일 gives weekday(1) and weekday(3). 시(?!간) keeps 3시간 from being three o'clock, and 일(?!요|곱)
 * keeps the start of 일요일 or 일곱 out of dates.
 */
export const korean = language({
  hasBlanks: false,
  isVerbLast: true,
  numbers: numberWords(ones, tens, (ten, one) => ten + one, {
    ...Object.fromEntries(hours.split(" ").map((word, index) => [word, index + 1])),
  }),
  units: { 분: "minute", 시간: "hour", 일: "day", "주일?": "week", "개월|달": "month", 년: "year" },
  weekdays: [..."일월화수목금토"],
  months: [],
  parts: {
    새벽: "dawn",
    "아침(?! ?(?:먹|식사|밥))|오전": "morning",
    "정오|점심(?! ?(?:먹|식사|밥|약속|상기|리마|알려))": "noon",
    "오후|낮": "afternoon",
    "저녁(?! ?(?:먹|식사|밥))": "evening",
    밤: "night",
    자정: "midnight",
  },
  rules: [
    ["(?:한두|두세|서너|너댓|대여섯) ?(?:시간?|분|일|주일?|달|개월)", () => unclear],
    [`(?:30분|반 ?시간|삼십 ?분)${later}`, () => after(30, "minute")],
    [`<n> ?시간 ?반${later}`, ({ n }) => after(n + 0.5, "hour")],
    [`<n> ?시간 ?<m> ?분${later}`, ({ n, m }) => after(n * 60 + m, "minute")],
    [
      `(?:하루|이틀|사흘|나흘)${later}`,
      ({ text }) => after(["하루", "이틀", "사흘", "나흘"].indexOf(text.slice(0, 2)) + 1, "day"),
    ],
    [`<n> ?<unit>${later}`, ({ n, unit }) => after(n, unit)],

    ["(?:매달|매월) ?(?:말일?|마지막 ?날)", () => [every("month"), monthEnd]],
    ["다음 ?달 ?(?:말일?|마지막 ?날)", () => [nextMonth, monthEnd]],
    ["(?:이번 ?달 ?)?(?:월말|말일|마지막 ?날)|이번 ?달 ?말", () => monthEnd],
    ["매달|매월", () => every("month")],
    ["다음 ?달", () => nextMonth],
    ["(?:<y>년 ?)?<m>월 ?<n>일", ({ n, m, y }) => date(n, m, y)],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:이번 ?달 ?)?<n>일(?!요|곱)", ({ n }) => date(n)],

    [
      `매주 ?[일월화수목금토]${dayWord}(?:(?:,|과|와|이랑)? ?[일월화수목금토]${dayWord})*`,
      ({ text }) => [
        every("week"),
        ...[...text.matchAll(/([일월화수목금토])요?[일욜]/g)].map(([, sign = ""]) =>
          weekday("일월화수목금토".indexOf(sign)),
        ),
      ],
    ],
    [`<weekday>${dayWord}마다`, ({ weekday: found }) => [every("week"), weekday(found)]],
    ["(?:매 ?)?(?:평일|주중)(?:마다|에)?(?: 매일)?", () => every("weekday")],
    ["매일|날마다", () => every("day")],
    ["(?:매일 ?)?아침마다", () => [every("day"), part("morning")]],
    ["(?:매일 ?)?저녁마다", () => [every("day"), part("evening")]],
    ["매 ?시간|1시간마다", () => every("hour")],
    ["<n> ?<unit>마다", ({ n, unit }) => every(unit, n)],
    ["격주", () => every("week", 2)],
    ["매주", () => every("week")],
    ["매년", () => every("year")],

    ["(?:내일|낼) ?모레|모레", () => day(2)],
    ["내일|낼(?= |아침|저녁|오전|오후|\\d)", () => day(1)],
    ["오늘|이따가?(?= ?(?:[\\d한두세네열]|다섯|여섯|일곱|여덟|아홉))", () => day(0)],
    ["다(?:다음|담) ?주", () => week(2)],
    ["(?:다음|담) ?주", () => week(1)],
    ["이번 ?주", () => week(0)],
    [`다음 <weekday>${dayWord}`, ({ weekday: found }) => weekday(found, true)],
    [`<weekday>${dayWord}`, ({ weekday: found }) => weekday(found)],

    ["<h>:<mm>", ({ h, mm }) => clock(h, mm)],
    ["<h> ?시 ?반", ({ h }) => clock(h, 30)],
    ["<h> ?시 ?<m> ?분", ({ h, m }) => clock(h, m)],
    ["<h> ?시(?!간)", ({ h }) => clock(h)],
    ["<part>", ({ part: found }) => part(found)],
  ],
  others: "내년|올해|작년|\\d ?분|시간|주말|어제|매(?=[달월주일년])|마다|나중에|이따|곧|요일",
  glue: "[\\s,]|에|의|쯤|정각|및|[와과]",
  othersPeople: "(?:우리 ?)?(?:모두|전원|팀원들?|팀|다들|여러분)(?:에게|한테|께) ?",
  remindMe: "",
  request:
    "(?:(?:는 ?걸|는 ?것을|도록|게|를|을) ?)?(?:나한테|나에게|저에게|저한테)? ?(?:상기시켜|리마인드|리마인더|잊지 ?않게|알림)(?: ?(?:해|설정해|맞춰|알려))?(?: ?(?:줘|주세요|줄래|주실래요|주십시오))?(?:요)?",
  weakRequest:
    "(?:나한테|나에게|저에게|저한테)? ?(?:알려|말해|깨워) ?(?:줘|주세요|줄래|주실래요)(?:요)?",
  refusal:
    "(?:상기시키|알리|알려 ?주)지 ?(?:마|말)|(?:알림|리마인더)[을를은는이가]? ?(?:취소|삭제|꺼|그만|해제|뭐|몇|있[어나]|보여)|알려 ?(?:줬|주셨)",
  callsOff:
    "괜찮아요?|취소(?:해 ?(?:줘|주세요)|해|할게요?)?|됐어요?|필요 ?없(?:어요?|어졌어요?)|잊어 ?(?:버려|줘|주세요)|없던 ?걸로(?: ?해 ?줘)?",
  corrects:
    "미안(?:해요?|합니다)?|죄송(?:해요|합니다)?|아니(?:요|야|다)?|아|그냥|그거|으?로|에|바꿔|변경(?:해)?|옮겨|해|줘|주세요|말고|대신|요",
  shifts: shifts("# ?(?:늦[춰게]|뒤로|미뤄)", "# ?(?:당겨|일찍|앞으로|빨리)", "반 ?시간|30분"),
  polite: "다시|부탁해요?|부탁합니다|제발",
  again: "매|마다|평일|격주",
  joints: "하라고|(?:는|하는) ?(?:것|걸)을?",
  pointing: "(?:그|이) ?(?:거|것|걸|일)[을를]?",
  limitsBefore: "지난 ?",
  limitsAfter: "까지|전|이후|부터|이나|또는|말고|(?:이 ?)?아니|빼고",
  behindHours: "에",
  owning: "의|이랑",
  asides: "니까|는데|어서",
  facts: "뭐|뭘|무엇|누가|누구|어디|언제|왜|어떻게|[는은]지",
  joining: "그리고|하고|[와과]",
});
