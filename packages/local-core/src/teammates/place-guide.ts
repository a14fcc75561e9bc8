// Where things are in the application, for whoever asks a teammate how something is done here:
// what is written beforehand and what models are told is made of the same ways.

import { reminderText } from "./answers/reminder-texts.ts";
import { say } from "./spoken/spoken.ts";

interface Way {
  /** Who asks for it: in English, and in all other languages. */
  readonly english: RegExp;
  readonly others: RegExp;
  tell(locale: string, atService: boolean): string;
}

export const ways: readonly Way[] = [
  {
    english: /\binvit(?:e|ing|ation)\b/i,
    others: /\binvit(?:o|ar|aci[oó]n)|convid|convite|邀请|邀請|招待|초대|เชิญ/i,
    tell: (locale, atService) => say(locale, atService ? "way.invite_service" : "way.invite_here"),
  },
  {
    english: /\b(?:theme|(?:dark|light) mode|(?:text|font) size|(?:larger|smaller|bigger) text)\b/i,
    others:
      /\btema (?:oscuro|claro|escuro)|modo (?:oscuro|escuro)|tama[nñ]h?o (?:de|da) (?:la )?letra|深色|暗色|字体大小|字體大小|字号|ダークモード|文字サイズ|文字の大きさ|다크 모드|글자 크기|โหมดมืด|ขนาดตัวอักษร|ธีม/i,
    tell: (locale) => say(locale, "way.looks"),
  },
  {
    english: /\b(?:where|how)\b[^.]*\bconnect\b[^.]*\b(?:accounts?|services?)\b/i,
    others:
      /(?:d[oó]nde|c[oó]mo|onde) .*\bconect.*\b(?:cuenta|conta|servi[cç]i?o)|(?:哪|怎么|怎麼|如何|點樣).*(?:连接|連接).*(?:账号|帳戶|帳號|服务|服務)|(?:アカウント|サービス).*(?:どこ|どう).*接続|(?:계정|서비스).*(?:어디|어떻게).*연결|เชื่อมต่อ(?:บัญชี|บริการ).*(?:ที่ไหน|อย่างไร|ยังไง)/i,
    tell: (locale) => say(locale, "way.accounts"),
  },
  {
    english: /\bwhere\b[^.]*\bcomputers?\b[^.]*\b(?:set|settings?|connected)\b/i,
    others:
      /(?:d[oó]nde|onde) .*\b(?:ajust|configur).*\b(?:equipo|computador)|(?:电脑|電腦).*(?:哪|邊).*(?:设置|設定)|コンピューター?.*どこ.*設定|컴퓨터.*어디.*설정|ตั้งค่าคอมพิวเตอร์.*ที่ไหน/i,
    tell: (locale, atService) =>
      say(locale, atService ? "way.computers_service" : "way.computers_here"),
  },
  {
    english: /\bwhere\b[^.]*\b(?:scheduled|jobs|planned)\b/i,
    others:
      /(?:d[oó]nde|onde) .*\b(?:tareas|tarefas)\b|[定][时時]任[务務].*(?:哪|邊)|スケジュール.*どこ|예약 ?작업.*어디|งานตามกำหนด.*ที่ไหน/i,
    tell: (locale) => reminderText(locale, "where"),
  },
  {
    english: /\bwhere\b[^.]*\b(?:agents|teammates)\b/i,
    others:
      /(?:d[oó]nde|onde) .*\bagentes\b|智能[体體].*(?:哪|邊)|エージェント.*どこ|에이전트.*어디|เอเจนต์.*ที่ไหน/i,
    tell: (locale) => say(locale, "way.agents"),
  },
  {
    english: /\bwhere\b[^.]*\b(?:your|its) (?:instructions|memory|profile|limit)\b/i,
    others:
      /(?:d[oó]nde|onde) .*\b(?:instruc|instru[cç]|memoria|mem[oó]ria|perfil)|(?:指令|指示|记忆|記憶|资料页|資料頁).*(?:哪|邊)|(?:指示|メモリ|プロフィール).*どこ|(?:지침|메모리|프로필).*어디|(?:คำสั่ง|ความจำ|โปรไฟล์).*ที่ไหน/i,
    tell: (locale) => say(locale, "way.profile"),
  },
  {
    english: /\bhow\b[^.]*\bmention\b/i,
    others: /c[oó]mo mencion|(?:怎么|怎麼|如何|點樣)提到|メンション|멘션|แท็กใคร/i,
    tell: (locale) => say(locale, "way.mention"),
  },
];

/** Whoever looks for one thing has a quicker way. Much else is asked with the same words. */
export const searching: Pick<Way, "tell"> = { tell: (locale) => say(locale, "way.search") };

export function placeGuide(atService: boolean): string {
  const told = [...ways, searching].map(({ tell }) => `- ${tell("en", atService)}`);
  return `# This place\n\nPeople ask you how things are done here. Send them there with these links, and name no other menus or buttons:\n\n${told.join("\n")}`;
}
