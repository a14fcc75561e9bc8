// What a message is about: the first line that fits. English has patterns of its own; the
// words of the other languages stand beside them. Their letters tell them apart, and Spanish
// and Portuguese share most of these.

import { isCardAnswer, withoutCardMark } from "@orvane/protocol/card-answer";
import { type Ask, personas, type Script } from "../personas.ts";
import { ways } from "../place-guide.ts";
import { languageOf } from "../spoken/language-of.ts";
import { say, spokenLocales } from "../spoken/spoken.ts";
import { codeAnswer, pageAnswer, reviewAnswer, sqlAnswer } from "./code.ts";
import { priceAnswer, spreadsheetAnswer, weekAnswer } from "./numbers.ts";
import { calendarAnswer, folderAnswer, postAnswer, setupAnswer } from "./permissions.ts";
import { helpAnswer, newTeammateAnswer, planAnswer } from "./plans.ts";
import { reminderAnswer } from "./reminder.ts";
import { asksForReminder } from "./reminder-request.ts";
import type { Answer } from "./reply.ts";
import { choiceAnswer, helloAnswer, thanksAnswer } from "./small-talk.ts";
import { toolListAnswer } from "./tools.ts";
import { trophyAnswer } from "./trophy.ts";
import { scriptedAnswer, searchAnswer, wayAnswer } from "./ways.ts";
import { announcementAnswer, briefAnswer, shorterAnswer, slidesAnswer } from "./words.ts";

/**
 * Ends a turn as a failure at the person's wish, for "fail this turn" or "fail on purpose": there
 * are no words, just the error code.
 */
const brokenTurn: Answer = () => ({ text: "", error: "internal" });

/**
 * One entry of the ordered list below. Its patterns are shared by all messages, so they must not
 * have the flags `g` or `y`: such a pattern remembers where it stopped, and the next message would
 * be tested from there.
 */
export interface Topic {
  /**
   * Just `test` is asked for, so that functions such as `isCardAnswer` and `asksForReminder` can
   * stand where a pattern would. A function placed here is tried whatever the language is.
   */
  readonly english: Pick<RegExp, "test">;
  /**
   * Left out where `english` covers the other languages too, or where the topic is found by
   * English words alone.
   */
  readonly others?: RegExp;
  /**
   * `offers` finds a topic by comparing this function itself, so an answer that cards offer has to
   * be the same function here and in `answersOfAsks`.
   */
  readonly answer: Answer;
  /** The teammate who knows the topic best. */
  readonly expert?: Script;
}

/**
 * Leaves the keys `others` and `expert` out when they have no value, instead of setting them to
 * undefined.
 */
const topic = (
  english: Topic["english"],
  others: RegExp | undefined,
  answer: Answer,
  expert?: Script,
): Topic => ({ english, answer, ...(others && { others }), ...(expert && { expert }) });

