/*
 * Supplies the Portuguese patterns from which times, repeats and reminder requests are read, with
 * European and Brazilian spellings side by side. Many accents are optional, as in amanh[aã], so
 * plain typing still fits. Each rule pairs a phrase with a callback that turns the filled slots
 * into pieces: "toda manhã" gives every("day") and part("morning"), "este mês" an empty list. A
 * range of weekdays is unclear, except "segunda a sexta", which an earlier rule takes as every
 * weekday. The fields after the rules hold the words around a time, such as limits, corrections
 * and refusals.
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
 * Place gives the value, so "dez" must be tenth and the list must hold one word for each number.
 * It has dezasseis, dezassete and dezanove; the forms dezesseis, dezessete and dezenove, like the
 * feminine uma and duas, come in through the map with their values. Putting quatorze next to
 * catorze here would turn quinze into 16.
 */
const ones =
  "um dois três quatro cinco seis sete oito nove dez onze doze treze catorze quinze dezasseis dezassete dezoito dezanove";
/**
 * Runs from "vinte" for 20 to "noventa" for 90, ten apart. The joiner sets " e " between the
 * parts, so 25 is "vinte e cinco". The same "e" also links an hour to its minutes, as in "às oito
 * e vinte", which gives clock(8, 20).
 */
const tens = "vinte trinta quarenta cinquenta sessenta setenta oitenta noventa";
/**
 * Marks a length as a moment from now: "daqui a 2 horas" gives after(2, "hour"). "O teste de 7
 * dias" has no such opening and falls to the last rule, which gives no pieces. The rules that use
 * this add the blank themselves, so none belongs at its end.
 */
const soon = "(?:em|daqui a|dentro de|daqui)";

/**
 * Fuller phrases come first: "ao meio-dia" alone would drop the half hour of "ao meio-dia e meia",
 * and "amanhã" would cut "depois de amanhã" to one day. Dates put the day first, so "5/3" is
 * date(5, 3). "10 para as 1" steps back to clock(12, 50), and "às 8 e 17" is unclear, its minutes
 * being no multiple of five. "15h" passes true to clock, but "8h da noite" does not, leaving "da
 * noite" to add part("night"). In "de 8 em 8 horas" the first number counts. The owning pattern
 * (?!) matches nowhere.
 */
