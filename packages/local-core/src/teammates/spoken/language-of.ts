// The language in which somebody writes: by its letters, and where those are the same, by its
// small words.

const MOST_READ = 500;

/** Letters that no other language has. */
const ownLetters = {
  ja: /[\u3040-\u30ff]/,
  ko: /[\uac00-\ud7af]/,
  th: /[\u0e00-\u0e7f]/,
} as const;

/** Common signs that simplified Chinese writes otherwise, and then those that only it has. */
const TRADITIONAL =
  /[後點個鐘時間週請電話買開會給幾這樣們為寫記聯繫麼嗎裏裡發佈頁網資檔誰價團隊幫數試腦連傳進國說對來過還問題學東長當動經現實覺讓應關無業員產見語視門難風車軟轉運錢錯類願顯體驗圖書報計劃單讀聽從務處備種總變號]/;
const SIMPLIFIED =
  /[后点个钟时间请电话买开会给几这样们为写记联系么吗里发页网资档谁价团队帮数试脑连传进国说对来过还问题学东长当动经现实觉让应关无业员产见语视门难风车软转运钱错类愿显体验图书报计划单读听从务处备种总变号]/;

const isTraditional = (text: string): boolean => TRADITIONAL.test(text);

const smallWords: Readonly<Record<string, ReadonlySet<string>>> = {
  en: words(
    "the an is are was does what how who where when which can could would should you i we they my our your it this that to for of and or with please need want make write show give find hello hi hey thanks no not do",
  ),
  es: words(
    "el la los las un una unos unas qué que cómo como quién dónde cuándo cuál puedes podrías necesito quiero haz hazme escribe dame muestra busca para por con sin y o pero mi tu su nuestro nuestra del al de en es está son hay yo eso esto aquí nosotros lo ya muy no hola gracias buenos buenas",
  ),
  pt: words(
    "os um uma uns umas quê que como quem onde quando qual você vocês pode poderia preciso quero faça faz escreva mostre procure para por com sem e ou mas meu minha seu sua nosso nossa do da dos das ao de em no na é está são há eu isso isto aqui nós não pela pelo nas nos à às olá oi obrigado obrigada bom boa",
  ),
};

function words(list: string): ReadonlySet<string> {
  return new Set(list.split(" "));
}

/** A single name or number tells nothing: then it is the language that the person has. */
export function languageOf(content: string, personLocale: string): string {
  const text = content.slice(0, MOST_READ).toLowerCase();
  const written = Object.entries(ownLetters).find(([, letters]) => letters.test(text));
  if (written) return written[0];
  if (/\p{Script=Han}/u.test(text)) {
    // Japanese of nothing but such signs has some of either kind.
    if (personLocale === "ja") return "ja";
    if (isTraditional(text)) return "zh-HK";
    return personLocale === "zh-HK" && !SIMPLIFIED.test(text) ? "zh-HK" : "zh-CN";
  }
  // A lone letter is a name as often as a word: "files e1".
  const said = text.match(/\p{L}{2,}/gu) ?? [];
  const signs = { en: 0, es: /[ñ¿¡]/.test(text) ? 2 : 0, pt: /[ãõç]/.test(text) ? 2 : 0 };
  const found = Object.entries(signs).map(([locale, bonus]) => {
    const count = said.filter((word) => smallWords[locale]?.has(word)).length;
    return { locale, score: count + bonus };
  });
  const best = Math.max(...found.map(({ score }) => score));
  if (best === 0) return personLocale;
  const likely = found.filter(({ score }) => score === best).map(({ locale }) => locale);
  return likely.includes(personLocale) ? personLocale : (likely[0] ?? personLocale);
}