// A greeting or thanks that goes on to ask for something is answered by what it asks for.
const topics: readonly Topic[] = [
  topic({ test: isCardAnswer }, undefined, choiceAnswer),
  topic(asksForReminder, undefined, reminderAnswer, "guide"),
  topic(/\bfail(?:ed)? (?:this |on )?(?:turn|purpose)\b/i, undefined, brokenTurn),
  topic(
    /\b(?:what|which|list|show)\b.*\btools\b/i,
    /herramientas|ferramentas|哪些工具|甚麼工具|什么工具|どんなツール|ツール.*ありますか|어떤 도구|เครื่องมืออะไร/i,
    toolListAnswer,
  ),
  topic(
    /\bwhat can (?:you|i|we)\b|^help\b|who are you/i,
    /qu[eé] (?:pued|sab)\w*|o que voc[eê]s? (?:pode|sabe|faz)|^ayuda|^ajuda|qui[eé]n eres|quem [eé] voc[eê]|[能会會](?:做|干)(?:什么|甚麼|什麼)|你是[谁誰]|帮助$|幫助$|何ができ|できること|あなたは誰|무엇을 할 수|뭘 할 수|누구세요|도움말|ทำอะไรได้|คุณเป็นใคร/i,
    helpAnswer,
  ),
  ...ways.map(({ english, others, tell }) => topic(english, others, wayAnswer(tell))),
  topic(
    /\b(?:set ?up|choose|change|use|connect|which)\b.*\bmodel\b/i,
    /(?:conect|configur|eleg|escolh|cambi|mud|us)\w* (?:un|um|el|o|otro|outro) modelo|(?:连接|連接|设置|設定|更换|更換|选择|選擇)模型|モデル.*(?:接続|設定|変更|選)|모델.*(?:연결|설정|변경|선택)|(?:เชื่อมต่อ|ตั้งค่า|เปลี่ยน|เลือก)โมเดล/i,
    scriptedAnswer,
  ),
  topic(
    /\b(?:new|another|more) (?:teammate|agent|colleague)s?\b|\bhire\b/i,
    /(?:nuev|otr|nov|outr)[oa] (?:agente|colega|compa[nñ]er[oa])|(?:新|更多)的?(?:智能体|智能體|队友|隊友|同事)|新しい(?:エージェント|チームメイト)|새 (?:에이전트|동료)|เอเจนต์ใหม่/i,
    newTeammateAnswer,
  ),
  topic(
    /\bmy (?:home )?folder\b|\bon my computer\b/i,
    /(?:mi|tu|minha|sua) (?:carpeta|pasta)|en mi (?:equipo|ordenador|computadora)|no meu computador|(?:主|个人|個人)(?:文件夹|資料夾)|我(?:的)?电脑上|我(?:的)?電腦上|ホームフォルダ|私のコンピュータ|홈 폴더|내 컴퓨터에|โฟลเดอร์หลัก|ในคอมพิวเตอร์ของฉัน/i,
    folderAnswer,
    "engineer",
  ),
  topic(
    /\bconnect (?:my|this|the) (?:computer|mac|pc|laptop|browser)\b/i,
    /conect\w* (?:mi|este|meu|el|o) (?:equipo|ordenador|computador|navegador)|(?:连接|連接)(?:我的|这台|這部)?(?:电脑|電腦|浏览器|瀏覽器)|(?:コンピュータ|ブラウザ)ー?を接続|(?:컴퓨터|브라우저)(?:를)? 연결|เชื่อมต่อ(?:คอมพิวเตอร์|เบราว์เซอร์)/i,
    setupAnswer,
    "engineer",
  ),
  topic(
    /\b(?:calendar|meeting room|appointment)\b/i,
    /calendario|\bagenda\b|calend[aá]rio|\bcitas?\b|日历|日曆|行事曆|カレンダー|캘린더|일정|ปฏิทิน|นัดหมาย/i,
    calendarAnswer,
    "guide",
  ),
  topic(
    /\b(?:post|send) (?:it|this|that) (?:to|in) (?:the )?(?:team|chat|channel|#)/i,
    /(?:publ[ií]c|env[ií]|post)\w* (?:esto|isto|isso) (?:al|en|ao|no|na|para)|发(?:送)?(?:到|给)团队|[傳發](?:送)?[到給]團隊|チーム(?:に|のチャットに)(?:投稿|送)|팀(?:에|에게) (?:올려|보내)|(?:โพสต์|ส่ง)(?:นี่|สิ่งนี้)?(?:ให้|ถึง|ไปที่)ทีม/i,
    postAnswer,
  ),
  topic(
    /\b(?:slides?|presentation|deck|pptx)\b/i,
    /diapositiva|presentaci[oó]n|apresenta[cç][aã]o|幻灯片|投影片|演示文稿|做簡報|スライド|プレゼン|슬라이드|프레젠테이션|발표 ?자료|สไลด์|งานนำเสนอ/i,
    slidesAnswer,
    "writer",
  ),
  topic(
    /\b(?:spreadsheet|excel|xlsx|workbook)\b/i,
    /hoja de c[aá]lculo|planilha|表格|試算表|スプレッドシート|エクセル|스프레드시트|엑셀|สเปรดชีต|ตารางคำนวณ/i,
    spreadsheetAnswer,
    "analyst",
  ),
  topic(
    /\bpric(?:e|es|ing)\b|\bwhat if\b/i,
    /precio|pre[cç]o|价格|价钱|價格|價錢|価格|値段|가격|ราคา/i,
    priceAnswer,
    "analyst",
  ),
  topic(
    /\b(?:one page|one-page|brief|document|docx|memo)\b/i,
    /una p[aá]gina para el|uma p[aá]gina para a|en una p[aá]gina|em uma p[aá]gina|resum|documento|一页|一頁|简报|摘要|文档|文件稿|ページにまとめ|要約|文書|한 페이지|요약|문서|หน้าเดียว|บทสรุป|สรุป|เอกสาร/i,
    briefAnswer,
    "writer",
  ),
  topic(
    /\b(?:announce\w*|press|newsletter|post|e-?mail)\b/i,
    /anuncio|an[uú]ncio|bolet[ií]n|boletim|\bcorreo\b|公告|邮件|電郵|新闻稿|新聞稿|お知らせ|発表文|メール|공지|보도 자료|이메일|ประกาศ|อีเมล|จดหมายข่าว/i,
    announcementAnswer,
    "writer",
  ),
  topic(
    /\b(?:shorter|rewrite|edit|proofread|draft)\b/i,
    /m[aá]s corto|m[aá]s breve|mais curto|reescrib|reescrev|borrador|rascunho|corrig|缩短|縮短|改写|改寫|润色|潤飾|草稿|短くして|書き直|添削|下書き|짧게|고쳐 써|다듬|초안|สั้นลง|เขียนใหม่|ตรวจแก้|ร่าง/i,
    shorterAnswer,
    "writer",
  ),
  topic(
    /\b(?:3-?d|trophy)\b/i,
    /trofeo|trof[eé]u|奖杯|獎盃|トロフィー|트로피|ถ้วยรางวัล/i,
    trophyAnswer,
    "engineer",
  ),
  topic(
    /\b(?:web ?page|page|website|site|html)\b/i,
    /p[aá]gina|sitio web|网页|网站|網頁|網站|ウェブページ|ホームページ|サイト|웹페이지|웹사이트|홈페이지|หน้าเว็บ|เว็บไซต์/i,
    pageAnswer,
    "engineer",
  ),
  topic(
    /\b(?:bug|fix|review|diff|wrong)\b/i,
    /\berror\b|\berro\b|arregl|consert|revis|修复|修正|修復|出错|出錯|バグ|修正して|レビュー|버그|고쳐|리뷰|บั๊ก|แก้ไข|ซ่อม/i,
    reviewAnswer,
    "engineer",
  ),
  topic(
    /\b(?:sql|query|database)\b/i,
    /base de datos|banco de dados|consulta sql|数据库|資料庫|データベース|데이터베이스|ฐานข้อมูล/i,
    sqlAnswer,
    "engineer",
  ),
  topic(
    /\b(?:code|function|helper|typescript|javascript|script|retry)\b/i,
    /c[oó]digo|funci[oó]n\b|fun[cç][aã]o|代码|程式碼|函数|函式|コード|関数|코드|함수|โค้ด|ฟังก์ชัน/i,
    codeAnswer,
    "engineer",
  ),
  topic(
    /\b(?:plan|steps?|to-?dos?|schedule|organi[sz]e)\b/i,
    /planific|planej|\bplano\b|organiz|计划|計劃|规划|規劃|步骤|步驟|計画|段取り|계획|단계|แผน|ขั้นตอน/i,
    planAnswer,
    "guide",
  ),
  topic(
    /\b(?:numbers?|chart|report|metrics?|sign-?ups?|how did|week)\b/i,
    /n[uú]meros|gr[aá]fico|informe|relat[oó]rio|semana|数字|數字|图表|圖表|报告|報告|数値|グラフ|レポート|숫자|차트|보고서|주간|ตัวเลข|แผนภูมิ|รายงาน|สัปดาห์|週の|发布周|發佈週/i,
    weekAnswer,
    "analyst",
  ),
  topic(
    /^(?:please )?(?:find|search|look for)\b|\bwhere (?:is|are|did)\b/i,
    /^busca|d[oó]nde est|onde est|^procur|在哪|在哪裏|查找|搜索|搜尋|どこにあ|探して|検索|어디(?:에)? ?있|찾아|อยู่ที่ไหน|ค้นหา|^หา/i,
    searchAnswer,
  ),
  topic(
    /^(?:hi|hello|hey|good (?:morning|afternoon|evening))(?:[\s,]+(?:there|again|all|team|folks|every(?:one|body)|orvane|wren|milo|ines))*[\s\p{P}\p{S}]*$/iu,
    /^(?:hola|buen[oa]s (?:d[ií]as|tardes|noches)|ol[aá]|oi|bom dia|boa (?:tarde|noite)|你好|您好|大家好|早上好|早晨|嗨|こんにちは|おはよう(?:ございます)?|こんばんは|안녕(?:하세요)?|สวัสดี(?:ครับ|ค่ะ|ทุกคน)?)(?:[\s,]+\p{L}+)?[\s\p{P}\p{S}]*$/iu,
    helloAnswer,
  ),
  topic(
    /^(?=[^?]{1,60}$).*\b(?:thanks?|thank you|great|perfect|nice)\b/is,
    /^(?=[^?？]{1,40}$).*(?:gracias|obrigad[oa]|perfect|perfeito|谢谢|多谢|謝謝|多謝|ありがとう|감사|고마워|고맙|ขอบคุณ)/is,
    thanksAnswer,
  ),
];

/**
 * Ties what a card can offer to the function that answers it. The type demands an entry for each
 * `Ask`, so a new one does not compile until it is added here. It also needs an entry in `topics`
 * with the same function, or `offers` passes over it.
 */
const answersOfAsks: Readonly<Record<Ask, Answer>> = {
  help: helpAnswer,
  plan: planAnswer,
  reminder: reminderAnswer,
  announcement: announcementAnswer,
  brief: briefAnswer,
  slides: slidesAnswer,
  week: weekAnswer,
  spreadsheet: spreadsheetAnswer,
  price: priceAnswer,
  page: pageAnswer,
  code: codeAnswer,
  folder: folderAnswer,
  model: scriptedAnswer,
};

/**
 * What `topicOf` finds: the topic, and the language in which to answer, which may differ from the
 * person's own.
 */
interface Found {
  readonly topic: Topic;
  readonly locale: string;
  /** It was offered, and pressed or written as it stood. */
  readonly ask?: Ask;
}

/**
 * Built when the first message is looked at and kept from then on. A change to the topics or the
 * spoken words after that would not show here.
 */
let knownOffers: ReadonlyMap<string, Found> | undefined;

/** What cards offer, by the words on it, in all languages. */
function offers(): ReadonlyMap<string, Found> {
  // There is one entry for each pair of language and ask, with the words on the button as its key.
  // If two languages write an offer alike, the later one in `spokenLocales` replaces the earlier,
  // as a Map does with equal keys.
  knownOffers ??= new Map(
    spokenLocales.flatMap((locale) =>
      (Object.keys(answersOfAsks) as Ask[]).flatMap((ask) => {
        // Compares functions by identity and takes the first topic that has this one. A wrapper
        // made anew around the same answer would not be found.
        const found = topics.find(({ answer }) => answer === answersOfAsks[ask]);
        // An ask without a topic is dropped by the empty list, which `flatMap` flattens away.
        return found ? [[say(locale, `ask.${ask}`), { topic: found, locale, ask }] as const] : [];
      }),
    ),
  );
  return knownOffers;
}

/** Whoever pastes a long text says first what they want; some patterns cost its length squared. */
const MOST_LOOKED_AT = 2000;

/**
 * Looks for an offer first and tries the patterns after that. The result is undefined when neither
 * fits, and the caller has to answer in some other way.
 */
export function topicOf(content: string, personLocale: string): Found | undefined {
  // Cut before anything else, so neither the patterns nor the search for the language see more
  // than this. What is asked after the first 2000 characters has no influence on the topic.
  const beginning = content.slice(0, MOST_LOOKED_AT);
  // The whole message has to be the label, apart from the card's mark and the spaces around it.
  // "Please" before it is enough to send the message on to the patterns.
  const pressed = offers().get(withoutCardMark(beginning).trim());
  // Goes before the patterns because a label may also hold a word of another topic. The label
  // tells the language as well, so it need not be guessed.
  if (pressed) return pressed;
  // The mark is taken off here, since it is not part of what the person wrote and says nothing
  // about their language.
  const locale = languageOf(withoutCardMark(beginning), personLocale);
  // The first topic that fits wins, so the order of the list decides. "Thanks, plan my week" fits
  // the patterns for plans, for the week and for thanks, and plans stand before the other two. The
  // text keeps its mark here, because `isCardAnswer` has to see it. English patterns are tried in
  // every language, so a Spanish message with "Excel" in it is found by them; the other words are
  // tried when the language is not English.
  const found = topics.find(
    ({ english, others }) =>
      english.test(beginning) || (locale !== "en" && others?.test(beginning)),
  );
  // `ask` stays unset, which tells a message that was understood by its words from an offer that
  // was pressed.
  return found && { topic: found, locale };
}

/** The name of the teammate who does such things best. */
export const nameOfExpert = ({ expert }: Topic): string | undefined =>
  personas.find(({ script }) => script === expert)?.callsign;
