/*
 * Gives the Spanish words for time as patterns, and turns what they match into the pieces that
 * make a moment together. Each rule pairs a pattern with a function that gets the matched numbers,
 * units or names and returns one piece, several, or none. No rule knows the current time: "mañana
 * a las 8" becomes day(1) and clock(8), and reckon later makes that eight in the morning of the
 * next day. A single unclear piece makes reckon give no moment at all. The patterns after the
 * rules cover the words around a time, such as those that ask, refuse, correct or call off.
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
 * The words carry no numbers, so their place in the list has to tell the value: "uno" stands first
 * and "quince" fifteenth. A word that is added, dropped or moved shifts the value of those after
 * it. They are split at single blanks, so a doubled blank would give an empty word. The short
 * forms "un" and "una" are added further down with a value of their own.
 */
const ones =
  "uno dos tres cuatro cinco seis siete ocho nueve diez once doce trece catorce quince dieciséis diecisiete dieciocho diecinueve";
/**
 * These start at twenty, as "diez" already stands among the ones. From thirty on, Spanish writes
 * the two words apart with "y" between them, which is what the joining function below does:
 * "treinta" and "cinco" give "treinta y cinco" for 35.
 */
const tens = "veinte treinta cuarenta cincuenta sesenta setenta ochenta noventa";
/**
 * Numbers after "veinte" are written as one word, which joining with "y" can't give: it makes
 * "veinte y uno". They are therefore listed with their values, 21 plus the index: "veintiuno" at
 * index 0 is 21, and "veintiséis" at index 5 is 26. The words must stay in order and without gaps.
 */
const twenties = "veintiuno veintidós veintitrés veinticuatro veinticinco veintiséis veintisiete";

/**
 * Narrow phrases stand above the wide ones they contain, as "pasado mañana" above "mañana". "A las
 * 8 menos 20" takes an hour off and gives 7:40, and one o'clock goes back to 12. Minutes that
 * aren't a multiple of five are unclear, since they may count something else. "20 h" is an hour of
 * 24, but "8 h de la noche" leaves the half open: with 24 set, 8 would lie outside the night and
 * no time would remain. Where a pattern has n and n2, the function reads n for both. The pattern
 * "(?!)" matches nothing.
 */
