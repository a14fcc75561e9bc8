/*
 * Describes how people write times and reminder requests in English, as regular expression sources
 * handed to language() once, when the module loads. Short fragments are spliced into the longer
 * patterns, so they must be declared above the export. Within the rules, slots such as <n>, <unit>
 * or <h> mark the parts that vary, and a callback turns their values into pieces like after, date,
 * clock or every. It may give several pieces, an empty list for words that hold no time, or
 * unclear for wording it does not settle. The remaining fields hold the vocabulary around a time:
 * asking, refusing, calling off, correcting and shifting.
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
 * The words carry no numbers of their own, so their order gives the value: "one" is first for 1
 * and "nineteen" last for 19. The list is split on single blanks, so a doubled blank would add an
 * empty word and push the rest up by one. "a" and "an" are set apart with the value 1, which lets
 * "in an hour" fill <n>.
 */
const ones =
  "one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen";
/**
 * Starts at twenty, as ten is among the ones, and goes up by ten a word: "forty" is third and
 * means 40. The joiner puts a blank between the two parts, so "forty" and "five" meet as "forty
 * five". Leaving out a word would lower the value of those after it by ten.
 */
const tens = "twenty thirty forty fifty sixty seventy eighty ninety";
/**
 * The ending is not checked against the number, so "2th" passes as well as "2nd". Next to a month
 * name it is optional, as in "5 May" or "May 5th". With no month, "the 5th" needs it to give
 * date(5), because "the 5" could count something else; "day 5" does without.
 */
const th = "(?:st|nd|rd|th)";

/** Short names of days that are words as well: nobody sits "in the sun" on a Sunday only. */
const named = (day: string) => `(?<=^|(?:on|this|next|coming|every|each|me|sat and|sat,) )${day}`;

/** "At a quiet moment" names no hour. */
const at = "at (?!an? )";

/** How people begin to ask. */
const before =
  "(?:(?:i was wondering if|(?:don['’]?t|do not) forget to|remember to|(?:make|be) sure (?:to|you)|please|pl[sz]|hey|hi|hello|can|could|would|will|maybe|just|also|you|u|i|want|need|like|to|me|a|set|up|make),? )*";

/**
 * Order matters where one phrase begins another: "in <n> <unit>" would cut "in an hour and a half"
 * short. Lookaheads leave words for other rules: in "the end of next month", "the end" gives
 * monthEnd and "next month" adds nextMonth. The hour before 1 is 12, so "quarter to 1" is
 * clock(12, 45). "at 20 to 5" is clock(4, 40), but minutes that are no multiple of five, or reach
 * 30, are unclear. With h % 12, 12 am becomes 0 and 12 pm stays 12. "at 1430" is cut by position,
 * counting on "at " taking three characters.
 */
