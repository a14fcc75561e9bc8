// Hours are told in four rounds of six: "2 ทุ่ม" is eight in the evening.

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
 * One to nine in order, without a zero. The lists below are cut from this one by index, so a
 * change of order here changes the teens and the tens too.
 */
const digits = "หนึ่ง สอง สาม สี่ ห้า หก เจ็ด แปด เก้า".split(" ");
/**
 * In the last place after a ten, one is "เอ็ด" and no longer "หนึ่ง". From two on the digits stay
 * as they are, so only the first is replaced.
 */
const afterTen = ["เอ็ด", ...digits.slice(1)];
/**
 * Nineteen words, where the place tells the value: nine digits, then "สิบ" as the tenth, then
 * "สิบเอ็ด" for 11 up to "สิบเก้า" for 19.
 */
const ones = [...digits, "สิบ", ...afterTen.map((digit) => `สิบ${digit}`)];
/**
 * Twenty is irregular, "ยี่สิบ" and not "สองสิบ", so the regular ones start from index 2 with
 * "สามสิบ" for 30. Ten is missing because it stands among the ones. Tens and ones join without a
 * blank, and one changes there as well: 21 is "ยี่สิบเอ็ด".
 */
const tens = ["ยี่สิบ", ...digits.slice(2).map((digit) => `${digit}สิบ`)];
/**
 * Has two alternatives and no group of its own, so each rule must wrap it in one. Without that,
 * the "|" would split the whole pattern, and "อีก" alone would match with no number after it.
 */
const soon = "(?:ใน)?อีก(?:ประมาณ)? ?|ใน ?";
/**
 * Half past the hour. It isn't optional, so a rule that ends in it can set the minute to 30
 * without looking: "2 ทุ่มครึ่ง" is 20:30.
 */
const half = "(?: ?ครึ่ง)";
/**
 * The number is required and the word for minutes is not, so "2 ทุ่ม 15" is 20:15. As a bare
 * number may count something else, the rules that use this check it before they make a clock of
 * it.
 */
const minutes = "(?: ?<m>(?: ?นาที)?)";
/** Of another number, such as that of guests, nobody can say that it isn't the minutes. */
const atMinute = (hour: number, minute: number) =>
  minute % 5 === 0 && minute < 60 ? clock(hour, minute, true) : unclear;

/**
 * Sunday comes first, because the index is the number of the weekday. The rule for "every" tests
 * each pattern against the matched text, so no name may be contained in another:
 * "ทุกวันจันทร์และศุกร์" gives weekdays 1 and 5, and with the usual hour the schedule "0 9 * *
 * 1,5".
 */
const days = ["อาทิตย์", "จันทร์", "อังคาร", "พุธ", "พฤหัส(?:บดี)?", "ศุกร์", "เสาร์"];

/**
 * The word beside the hour tells its round: "บ่าย 3" is 12 + 3, and "2 ทุ่ม" is 18 + 2. "6 ทุ่ม"
 * gives 24, the midnight that ends the day, and a higher number gives an hour that reckon drops.
 * "ตี 2" is marked as one of 24, or it could also mean 14:00. Years above 2400 lose 543, so 2568
 * is 2025, while 2025 stays. "อาทิตย์" is both Sunday and week, so with "นี้" it needs "วัน"
 * before it to be read as the day.
 */