export const portuguese = language({
  hasBlanks: true,
  numbers: numberWords(ones.split(" "), tens.split(" "), (ten, one) => `${ten} e ${one}`, {
    uma: 1,
    duas: 2,
    primeiro: 1,
    quatorze: 14,
    dezesseis: 16,
    dezessete: 17,
    dezenove: 19,
  }),
  units: {
    "min(?:uto)?s?": "minute",
    "horas?|h": "hour",
    "dias?": "day",
    "semanas?": "week",
    "m[eê]s(?:es)?": "month",
    "anos?": "year",
  },
  weekdays: [
    "domingos?",
    "segundas?(?:-feiras?)?",
    "ter[cç]as?(?:-feiras?)?",
    "quartas?(?:-feiras?)?",
    "quintas?(?:-feiras?)?",
    "sextas?(?:-feiras?)?",
    "s[aá]bados?",
  ],
  months: [
    "janeiro",
    "fevereiro",
    "março",
    "abril",
    "maio",
    "junho",
    "julho",
    "agosto",
    "setembro",
    "outubro",
    "novembro",
    "dezembro",
  ],
  parts: {
    madrugada: "dawn",
    "manh[aã]": "morning",
    "meio[- ]?dia": "noon",
    tarde: "afternoon",
    noite: "night",
    "meia[- ]?noite": "midnight",
  },
  rules: [
    ["de <n> em <n2> horas", ({ n }) => every("hour", n)],
    ["(?:ao )?meio[- ]?dia e meia", () => clock(12, 30, true)],
    ["(?:à )?meia[- ]?noite e \\p{L}+", () => unclear],
    [`${soon} meia hora`, () => after(30, "minute")],
    [`${soon} (?:um )?quarto de hora`, () => after(15, "minute")],
    [`${soon} (?:uma )?hora e meia`, () => after(90, "minute")],
    [`${soon} <n> horas e meia`, ({ n }) => after(n + 0.5, "hour")],
    [`${soon} <n> ?(?:horas?|h) e <m> ?min(?:uto)?s?`, ({ n, m }) => after(n * 60 + m, "minute")],
    [`${soon} <n> ?h ?<m>`, ({ n, m }) => after(n * 60 + m, "minute")],
    [`${soon} <n> ?<unit>`, ({ n, unit }) => after(n, unit)],

    ["(?:[uú]ltimo dia|fi(?:m|nal))(?= d[eo] (?:\\S+ )?m[eê]s)", () => monthEnd],
    ["(?:d?[eo] |este |deste )m[eê]s", () => []],
    ["(?:(?:n?o )?pr[oó]ximo m[eê]s|m[eê]s que vem)", () => nextMonth],
    ["(?:dia )?<n> de <month>(?: de <y>)?", ({ n, month, y }) => date(n, month, y)],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:dia )?<n>/<m>(?:/<y>)?", ({ n, m, y }) => date(n, m, y)],
    ["(?:todo|cada) dia <n>", ({ n }) => [every("month"), date(n)]],
    ["dia <n>º? de cada m[eê]s", ({ n }) => [every("month"), date(n)]],
    ["dia <n>º?(?: d?este m[eê]s)?", ({ n }) => date(n)],

    [
      "(?:de )?segunda(?:-feira)? a sexta(?:-feira)?|(?:todos os |nos )?dias [uú]teis|(?:cada|todo) dia [uú]til",
      () => every("weekday"),
    ],
    ["<weekday> a <weekday2>", () => unclear],
    ["(?:cada|toda|todas as) manh[aã]s?", () => [every("day"), part("morning")]],
    ["(?:cada|toda|todas as) tardes?", () => [every("day"), part("afternoon")]],
    ["(?:cada|toda|todas as) noites?", () => [every("day"), part("night")]],
    [
      "(?:cada|tod[oa]s?(?: [oa]s)?|às|aos) <weekday>",
      ({ weekday: found }) => [every("week"), weekday(found)],
    ],
    ["a cada meia hora", () => every("minute", 30)],
    ["(?:a )?cada <n> <unit>", ({ n, unit }) => every(unit, n)],
    ["(?:(?:a )?cada|tod[oa]s?(?: [oa]s)?) <unit>", ({ unit }) => every(unit)],
    ["diariamente", () => every("day")],
    ["semanalmente", () => every("week")],
    ["mensalmente", () => every("month")],

    ["depois de amanh[aã]", () => day(2)],
    ["amanh[aã]", () => day(1)],
    ["hoje", () => day(0)],
    ["est[ae] <part>", ({ part: found }) => [day(0), part(found)]],
    ["(?:de|da|pela|à|ao) <part>", ({ part: found }) => part(found)],
    ["(?:n?a )?(?:pr[oó]xima semana|semana que vem)", () => week(1)],
    [
      "(?:n?[ao] )?(?:pr[oó]xim[ao] <weekday>|<weekday2> que vem)",
      ({ weekday: found }) => weekday(found, true),
    ],
    ["(?:n[ao] |est[ae] )?<weekday>", ({ weekday: found }) => weekday(found)],

    [
      "(?:[àa]s )?<m>(?: min(?:uto)?s?)? (?:pr|para )as <h>",
      ({ h, m }) => (m % 5 === 0 && m < 30 ? clock(h === 1 ? 12 : h - 1, 60 - m) : unclear),
    ],
    ["(?:[àa]s? )?<h>(?:[:.]| ?h ?)<mm>", ({ h, mm }) => clock(h, mm)],
    ["(?:[àa]s? )?<h> ?h(?= (?:da|de|à) \\p{L})", ({ h }) => clock(h)],
    ["(?:[àa]s? )?<h> ?h", ({ h }) => clock(h, 0, true)],
    ["[àa]s? <h>(?: horas)? e meia", ({ h }) => clock(h, 30)],
    ["[àa]s? <h>(?: horas)? e (?:quinze|um quarto)", ({ h }) => clock(h, 15)],
    ["[àa]s? <h> e <m>", ({ h, m }) => (m % 5 === 0 && m < 60 ? clock(h, m) : unclear)],
    ["(?:[àa]s|à) <h>(?: horas?| em ponto)?", ({ h }) => clock(h)],
    // "O teste de 7 dias" is no time.
    ["\\p{L}+ de <n> (?:minutos|horas|dias|semanas|meses|anos)", () => []],
  ],
  others:
    "segundos|min(?:uto)?s?|horas?|dias?|semanas?|m[eê]s(?:es)?|anos?|manhãs?|tardes?|noites?|madrugadas?|quinzenas?|ontem|logo|mais tarde|depois|em breve|cada|tod[oa]s? [oa]s|\\d{1,2}[:.h]\\d\\d",
  glue: "[\\s,]|a|o|no|na|em|de|do|da|e|por volta",
  othersPeople:
    "(?:lembr[ea]-nos|nos lembr[ea]|lembr[ea])(?: a)? (?:tod[oa]s(?! [oa]s)|todo mundo|o time|o grupo|a equipe)(?: n[oó]s)?(?: aqui)?|lembr[ea]-nos|nos lembr[ea]",
  remindMe: "me lembre",
  othersTold: [
    "(?:avis[ae]|di(?:ga|z)|fal[ae])(?: a| para| pra)? (?:tod[oa]s(?: n[oó]s)?|todo mundo|o time|o grupo|a equipe)(?: aqui)?",
    "me lembre",
  ],
  request:
    "(?:(?:por favor|ol[aá]|oi|podes|pode|poderia|(?:quero|queria|preciso) que|você|me|cri[ae]|fa[zç]a?|coloc[ae]|um),? )*(?:lembr(?:a|e|ar)(?:-me|-nos| me)|me lembr(?:a|e|ar)|lembrete|n[aã]o me deix[ae] esquecer)",
  weakRequest: "(?:avis|acord)[ae]-me|me (?:avis|acord)[ae]",
  refusal:
    "não (?:me )?lembr\\p{L}*|par[ae] de (?:me )?lembrar|(?:cancel|apag|exclu|remov)\\p{L}*(?: (?:meus?|os?|todos))* lembretes?|(?:quais|que|quantos|meus)(?: s[aã]o (?:os )?meus)? lembretes|(?:me )?lembrou|lembraste",
  callsOff:
    "esque[cç][ae](?: isso)?|deix[ae](?: (?:isso|quieto|(?:pra|para) l[aá]))?|cancel[ae](?: isso)?|apag[ae] isso|n[aã]o precisa mais",
  corrects:
    "desculp[ae]|n[aã]o|melhor|que seja|mud[ae]|pass[ae]|coloc[ae]|isso|quis dizer|quero dizer|digo|ali[aá]s|na verdade|ent[aã]o|por favor|obrigad[oa]|para|pras?|ops|a",
  shifts: shifts("# (?:mais tarde|depois)", "# (?:antes|mais cedo)", "meia hora"),
  polite: "outra vez|de novo|por favor|obrigad[oa]",
  again: "cada|tod[oa]s?|[àa]os|às|\\p{L}+mente|[uú]teis|de segunda",
  joints: "que|d[aeo]s?|para|pr[ao]|sobre",
  pointing: "d?(?:isso|isto)",
  limitsBefore:
    "antes d[aeo]s?|depois d[aeo]s?|at[eé]|desde|a partir d[aeo]s?|entre|ou|n[aã]o|exceto|menos",
  limitsAfter: "ou|at[eé]|antes|depois|se|n[aã]o(?=,| n?[ao])|exceto|menos|cedo",
  owning: "(?!)",
  asides: "^(?:se|quando|assim que)",
  facts: "que|o que|quem|onde|como|qual|quais|quant[oa]s?|por que",
  joining: "e|depois|tamb[eé]m",
  ownedBy: "d[eao]s?|para|pr[ao]s?",
  goesOn: "que|d[eao]s?|para|pr[ao]|sobre|por favor|n[aã]o|o|a|os|as|um|uma|\\p{L}+r(?:-\\p{L}+)?",
});