export const spanish = language({
  hasBlanks: true,
  numbers: numberWords(ones.split(" "), tens.split(" "), (ten, one) => `${ten} y ${one}`, {
    un: 1,
    una: 1,
    primero: 1,
    ...Object.fromEntries(twenties.split(" ").map((word, index) => [word, 21 + index])),
  }),
  units: {
    "min(?:uto)?s?": "minute",
    "horas?|h": "hour",
    "d[ií]as?": "day",
    "semanas?": "week",
    "mes(?:es)?": "month",
    "años?": "year",
  },
  weekdays: ["domingos?", "lunes", "martes", "mi[eé]rcoles", "jueves", "viernes", "s[aá]bados?"],
  months: [
    "enero",
    "febrero",
    "marzo",
    "abril",
    "mayo",
    "junio",
    "julio",
    "agosto",
    "sep?tiembre",
    "octubre",
    "noviembre",
    "diciembre",
  ],
  parts: {
    madrugada: "dawn",
    "ma[nñ]ana": "morning",
    "medio ?d[ií]a": "noon",
    tarde: "afternoon",
    noche: "night",
    "media ?noche": "midnight",
  },
  rules: [
    ["(?:en|dentro de) media hora", () => after(30, "minute")],
    ["(?:en|dentro de) (?:un )?cuarto de hora", () => after(15, "minute")],
    ["(?:en|dentro de) (?:una )?hora y media", () => after(90, "minute")],
    ["(?:en|dentro de) <n> horas y media", ({ n }) => after(n + 0.5, "hour")],
    [
      "(?:en|dentro de) <n> ?(?:horas?|h) y <m> ?min(?:uto)?s?",
      ({ n, m }) => after(n * 60 + m, "minute"),
    ],
    ["(?:en|dentro de) <n> ?h ?<m>", ({ n, m }) => after(n * 60 + m, "minute")],
    ["(?:en|dentro de) <n> ?<unit>", ({ n, unit }) => after(n, unit)],

    ["[uú]ltimo d[ií]a(?= del? )", () => monthEnd],
    ["(?:fin(?:al(?:es)?)?)(?= del? (?:\\w+ )?mes)", () => monthEnd],
    ["(?:el|este|del?) mes", () => []],
    ["(?:el )?(?:pr[oó]ximo mes|mes que viene)", () => nextMonth],
    [
      "(?:el )?(?:d[ií]a )?<n>(?:\\.?º)? de <month>(?: del? <y>)?",
      ({ n, month, y }) => date(n, month, y),
    ],
    ["<y>-<m>-<n>", ({ y, m, n }) => date(n, m, y)],
    ["(?:el )?<n>/<m>(?:/<y>)?", ({ n, m, y }) => date(n, m, y)],
    ["(?:(?:el )?d[ií]a <n>|el <n2>)(?: de este mes)?", ({ n }) => date(n)],

    [
      "de lunes a viernes|entre semana|(?:cada d[ií]a|(?:todos )?los d[ií]as) (?:laborables?|h[aá]bil(?:es)?)",
      () => every("weekday"),
    ],
    ["<weekday> a <weekday2>", () => unclear],
    ["(?:cada|todas las) (?:ma[nñ]anas?)", () => [every("day"), part("morning")]],
    ["(?:cada|todas las) (?:tardes?)", () => [every("day"), part("afternoon")]],
    ["(?:cada|todas las) (?:noches?)", () => [every("day"), part("night")]],
    ["(?:cada|todos los|los) <weekday>", ({ weekday: found }) => [every("week"), weekday(found)]],
    ["cada media hora", () => every("minute", 30)],
    ["cada <n> <unit>", ({ n, unit }) => every(unit, n)],
    ["(?:cada|tod[oa]s l[oa]s) <unit>", ({ unit }) => every(unit)],
    ["diariamente|a diario", () => every("day")],
    ["semanalmente", () => every("week")],
    ["mensualmente", () => every("month")],

    ["pasado ma[nñ]ana", () => day(2)],
    ["(?:por|x|de|en) la <part>|al? (?:la )?<part2>", ({ part: found }) => part(found)],
    ["ma[nñ]ana", () => day(1)],
    ["hoy", () => day(0)],
    ["est[ae] <part>", ({ part: found }) => [day(0), part(found)]],
    ["(?:la )?(?:pr[oó]xima semana|semana que viene)", () => week(1)],
    [
      "(?:el )?(?:pr[oó]ximo <weekday>|<weekday2> que viene)",
      ({ weekday: found }) => weekday(found, true),
    ],
    ["(?:el |este )?<weekday>", ({ weekday: found }) => weekday(found)],

    ["(?:a las? )?<h>(?:[:.]<mm>) ?(?:h|horas)?", ({ h, mm }) => clock(h, mm)],
    ["(?:a las? )?<h> ?(?:h|horas)(?= (?:de|por) la )", ({ h }) => clock(h)],
    ["(?:a las? )?<h> ?(?:h|horas)", ({ h }) => clock(h, 0, true)],
    ["a las? <h> y media", ({ h }) => clock(h, 30)],
    ["a las? <h> y cuarto", ({ h }) => clock(h, 15)],
    ["a las? <h> menos cuarto", ({ h }) => clock(h === 1 ? 12 : h - 1, 45)],
    [
      "a las? <h> menos <m>",
      ({ h, m }) => (m % 5 === 0 && m < 30 ? clock(h === 1 ? 12 : h - 1, 60 - m) : unclear),
    ],
    ["a las? <h> y <m>", ({ h, m }) => (m % 5 === 0 && m < 60 ? clock(h, m) : unclear)],
    ["a las? <h>(?: en punto)?", ({ h }) => clock(h)],
    // "La prueba de 7 días" is no time.
    ["\\p{L}+ de <n> (?:minutos|horas|días|semanas|meses|años)", () => []],
  ],
  others:
    "segundos?|min(?:uto)?s?|horas?|d[ií]as?|semanas?|mes(?:es)?|años?|tardes?|noches?|madrugadas?|quincenas?|ayer|luego|m[aá]s tarde|pronto|cada|todos los|todas las|\\d{1,2}[:.]\\d\\d",
  glue: "[\\s,]|a|el|la|los|en|de|del|y|para|pal?",
  othersPeople:
    "recu[eé]rdales?(?! a tod[oa]s| al? (?:equipo|grupo))|recu[eé]rd(?:anos a tod[oa]s|anos|a(?:les?)? a tod[oa]s|a(?:les?)? al? (?:equipo|grupo))(?: aqu[ií])?",
  remindMe: "recuérdame",
  othersTold: [
    "(?:av[ií]sa|d[ií])(?:les?)? (?:a (?:tod[oa]s|todo el mundo)|al (?:equipo|grupo))(?: aqu[ií])?",
    "recuérdame",
  ],
  request:
    "(?:(?:por favor|porfa|hola|puedes|podr[ií]as|(?:quiero|necesito|quisiera) que|me|ponme|pon|crea|un),? )*(?:recu[eé]rda(?:me|nos)(?:l[oa]s?)?|recordar(?:me|nos)?|recuerdas|recuerdes|recuerde|recordatorio)",
  weakRequest: "av[ií]sa(?:me|nos)|despi[eé]rta(?:me|nos)",
  refusal:
    "no me (?:lo )?recuerdes|deja de recordar\\p{L}*|(?:cancel|borr|elimin|quit)\\p{L}*(?: (?:mi|mis|el|los|todos))* recordatorios?|(?:qu[eé]|cu[aá]les|cu[aá]ntos|mis) (?:son mis )?recordatorios|(?<=^[¿\\s]*(?:y )?)(?:qu[eé]|cu[aá]ndo|por qu[eé])(?: \\p{L}+){0,4} (?:recordar(?:me)?|recordaste|record[oó])|(?:me )?recordaste",
  callsOff:
    "olv[ií]d(?:alo|ate|a eso)|d[eé]jalo|canc[eé]lalo|an[uú]lalo|b[oó]rralo|ya no (?:hace falta|lo necesito)|da igual|cancelar?",
  corrects:
    "perd[oó]n|perdona|no|mejor|que sean?|p[oó]nlo|c[aá]mbialo|mu[eé]velo|p[aá]salo|quer[ií]a decir|quise decir|digo|en vez de eso|entonces|en realidad|por favor|gracias|ay|al?|para|hazlo",
  shifts: shifts("# (?:m[aá]s tarde|despu[eé]s)", "# antes", "media hora"),
  polite: "otra vez|de nuevo|por favor|gracias",
  again: "cada|tod[oa]s|los|diari\\p{L}+|a diario|\\p{L}+mente|entre semana|de lunes",
  joints: "que|de|para|sobre",
  pointing: "(?:de |sobre )?(?:ello|eso|esto)|recu[eé]rda(?:me|nos)l[oa]s?",
  limitsBefore: "antes de|despu[eé]s de|hasta|desde|a partir de|entre|o|no|salvo|excepto|menos",
  limitsAfter: "o|hasta|antes|despu[eé]s|si|no(?=,| el)|salvo|excepto|menos",
  owning: "(?!)",
  asides: "^(?:si|cuando|en cuanto)",
  facts: "que|qué|quién(?:es)?|dónde|cómo|cuáles?|cuándo|cuánt[oa]s?|por qué",
  joining: "y|e|luego|despu[eé]s|tambi[eé]n",
  ownedBy: "del?|para|pal?",
  goesOn:
    "que|de|para|sobre|por favor|no|lo|el|la|los|las|mi|mis|un|una|\\p{L}+r(?:me|te|le|les|lo|la|los|las|se|nos)?",
});