export const thai = language({
  hasBlanks: false,
  numbers: numberWords(ones, tens, (ten, one) => ten + (one === "หนึ่ง" ? "เอ็ด" : one)),
  units: {
    นาที: "minute",
    "ชั่วโมง|ชม\\.?": "hour",
    วัน: "day",
    "สัปดาห์|อาทิตย์": "week",
    เดือน: "month",
    ปี: "year",
  },
  weekdays: days,
  months: [
    "มกราคม|ม\\.ค\\.",
    "กุมภาพันธ์|ก\\.พ\\.",
    "มีนาคม|มี\\.ค\\.",
    "เมษายน|เม\\.ย\\.",
    "พฤษภาคม|พ\\.ค\\.",
    "มิถุนายน|มิ\\.ย\\.",
    "กรกฎาคม|ก\\.ค\\.",
    "สิงหาคม|ส\\.ค\\.",
    "กันยายน|ก\\.ย\\.",
    "ตุลาคม|ต\\.ค\\.",
    "พฤศจิกายน|พ\\.ย\\.",
    "ธันวาคม|ธ\\.ค\\.",
  ],
  parts: {
    เช้ามืด: "dawn",
    "(?<!อาหาร|ข้าว)เช้า": "morning",
    "เที่ยง(?:วัน|(?!คืน))": "noon",
    บ่าย: "afternoon",
    "(?<!อาหาร|ข้าว|น้ำ)เย็น": "evening",
    "ค่ำ|กลางคืน": "night",
    เที่ยงคืน: "midnight",
  },
  rules: [
    [`(?:${soon})ครึ่งชั่วโมง`, () => after(30, "minute")],
    [`(?:${soon})(?:<n> ?)?ชั่วโมงครึ่ง`, ({ n }) => after((n || 1) + 0.5, "hour")],
    [`(?:${soon})<n> ?ชั่วโมง ?<m> ?นาที`, ({ n, m }) => after(n * 60 + m, "minute")],
    [`(?:${soon})<n> ?<unit>`, ({ n, unit }) => after(n, unit)],
    [`(?:${soon})ชั่วโมง`, () => after(1, "hour")],

    ["ทุก(?:ๆ)? ?(?:สิ้นเดือน|วันสุดท้ายของเดือน)", () => [every("month"), monthEnd]],
    ["(?:สิ้น|ปลาย)เดือนหน้า", () => [nextMonth, monthEnd]],
    ["สิ้นเดือน(?:นี้)?|วันสุดท้ายของเดือน(?:นี้)?", () => monthEnd],
    ["เดือนหน้า", () => nextMonth],
    ["วันที่ ?<n> ?(?:และ|กับ|,) ?(?:วันที่ ?)?<m>", () => unclear],
    [
      "ทุก(?:ๆ)? ?(?:วันที่|เดือน(?: ?วันที่)?) ?<n>(?: ?ของ(?:ทุก)?เดือน)?",
      ({ n }) => [every("month"), date(n)],
    ],
    [
      "(?:วันที่ ?)?<n> ?<month>(?: ?<y>)?",
      ({ n, month, y }) =>
        // Years are counted from the Buddha's death.
        date(n, month, y && y > 2400 ? y - 543 : y),
    ],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:เดือนนี้ ?)?วันที่ ?<n>(?: ?(?:ของ)?เดือนนี้)?", ({ n }) => date(n)],

    ["ทุก(?:ๆ)? ?วัน(?:ทำงาน|ธรรมดา)|(?:วัน)?จันทร์ ?(?:ถึง|-) ?(?:วัน)?ศุกร์", () => every("weekday")],
    [
      `ทุก(?:ๆ)? ?วัน(?:${days.join("|")})(?:(?:,| |และ|กับ)*(?:วัน)?(?:${days.join("|")})(?! ?หน้า))*`,
      ({ text }) => [
        every("week"),
        ...days.flatMap((found, index) => (new RegExp(found).test(text) ? [weekday(index)] : [])),
      ],
    ],
    ["ทุก(?:ๆ)? ?(?:วัน)?ตอนเช้า|ทุก(?:ๆ)?เช้า", () => [every("day"), part("morning")]],
    ["ทุก(?:ๆ)?เย็น", () => [every("day"), part("evening")]],
    ["ทุก(?:ๆ)?คืน", () => [every("day"), part("night")]],
    ["ทุก(?:ๆ)? ?ครึ่งชั่วโมง", () => every("minute", 30)],
    ["ทุก(?:ๆ)? ?<n> ?<unit>", ({ n, unit }) => every(unit, n)],
    ["ทุก(?:ๆ)? ?<unit>", ({ unit }) => every(unit)],

    ["มะรืน(?:นี้)?", () => day(2)],
    ["พรุ่งนี้", () => day(1)],
    ["วันนี้", () => day(0)],
    ["คืนนี้", () => [day(0), part("night")]],
    ["(?:ตอน)?<part>นี้", ({ part: found }) => [day(0), part(found)]],
    ["วัน<weekday>หน้า", ({ weekday: found }) => weekday(found, true)],
    ["วัน<weekday>(?:นี้)?|(?!อาทิตย์)<weekday2>นี้", ({ weekday: found }) => weekday(found)],
    ["(?:สัปดาห์|อาทิตย์)หน้า", () => week(1)],

    [`บ่าย ?<h> ?โมง${minutes}`, ({ h, m }) => atMinute(h + 12, m)],
    [`<h> ?ทุ่ม${minutes}`, ({ h, m }) => atMinute(h + 18, m)],
    [`ตี ?<h>${minutes}`, ({ h, m }) => atMinute(h, m)],
    [`<h> ?โมง${minutes}`, ({ h, m }) => (m % 5 === 0 && m < 60 ? clock(h, m) : unclear)],
    // Some count the hours of the morning from six: "3 โมงเช้า" is nine.
    ["<h> ?โมงเช้า", ({ h }) => clock(h < 6 ? h + 6 : h, 0, true)],
    [`บ่าย ?<h>(?: ?โมง)?${half}`, ({ h }) => clock(h + 12, 30)],
    ["บ่าย ?<h>(?: ?โมง)?", ({ h }) => clock(h + 12)],
    [`บ่ายโมง${half}`, () => clock(13, 30)],
    ["บ่ายโมง", () => clock(13)],
    [`<h> ?ทุ่ม${half}`, ({ h }) => clock(h + 18, 30)],
    ["<h> ?ทุ่ม", ({ h }) => clock(h + 18)],
    ["ทุ่ม(?:หนึ่ง|นึง|เดียว)", () => clock(19)],
    ["เที่ยง(?:วัน)? ?ครึ่ง", () => clock(12, 30, true)],
    ["เที่ยงคืน ?ครึ่ง", () => unclear],
    [`ตี ?<h>${half}`, ({ h }) => clock(h, 30, true)],
    ["ตี ?<h>", ({ h }) => clock(h, 0, true)],
    [`<h> ?โมง${half}`, ({ h }) => clock(h, 30)],
    ["<h> ?โมง(?:ตรง)?", ({ h }) => clock(h)],
    ["<h>[:.]<mm>(?: ?น\\.?| ?นาฬิกา)?", ({ h, mm }) => clock(h, mm, true)],
    ["<h> ?(?:นาฬิกา|น\\.)", ({ h }) => clock(h, 0, true)],
    ["(?:ตอน)?<part>", ({ part: found }) => part(found)],
  ],
  others:
    "ปี(?:หน้า|นี้)?|นาที|ชั่วโมง|สัปดาห์|เมื่อวาน|ทุกๆ?|เดี๋ยว|ภายหลัง|ทีหลัง|โมง|ทุ่ม|สุดสัปดาห์|\\d{1,2}[:.]\\d\\d",
  glue: "[\\s,]|ประมาณ|เวลา|ตอน|ของ|ใน|ที่|และ",
  othersPeople: "เตือน(?:พวกเรา|เรา)?(?:ทุกคน|ทั้งทีม|ทั้งกลุ่ม)(?:ที่นี่)?|เตือนพวกเรา",
  remindMe: "เตือนฉัน",
  request:
    "(?:ช่วย|กรุณา|โปรด|รบกวน|อย่าลืม)*(?:เตือน(?:ความจำ)?)(?: ?(?:ฉัน|ผม|ดิฉัน|หนู|เรา))?(?:หน่อย|ด้วย)?",
  weakRequest: "(?:ช่วย)?ปลุก(?: ?(?:ฉัน|ผม|ดิฉัน|หนู|เรา))?(?:หน่อย|ด้วย)?",
  refusal:
    "(?:ไม่ต้อง|อย่า|ไม่|ยกเลิก(?:การ)?|หยุด|เลิก)เตือน|เตือน(?:ฉัน|ผม)?(?:อะไร|หรือยัง|แล้วหรือ)|(?:มี|ดู)(?:การ)?เตือนอะไร",
  callsOff:
    "ช่างมัน(?:เถอะ)?|ยกเลิก(?:เลย|อันนั้น|มัน)?|ไม่ต้อง(?:เตือน)?แล้ว|ไม่เอาแล้ว|ลืมมัน(?:ไป)?(?:เถอะ|เลย)?",
  corrects:
    "ขอโทษ(?:ที)?|ไม่(?:ใช่)?|เปลี่ยน(?:เป็น)?|เลื่อน(?:เป็น|ไป)?|เป็น|ดีกว่า|แทน|แล้วกัน|ครับ|ค่ะ|คะ|นะ|ขอ|เอา",
  shifts: shifts("(?:ไป|ออกไป)?(?:อีก)? ?#|ช้าลง ?#", "เร็วขึ้น ?#|ก่อน ?#", "ครึ่งชั่วโมง"),
  polite: "อีกครั้ง|ด้วย|หน่อย|ครับ|ค่ะ|คะ|นะ",
  again: "ทุก|จันทร์(?:ถึง|-)",
  joints: "ให้|ว่า|เรื่อง",
  pointing: "(?:เรื่อง)?(?:นี้|นั้น)|มัน",
  limitsBefore: "ไม่ใช่|ยกเว้น|ก่อน|หลัง|ภายใน|ตั้งแต่|ถึง|จนถึง|หรือ",
  limitsAfter: "ไม่ใช่|ยกเว้น|หรือ|ถึง|ก่อน|เป็นต้นไป",
  owning: "(?!)",
  facts: "^(?:ว่า|มี)|อะไร|ใคร|ที่ไหน|เมื่อไ[หร]ร่?|อย่างไร|ทำไม",
  joining: "และ|แล้ว|กับ",
});