export const english = language({
  hasBlanks: true,
  numbers: numberWords(ones.split(" "), tens.split(" "), (ten, one) => `${ten} ${one}`, {
    an: 1,
    a: 1,
  }),
  units: {
    "min(?:ute)?s?": "minute",
    "hours?|hrs?|h": "hour",
    "days?": "day",
    "weeks?": "week",
    "months?": "month",
    "years?": "year",
  },
  weekdays: [
    `sunday|${named("sun")}`,
    "mon(?:day)?",
    "tue(?:s|sday)?",
    "wed(?:s|nesday)?|wensday",
    "thu(?:rs?|rsday)?",
    "fri(?:day)?",
    `saturday|${named("sat")}`,
  ],
  months: [
    "jan(?:uary)?",
    "feb(?:ruary)?",
    "mar(?:ch)?",
    "apr(?:il)?",
    "may",
    "june?",
    "july?",
    "aug(?:ust)?",
    "sept?(?:ember)?",
    "oct(?:ober)?",
    "nov(?:ember)?",
    "dec(?:ember)?",
  ],
  parts: {
    morning: "morning",
    "noon|midday": "noon",
    afternoon: "afternoon",
    evening: "evening",
    night: "night",
    midnight: "midnight",
  },
  rules: [
    ["in half an hour", () => after(30, "minute")],
    ["in (?:a )?quarter of an hour", () => after(15, "minute")],
    ["in an hour and a half", () => after(90, "minute")],
    ["in <n> and a half hours", ({ n }) => after(n + 0.5, "hour")],
    [
      "in (?:about )?<n> ?(?:hours?|hrs?|h),? ?(?:and )?<m> ?(?:min(?:ute)?s?|m)?",
      ({ n, m }) => after(n * 60 + m, "minute"),
    ],
    ["in (?:about )?<n> ?<unit>(?:'? time)?", ({ n, unit }) => after(n, unit)],
    ["<n> ?<unit> from now", ({ n, unit }) => after(n, unit)],
    ["in <n> fortnights?", ({ n }) => after(n * 14, "day")],

    ["the (?:end|last day)(?= of (?:\\w+ )?month)", () => monthEnd],
    ["(?:the|this) month", () => []],
    ["next month", () => nextMonth],
    [`(?:the )?<n>${th}?(?: of)? <month>(?:,? <y>)?`, ({ n, month, y }) => date(n, month, y)],
    [`<month> (?:the )?<n>${th}?(?:,? <y>)?`, ({ n, month, y }) => date(n, month, y)],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    [`(?:the |(?<=day )(?=\\d))<n>${th}(?: of (?:the|this) month)?|day <n2>`, ({ n }) => date(n)],

    [
      "(?:(?:every|each) (?:week|work|working )day|(?:week|work|working )days)|(?:from )?mon(?:day)? ?(?:to|through|-) ?fri(?:day)?",
      () => every("weekday"),
    ],
    ["<weekday> ?(?:to|through|-) ?<weekday2>", () => unclear],
    ["(?:every|each) <part>", ({ part: found }) => [every("day"), part(found)]],
    [
      "(?:every|each) <weekday>|<weekday2>(?<=day)s",
      ({ weekday: found }) => [every("week"), weekday(found)],
    ],
    ["every half(?: an)?[ -]hour", () => every("minute", 30)],
    ["every <n> <unit>", ({ n, unit }) => every(unit, n)],
    ["(?:every|each) <unit>", ({ unit }) => every(unit)],
    ["hourly", () => every("hour")],
    ["daily", () => every("day")],
    ["weekly", () => every("week")],
    ["monthly", () => every("month")],
    ["yearly|annually", () => every("year")],

    ["(?:the )?day after tomorrow", () => day(2)],
    ["tom+or+ow|tmrw?|tmw|2mor+ow?", () => day(1)],
    ["today", () => day(0)],
    ["tonight|tonite", () => [day(0), part("night")]],
    ["this <part>", ({ part: found }) => [day(0), part(found)]],
    ["next week", () => week(1)],
    ["next <weekday>", ({ weekday: found }) => weekday(found, true)],
    ["(?:this |coming )*<weekday>", ({ weekday: found }) => weekday(found)],

    ["(?:at )?<m>(?: min(?:ute)?s?)? past <h>", ({ h, m }) => clock(h, m)],
    [
      "at <m>(?: min(?:ute)?s?)? to <h>(?=[,.:;]|$| (?:to|on|today|tom|tmr))",
      ({ h, m }) => (m % 5 === 0 && m < 30 ? clock(h === 1 ? 12 : h - 1, 60 - m) : unclear),
    ],
    ["at <m>(?: min(?:ute)?s?)? to <h>", () => unclear],
    [
      "at [0-2]\\d[0-5]\\d(?: ?h(?:ou)?rs?)?(?=[,.:;]|$| (?:to|on|today|tom|tmr))",
      ({ text }) => clock(Number(text.slice(3, 5)), Number(text.slice(5, 7)), true),
    ],
    [`${at}<h> <m>`, ({ h, m }) => clock(h, m)],
    ["half past <h>|(?<=(?:at|me|day|tomorrow) )half (?!an? )<h2>", ({ h }) => clock(h, 30)],
    ["(?:a )?quarter past <h>", ({ h }) => clock(h, 15)],
    ["(?:a )?quarter to <h>", ({ h }) => clock(h === 1 ? 12 : h - 1, 45)],
    ["<h>(?:[:.]<mm>)? ?a\\.?m\\.?", ({ h, mm }) => clock(h % 12, mm, true)],
    ["<h>(?:[:.]<mm>)? ?p\\.?m\\.?", ({ h, mm }) => clock((h % 12) + 12, mm, true)],
    ["<h>:<mm>|at <h2>\\.<mm2>", ({ h, mm }) => clock(h, mm)],
    ["<h> ?h(?:<mm>)?", ({ h, mm }) => clock(h, mm, true)],
    [`${at}<h>(?:ish| o'?clock)?|<h2>(?:ish| o'?clock)`, ({ h }) => clock(h)],
    ["<part>", ({ part: found }) => part(found)],
    ["(?:the|my|our|a) (?:week|month|quarter|year)[ -]end(?= \\p{L})", () => []],
    // "The 7 day trial" is no time.
    ["<n>[ -](?:minute|hour|day|week|month|year)(?= \\p{L})", () => []],
  ],
  others:
    "seconds?|min(?:ute)?s?|hours?|days?|weeks?|weekends?|fortnights?|months?|years?|o'?clock|[ap]\\.?m|soon|later|yesterday|(?:at|after|before|around|by|during|over) (?:lunch|dinner|breakfast)|(?:lunch|dinner)time|sunrise|sunset|every|each|once|twice|\\d{1,2}[:.]\\d\\d|\\d{1,2}/\\d{1,2}(?:/\\d{2,4})?",
  glue: "[\\s,]|at|on|in|of|the|and|for|around|sharp",
  othersPeople:
    "remind (?:all of us|us all|us|everyone|everybody|(?:the|our) (?:whole )?(?:team|group))(?: here)?",
  remindMe: "remind me",
  othersTold: [
    "tell (?:all of us|us all|everyone|everybody|(?:the|our) (?:whole )?(?:team|group))(?: here)?",
    "remind me",
  ],
  request: `${before}(?:(?:you )?mind reminding (?:me|us)|remind(?: ?me| us)?|be reminded|reminder(?: for (?:me|us))?)`,
  weakRequest: `${before}(?:ping|nudge|wake) me(?: up)?|(?:don['’]?t|do not) let me forget`,
  refusal:
    "(?:don['’]?t|do not|stop|cancel|delete|remove|turn off|no)(?: (?:my|the|all|this|that|any))* remind\\p{L}*|(?:what|which|any|how many|show me|list)(?: (?:my|the|all|other))* reminders?|(?:(?:what|when|which|why|where|how)(?:['’]s| is| are| was| were| do(?:es)?| did(?:n['’]?t)?| will| have)|did(?:n['’]?t)?|have(?:n['’]?t)?)(?: \\p{L}+){1,4} remind\\p{L}*",
  callsOff:
    "(?:forget|cancel|drop|scrap|skip|delete|remove) (?:about )?(?:it|that|this)(?: (?:one|reminder))?|never ?mind(?: (?:it|that))?|scratch that|(?:i )?(?:don['’]?t|do not) need (?:it|that)(?: any ?more| after all)?|(?:it['’]?s )?no longer needed|nvm|cancel|don['’]?t bother|no need(?: any ?more)?",
  corrects:
    "sorry|oh|oops|no|wait|ok(?:ay)?|actually|rather|instead|better|(?:can|could) you|(?:make|change|move|push|put|bring) (?:it|that|this)|i mean(?:t)?|let['’]?s say|to|then|after all|please|thanks|thank you|well|hm+|it|that",
  shifts: shifts(
    "# (?:later|back)|back (?:by )?#",
    "# (?:earlier|sooner)|forward (?:by )?#",
    "half an hour",
  ),
  polite: "again|sharp|please|pl[sz]|thanks|thank you|thx",
  again: "every|each|hourly|daily|weekly|monthly|yearly|annually|\\p{L}+days",
  joints: "to|about|that|of|for",
  pointing: "(?:about |of )?(?:it|that|this|them)",
  limitsBefore:
    "by|before|after|until|till|from|since|starting|between|past|to|than|within|over|early|late|last|every other|not|except|instead of|rather than",
  limitsAfter:
    "or|until|till|before|after|if|unless|except|not(?! to)|utc|gmt|[ecmp][ds]?t|cest|bst|\\p{L}+ time",
  owning: "['’]s?",
  ownedBy: "of|for",
  asides: "^(?:if|when|whenever|unless|once|as soon as)",
  goesOn:
    "to|about|that|of|for|please|ask|book|bring|buy|call|cancel|check|clean|do|email|feed|finish|get|go|leave|make|meet|not to|order|pay|pick|print|read|renew|return|review|send|start|submit|take|text|turn|update|wash|water|write",
  facts: "that|what|who|whose|where|which|why|how",
  joining: "and|then|also|plus|&",
});
